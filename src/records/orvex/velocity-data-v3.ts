/*
 * Decodes the velocity and altimeter records of data format 3, whose optional blocks lie one
 * behind another in the order in which `fields` declares them. A configuration flag decides
 * whether a block is there, and its length, partly worked out from the beam and cell counts, moves
 * the blocks behind it. The block of raw altimeter samples states its own length, so that count
 * has to be read from the bytes before anything behind it can be found. The same fields are laid
 * over two base classes, which yields two exported record classes with equal blocks, ids and
 * labels.
 */
import { all, basic, bits, block, cached, code, f32, flag, group, i16, list, matrix, record, startOfBlock, u16, u32, word, type View } from '@/records/kit'
import { ahrs, ahrsLength } from '@/records/shared/ahrs'
import { coordinateSystemLabelsFor } from '@/records/shared/axis-labels'
import { amplitudes, axisByCell, beams, cells, correlations, perCell, type Profile } from '@/records/shared/profile'
import { powerOfTen } from '@/records/shared/scales'
import { coordinateSystems } from '@/records/shared/texts'
import { DF3Data, DF3DataExtendedStatusLast } from './df3-data'

/**
 * What the length and scale functions below need from a record beyond its profile. They take this
 * narrow type rather than the finished class, which is itself built from them.
 */
interface Velocity extends Profile {
  /**
   * Each flag guards one block. A flag that is false makes the length expression false too, so the
   * block takes no room and the next one moves up.
   */
  readonly configuration: Readonly<Record<Included, boolean>>
  /**
   * Exponent of ten for the stored velocities: with -3 a raw 1234 stands for 1.234 m/s. It belongs
   * to the record, so the scale of `velocityData` is a function and not a constant.
   */
  readonly velocityScaling: number
}

type Included =
  | 'hasExternalSensor'
  | 'hasVelocityData'
  | 'hasAmplitudeData'
  | 'hasCorrelationData'
  | 'hasAltimeterData'
  | 'hasAstData'
  | 'hasAltimeterRawData'
  | 'hasAhrsData'
  | 'hasPercentageGoodData'
  | 'hasStdDevData'

// The stored count decides where the next block begins, whatever number of samples is taken from this one.
const storedRawSamples = (r: View, at: number) => r._dataView.getUint32(at + 8, true)
/**
 * Up to 2800 the stored count is used as it stands; above that only half of it, rounded down, so
 * 2800 gives 2800 but 2801 gives 1400.
 */
const usedRawSamples = (stored: number) => (stored <= 2800 ? stored : Math.floor(stored / 2))
/**
 * For reading samples and describing their axis, never for the block length. A stored count of
 * 3000 gives 1500 samples, while the block still takes 14 + 2 * 3000 = 6014 bytes.
 */
const rawSamples = (r: View, at: number) => usedRawSamples(storedRawSamples(r, at))

/**
 * The order of the blocks here is their order in the bytes, so moving one shifts the start of
 * those behind it. The 16-bit word at byte 30 gives the sizes: 0x4014 means 4 beams (bits 12-15),
 * ENU (bits 10-11) and 20 cells (bits 0-9). The velocities then take 2 * 4 * 20 = 160 bytes,
 * amplitudes and correlations 80 each.
 */
