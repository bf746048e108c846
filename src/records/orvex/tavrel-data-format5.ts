/*
 * Decodes current profiles of data format 5: a fixed part with fields at set offsets, then five
 * data blocks. The blocks lie one behind the other in the order of their declaration, so the
 * length of each moves the ones after it. With 2 beams, 2 cells and data from byte 186 on,
 * velocity begins at 186, amplitude at 194, correlation at 198, the percentages at 202 and quality
 * at 204. The counts come from `beamsCoordsCells`, and the velocities are scaled by the record's
 * own `velocityScaling`. The functions in front of the class describe how the blocks are stored on
 * export.
 */
import { OrvexDataRecord, all, basic, block, cached, code, each, f32, flag, flags, group, hidden, i16, list, matrix, record, u16, u32, u8, word } from '@/records/kit'
import { coordinateSystemLabelsFor } from '@/records/shared/axis-labels'
import { cellQuality } from '@/records/shared/cell-quality'
import { clock } from '@/records/shared/clock'
import { errorBitsFrom3 } from '@/records/shared/error-bits'
import { beams, beamsCoordsCells, cells, includedBlockBits, instrumentConfigBits, rawAxes, rawAxis, sensorTemperatures, type Profile } from '@/records/shared/profile'
import { autoOrientations, shortWakeUpLines, shortWakeUpStates, upDownOrientations } from '@/records/shared/texts'

// Storage always has room for the most cells, whatever this record holds.
const storedCells = 450
/**
 * The start is the record's own `blanking`, already in metres here, so it may differ between
 * records. The count has to agree with the last entry of `sizes` in the functions below: a record
 * with 2 cells still describes 450.
 */
const cellAxis = (r: Profile) => ({ lastDimStartStepCount: [r.blanking, 0.05, storedCells] })
/**
 * For amplitude and correlation, whose rows are beams. The first size follows the record and the
 * second is fixed, so 4 beams give [4, 450] however many cells were measured.
 */
const beamByCell = (r: Profile) => ({ sizes: [beams(r), storedCells], attributes: cellAxis(r) })
/**
 * For the velocities alone. Their rows may be axes instead of beams, depending on the coordinate
 * system, so the names of the rows go along as an attribute. They come from the getter at the end
 * of the class, which is why the function needs the whole record and not just its counts.
 */
const axisByCell = (r: Profile) => ({ sizes: [beams(r), storedCells], attributes: { ...cellAxis(r), beamLabels: r.coordinateSystemLabels } })
/**
 * For the percentages and the quality masks, which have one value per cell for all beams together.
 * The dimensions are named here because there is no beam among them, and `sizes` accordingly has
 * the cells only. Adding a beam size here would contradict the blocks, whose lengths are `cells`
 * and `2 * cells`.
 */
const perCell = (r: Profile) => ({ dimensions: ['time', 'cell'], sizes: [storedCells], attributes: cellAxis(r) })

/**
 * Shared by the overall distance and the three distances of single beams, so a change of the
 * wording reaches all four fields.
 */
const surfaceDistance = 'Distance to surface from Leading Edge algorithm'
/**
 * One description for all four quality fields. It carries no `name`, since a fixed one would be
 * the same for each of them. By its text a distance of 0 together with a quality of 0 stands for a
 * rejected result and not for a surface at the instrument.
 */
const surfaceQuality = all('Result of LE algorithm. When quality is deemed too low according to instrument specific limits. Distance and Quality set to 0.')
/**
 * `name` has to be passed for each field, because the description is made before it is attached to
 * a key; the callers repeat the key of the field. Distance and quality alternate in the record, 4
 * and 2 bytes wide, so the beams follow each other in steps of 6: 166, 172 and 178.
 */
const beamDistance = (name: string) => basic(surfaceDistance, { name, unit: 'm', precision: 2 })

