/*
 * Holds the parts that several current profile formats build their records from: field layouts,
 * bit tables, matrix definitions and descriptions of the export axes. Sizes and axes are functions
 * of the record, so one definition fits any number of beams and cells. The counts decoded by
 * `beamsCoordsCells` pass through `beams` and `cells` into the matrices and the axis attributes.
 */
import { all, basic, bits, f32, flag, group, hidden, matrix, u16, u8, type Describe } from '@/records/kit'
import { coordinateSystems } from './texts'

// What the current profiles of data format 3, 5 and 7 have in common.

export interface Profile {
  readonly beamsCoordsCells: { readonly numberOfBeams: number; readonly numberOfCells: number }
  readonly blanking: number
  readonly cellSize: number
  /**
   * Needed for velocities alone; a record without it exports them with undefined labels.
   */
  readonly coordinateSystemLabels?: string[]
}

/**
 * Asks for no more than the counts, so a caller needs no complete profile.
 */
export const beams = (r: Pick<Profile, 'beamsCoordsCells'>) => r.beamsCoordsCells.numberOfBeams
export const cells = (r: Pick<Profile, 'beamsCoordsCells'>) => r.beamsCoordsCells.numberOfCells

/**
 * Start, step and count, in that order: blanking 0.25 m, cells of 1 m and 3 cells give [0.25, 1,
 * 3].
 */
const cellAxis = (r: Profile) => ({ lastDimStartStepCount: [r.blanking, r.cellSize, cells(r)] })
const beamByCell = (r: Profile) => ({ attributes: cellAxis(r) })
/**
 * The rows of velocities are axes of the coordinate system and need names; amplitudes and
 * correlations have plain beams as rows and use `beamByCell`.
 */
export const axisByCell = (r: Profile) => ({ attributes: { ...cellAxis(r), beamLabels: r.coordinateSystemLabels } })
/**
 * One value per cell has no beam dimension, so the dimensions are named here.
 */
export const perCell = (r: Profile) => ({ dimensions: ['time', 'cell'], attributes: cellAxis(r) })

/** The content of an optional block of amplitudes. */
export const amplitudes = matrix(
  'u8',
  beams,
  cells,
  basic(['This field exists if the amplitude data included bit of the Config byte is set', 'Each increment of the stored value represents 0.5 dB.'], {
    name: 'amp',
    unit: 'dB',
    precision: 1,
    storage: beamByCell,
  }),
  { scale: 0.5 },
)

/** The content of an optional block of correlations. */
export const correlations = matrix(
  'u8',
  beams,
  cells,
  basic(['This field exists if the Correlation data included bit of the Config byte is set', '[0 – 100 %]'], { name: 'corr', unit: '%', storage: beamByCell }),
)

// From here on: data format 5 and 7 only.

export const instrumentConfigBits = {
  pressureSensor: flag(0, hidden('Has pressure sensor')),
  temperatureSensor: flag(1, hidden('Has temperature sensor')),
  compass: flag(2, hidden('Has compass')),
  tiltSensor: flag(3, hidden('Has tilt sensor')),
  rechargeBattery: flag(4, hidden('Need to recharge battery')),
  nSlantedBeams: bits(8, 4, hidden('Number of slanted beams')),
  nTotBeams: bits(12, 4, hidden('Total number of beams')),
}

/**
 * In data format 7 the blocks also lie in the order of these bits. The table holds no sizes; the
 * record class works those out.
 */
export const includedBlockBits = {
  velocityIncluded: flag(0, hidden('Velocity data is included')),
  amplitudeIncluded: flag(1, hidden('Amplitude data is included')),
  correlationIncluded: flag(2, hidden('Correlation data is included')),
  percentageGoodIncluded: flag(3, hidden('Percent good data included')),
  qualityIncluded: flag(4, hidden('Quality data included')),
}

/** The size of the blocks and the coordinate system of the velocities, 4 bytes. */
export const beamsCoordsCells = (offset: number, describe: Describe) =>
  group({
    numberOfBeams: u8(offset, describe('Number of beams used.', { name: 'nBeams' })),
    coordinateSystem: u8(offset + 1, describe(['Coordinate system:', 'b00 = ENU', 'b01 = XYZ', 'b10 = BEAM', 'b11 = not used'], { name: 'coordinateSystem' }), coordinateSystems),
    numberOfCells: u16(offset + 2, describe('The number of cells', { name: 'nCells' })),
  })

/**
 * Three floats in a row fill 12 bytes: from offset 92 they end at 103, and the next field can
 * start at 104.
 */
export const sensorTemperatures = (offset: number) => ({
  pressureSensorTemperature: f32(offset, all('Temperature measured by the pressure sensor', { unit: '°C', precision: 2 })),
  magnetometerTemperature: f32(offset + 4, all('Temperature measured by the magnetometer', { unit: '°C', precision: 2 })),
  realTimeClockTemperature: f32(offset + 8, all('Temperature measured by the real time clock', { unit: '°C', precision: 2 })),
})

export const rawAxis = (axis: string) => all(`raw ${axis} axis value in last measurement interval`)
export const rawAxes = (offset: number) => group({ x: f32(offset, rawAxis('X')), y: f32(offset + 4, rawAxis('Y')), z: f32(offset + 8, rawAxis('Z')) })