const fields = {
  beamsCoordsCells: cached(
    word(30, 2, {
      numberOfBeams: bits(12, 4, basic(['Number of Beams (NB)', 'Active beams represented as a 4 char string of 1s and 0s.'], { name: 'nBeams' })),
      coordinateSystem: code(
        10,
        2,
        coordinateSystems,
        basic(['Coordinate system', '00 = ENU', '01 = XYZ', '10 = BEAM', '11 = not used'], {
          name: 'coordinateSystem',
        }),
      ),
      numberOfCells: bits(0, 10, basic('Number of Cells (NC).', { name: 'nCells' })),
    }),
  ),

  stmData: block(
    (r: Velocity) => r.configuration.hasExternalSensor && 24,
    group({
      scattering: f32(0, all('Scattering measured by STM sensor')),
      highRange: f32(4, all('High range measured by STM sensor')),
    }),
  ),
  velocityData: block(
    (r: Velocity) => r.configuration.hasVelocityData && 2 * beams(r) * cells(r),
    matrix(
      'i16',
      beams,
      cells,
      basic(['This field exists if the Velocity data included bit of the Config byte is set.', 'Each stored increment represents 10^(velocityScaling) m/s.'], {
        name: 'vel',
        unit: 'm/s',
        precision: 3,
        storage: axisByCell,
      }),
      { scale: (r: Velocity) => powerOfTen(r.velocityScaling), noValue: -32768 },
    ),
  ),
  amplitudeData: block((r: Velocity) => r.configuration.hasAmplitudeData && beams(r) * cells(r), amplitudes),
  correlationData: block((r: Velocity) => r.configuration.hasCorrelationData && beams(r) * cells(r), correlations),
  altimeterData: block(
    (r: Velocity) => r.configuration.hasAltimeterData && 8,
    group({
      altimeterDistance: f32(0, basic('Distance to surface from Leading Edge algorithm', { name: 'altimeterDistance', unit: 'm' })),
      altimeterQuality: u16(4, all('Result of LE algorithm. When quality is deemed too low according to instrument specific limits both the distance and quality are set to 0.')),
      altimeterStatus: word(6, 2, {
        pitchRollGt5Deg: flag(0, all('Pitch or roll > 5 deg')),
        pitchRollGt10Deg: flag(1, all('Pitch or roll > 10 deg')),
        hasMultiBeamData: flag(2, all('Multi beam data included')),
        numOfAltimeterBeams: bits(3, 4, all(['Number of altimeter beams', '0000 0000 0111 1000'])),
        powerLevelIndex: bits(7, 3, all(['Power level index for current ping', '0000 0011 1000 0000'])),
      }),
    }),
  ),
  astData: block(
    (r: Velocity) => r.configuration.hasAstData && 12,
    group({
      astDistance: f32(0, basic('Distance to surface from Max Peak/AST algorithm', { unit: 'm' })),
      astQuality: u16(
        4,
        basic(['Amplitude at which surface is detected with the Max Peak/AST algorithm.', 'Each stored increment represents 0.01 dB; for example, 8000 represents 80 dB.'], { unit: 'dB' }),
        raw => raw / 100,
      ),
      astOffset: i16(6, all(['Offset in step of measurement to velocity measurement', 'Raw data given in 100 µs'], { unit: 's' }), raw => raw / 10000),
      astPressure: f32(8, basic('Pressure value measured during the AST/altimeter ping', { unit: 'dBar' })),
    }),
  ),
  altimeterRawData: block(
    (r: Velocity & View, start) => r.configuration.hasAltimeterRawData && 14 + 2 * storedRawSamples(r, start),
    group({
      numRawSamples: u32(8, basic('Altimeter Raw Data – Number of Samples'), usedRawSamples),
      samplesDistance: u16(12, basic(['Distance between samples', 'Each stored increment represents 0.1 mm.'], { unit: 'm' }), raw => raw / 10000),
      dataSamples: list(
        'i16',
        rawSamples,
        basic(['Altimeter Raw Data – Samples', 'Stored as a signed 16-bit fractional value where each increment represents 1/256.'], {
          // Start, step and count of the sample axis. The step is read from the same two bytes as
          // `samplesDistance`, with the same divisor, so a raw 75 gives 0.0075 m; the count is the
          // used one, to agree with the length of `dataSamples`.
          storage: (r: Velocity & View, at: number) => ({
            attributes: {
              lastDimStartStepCount: [r.blanking, r._dataView.getUint16(at + 12, true) / 10000, rawSamples(r, at)],
            },
          }),
        }),
        { offset: 14, scale: 1 / 256 },
      ),
    }),
  ),
  ahrsData: block((r: Velocity) => r.configuration.hasAhrsData && ahrsLength, ahrs(all)),
  percentageGoodData: block(
    (r: Velocity) => r.configuration.hasPercentageGoodData && cells(r),
    list(
      'u8',
      cells,
      basic(['Percent Good Estimate per cell', 'This field exists if the Percentage Good data is included. For the Veyra instruments, this will only be relevant for the _avgd.orvex file.'], {
        name: 'pgd',
        unit: '%',
        storage: perCell,
      }),
    ),
  ),
  stdDevData: block(
    (r: Velocity) => r.configuration.hasStdDevData && 32,
    group({
      pitch: i16(0, basic(['Standard deviation on pitch data', 'Raw data in 0.01 degrees'], { unit: 'deg', precision: 2 }), raw => raw / 100),
      roll: i16(2, basic(['Standard deviation on roll data', 'Raw data in 0.01 degrees'], { unit: 'deg', precision: 2 }), raw => raw / 100),
      heading: i16(4, basic(['Standard deviation on heading data', 'Raw data in 0.01 degrees'], { unit: 'deg', precision: 2 }), raw => raw / 100),
      pressure: i16(6, basic(['Standard deviation on pressure data', 'Raw data in 0.001 Bar'], { unit: 'bar', precision: 3 }), raw => raw / 1000),
    }),
  ),
}

/**
 * Each call makes a new class, so the two exports are siblings: an instance of one is not an
 * `instanceof` the other. A change to the ids, labels or getters in here reaches both.
 */
const velocityDataOver = (base: typeof DF3Data) =>
  class extends record(base, fields, {
    className: 'VelocityDataV3',
    validIds: [21, 22, 24, 30, 26, 31],
    idLabels: {
      21: 'Burst Velocity DF3',
      22: 'Average Velocity DF3',
      24: 'Burst (beam 5)',
      26: 'Altimeter Burst Raw',
      30: 'Altimeter DF3',
      31: 'Altimeter Average Raw',
    },
  }) {
    /** The names of the rows of `velocityData`. */
    get coordinateSystemLabels(): string[] {
      const { coordinateSystem, numberOfBeams } = this.beamsCoordsCells
      return coordinateSystemLabelsFor(this.id, coordinateSystem, numberOfBeams)
    }

    /**
     * Depends on the lengths of the blocks in front, and so on their flags and on the beam and
     * cell counts.
     */
    get _startOfAltimeterRawData(): number {
      return startOfBlock(this, 'altimeterRawData')
    }
  }

/** Burst and average current profiles, the fifth beam's bursts and altimeter records of data format 3. */
export class VelocityDataV3 extends velocityDataOver(DF3Data) {}

/** For the live records of the Ondrel2 and Welm2 families. */
export class VelocityDataV3ExtendedStatusLast extends velocityDataOver(DF3DataExtendedStatusLast) {}