/** Burst and average current profiles of data format 5. Its five blocks are always there, whatever `includedData` says. */
export class TavrelDataFormat5 extends record(
  OrvexDataRecord,
  {
    version: u8(0, all('Version number of this Data Record Definition.')),
    instrumentType: u8(1, all('Type of instrument.')),
    offsetOfData: u16(2, hidden('Number of bytes from start of record to start of data fields.', { unit: 'bytes' })),
    instrumentConfig: word(4, 2, instrumentConfigBits),
    includedData: cached(flags(6, 1, includedBlockBits)),
    serialNumber: u32(10, basic('Instrument serial number from factory.')),
    ...clock(14),
    soundSpeed: f32(22, basic('Configured or measured sound velocity.', { unit: 'm/s', precision: 2 })),
    temperature: f32(26, basic('Reading from the temperature sensor.', { unit: '°C', precision: 2 })),
    pressure: f32(30, basic('Pressure measurement.', { unit: 'dBar', precision: 3 })),
    heading: f32(34, basic('Heading measurement', { unit: 'deg', precision: 2 })),
    pitch: f32(38, basic('Pitch measurement', { unit: 'deg', precision: 2 })),
    roll: f32(42, basic('Roll measurement', { unit: 'deg', precision: 2 })),
    stdDevData: group({
      pressure: f32(46, basic('Standard deviation on pressure data', { unit: 'dBar', precision: 2 })),
      heading: f32(50, basic('Standard deviation on heading data', { unit: 'deg', precision: 2 })),
      pitch: f32(54, basic('Standard deviation on pitch data', { unit: 'deg', precision: 2 })),
      roll: f32(58, basic('Standard deviation on roll data', { unit: 'deg', precision: 2 })),
    }),
    beamsCoordsCells: cached(beamsCoordsCells(62, basic)),
    cellSize: f32(66, basic('The size of each cell', { unit: 'm', precision: 3 })),
    blanking: f32(70, basic('Blanking distance', { unit: 'm', precision: 3 })),
    nominalCorrelation: u8(74, all('The nominal correlation for the configured combination of cell size and velocity range', { unit: '%' })),
    batteryPercentage: u8(75, all('The batttery percentage', { unit: '%' })),
    batteryVoltage: f32(76, basic('Battery voltage', { precision: 2 })),
    ...sensorTemperatures(80),
    magnetometer: group({ x: i16(92, rawAxis('X')), y: i16(94, rawAxis('Y')), z: i16(96, rawAxis('Z')) }),
    accelerometer: rawAxes(98),
    ambiguityVelocity: f32(110, all('Ambiguity velocity', { unit: 'm/s' })),
    velocityScaling: f32(114, all('Scale velocity data to m/s')),
    powerLevel: f32(118, hidden('Power level', { unit: 'dB' })),
    error: cached(
      flags(122, 2, {
        dmaFIFOError: flag(0, hidden('DMA FIFO error')),
        emptyEarlyFIFO: flag(1, hidden('Empty early FIFO error')),
        emptyLateFIFO: flag(2, hidden('Empty late FIFO error')),
        ...errorBitsFrom3(hidden),
      }),
    ),
    status: cached(
      word(124, 4, {
        isAvgdData: flag(0, basic('True if data is average')),
        activeConfiguration: flag(1, all('True if active configuration')),
        lastMeasLowVoltageSkip: flag(2, all('Last measured low voltage skip')),
        inAir: flag(3, basic(['True if instrument is in air.', 'Masks cells above surface in similar fashion as sidelobe filter, but using along-beam projected distances. (Needs confirming)'])),
        prevWakeUpState: code(16, 4, shortWakeUpStates, basic(['Bit 16-19: Wakeup State', ...shortWakeUpLines])),
        autoOrientation: code(20, 3, autoOrientations, all(['Bit 20-22: autoOrientation', '0: "Fixed" Fixed orientation', '1: "Auto" Auto Up Down', '2: "Auto3D"', '3: "AHRS3D" AHRS3D'])),
        orientation: code(24, 4, upDownOrientations, all(['Bit 24-27: Orientation', '4: "UP"', '5: "DOWN" ', '7: "AHRS"'])),
        wakeUpState: code(28, 4, shortWakeUpStates, basic(['Bit 28-31: Wakeup State', ...shortWakeUpLines])),
      }),
    ),
    avgDepthSpeed: f32(146, basic('Average depth speed', { unit: 'm/s', precision: 3 })),
    avgDepthDirection: f32(150, basic('Average depth direction', { unit: 'deg', precision: 2 })),
    absPressure: f32(154, basic('Absolute pressure measurement..', { unit: 'dBar' })),
    numAvgPings: u16(158, basic('The number of pings averaged over')),
    altimeterDistance: f32(160, basic(surfaceDistance, { name: 'altimeterDistance', unit: 'm' })),
    altimeterQuality: u16(164, surfaceQuality),
    altimeterDistanceBeam1: f32(166, beamDistance('altimeterDistanceBeam1')),
    altimeterQualityBeam1: u16(170, surfaceQuality),
    altimeterDistanceBeam2: f32(172, beamDistance('altimeterDistanceBeam2')),
    altimeterQualityBeam2: u16(176, surfaceQuality),
    altimeterDistanceBeam3: f32(178, beamDistance('altimeterDistanceBeam3')),
    altimeterQualityBeam3: u16(182, surfaceQuality),

    velocityData: block(
      (r: Profile) => 2 * beams(r) * cells(r),
      matrix(
        'i16',
        beams,
        cells,
        basic('Each stored increment represents velocityScaling m/s, using the velocity-scaling float value.', { name: 'vel', unit: 'm/s', precision: 3, storage: axisByCell }),
        { scale: (r: { readonly velocityScaling: number }) => r.velocityScaling, noValue: -32768 },
      ),
    ),
    amplitudeData: block(
      (r: Profile) => beams(r) * cells(r),
      matrix('u8', beams, cells, basic('Each increment of the stored value represents 0.5 dB.', { name: 'amp', unit: 'dB', precision: 1, storage: beamByCell }), { scale: 0.5 }),
    ),
    correlationData: block((r: Profile) => beams(r) * cells(r), matrix('u8', beams, cells, basic('[0 – 100 %]', { name: 'corr', unit: '%', storage: beamByCell }))),
    percentageGoodData: block(cells, list('u8', cells, basic('Percent Good Estimate per cell', { name: 'pgd', unit: '%', storage: perCell }))),
    qualityData: block(
      (r: Profile) => 2 * cells(r),
      each(
        cells,
        2,
        cellQuality,
        basic('Quality mask for each cell. If value is 0, all controls are passed. Otherwise, the masks show why the data is flagged. For more information see the Data Quality Control chapter.', {
          storage: perCell,
        }),
      ),
      { lenient: true },
    ),
  },
  { className: 'TavrelDataFormat5', validIds: [86, 85], idLabels: { 85: 'Burst DF5', 86: 'Average DF5' } },
) {
  /** The names of the rows of `velocityData`. */
  get coordinateSystemLabels(): string[] {
    // Both values come from the packed part at 62, which is cached, so asking for the labels again
    // does not decode it anew.
    const { coordinateSystem, numberOfBeams } = this.beamsCoordsCells
    // The id goes along because the choice of names can depend on the kind of record. Three beams
    // with the stored system 1 in a burst record (85) give X, Y and Z; two beams with the stored
    // system 3 in an average record (86) give Unknown1 and Unknown2. The names are in the order of
    // the rows of `velocityData`.
    return coordinateSystemLabelsFor(this.id, coordinateSystem, numberOfBeams)
  }
}
