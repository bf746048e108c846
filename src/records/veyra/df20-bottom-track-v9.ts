/*
 * Decodes version 9 of the DF20 bottom track record. The early fields are read at set offsets,
 * many of them taken over from the common DF3 fields. From `unknownData` on, the blocks state a
 * length instead, computed from the number of beams, the number of cells and the configuration
 * bits, where false stands for a block that is not there. The small functions at the top supply
 * those counts and the storage attributes, and they read them from the record being decoded.
 */
import {
  OrvexDataRecord,
  all,
  beamLabels,
  basic,
  bits,
  block,
  cached,
  code,
  each,
  f32,
  flag,
  flags,
  group,
  hidden,
  i16,
  list,
  matrix,
  inOrder,
  moved,
  record,
  u16,
  u8,
  word,
  type Doc,
  type Fields,
  type RawType,
} from '@/records/kit'
import { df3CommonFields } from '@/records/orvex/df3-data'
import { coordinateSystemLabelsFor } from '@/records/shared/axis-labels'
import { clock } from '@/records/shared/clock'
import { coordinateSystems } from '@/records/shared/texts'
import { baseFlags, bottomTrackStatusBits, longAmbiguityVelocity } from './df20-bottom-track'

/**
 * What the functions below need to know of a record. It is spelled out because they are used
 * inside the expression that the class extends, where the type of the class itself cannot be used
 * without referring back to itself.
 */
interface BottomTrack {
  readonly beamsCoords: { readonly numberOfBeams: number }
  readonly numberOfCells: number
  readonly cellSize: number
  readonly configuration: Readonly<Record<Included, boolean>>
  /**
   * Optional, since it comes from a getter of the class and not from the list of fields.
   */
  readonly coordinateSystemLabels?: string[]
}

/**
 * Just the bits that decide about a block. The sensor bits of the configuration are missing here
 * because no block length depends on them.
 */
type Included = 'hasVelocityData' | 'hasAmplitudeData' | 'hasCorrelationData' | 'hasDistanceData' | 'hasFomData' | 'hasWindowData' | 'hasAuxData'

/**
 * Three bits of the byte at 30, so 0 to 7. A byte of 0x88 means 4 beams in XYZ; the velocities
 * then take 16 bytes, and the window data takes 96, as its entry per beam is four 16-bit words and
 * four floats, 24 bytes. With 0 beams the blocks counted per beam have length 0.
 */
const beams = (r: BottomTrack) => r.beamsCoords.numberOfBeams
/**
 * Counts the cells of one beam, so a profile block takes beams times cells bytes: 4 beams with 100
 * cells make 400 for amplitude and 400 for correlation.
 */
const cells = (r: BottomTrack) => r.numberOfCells

/**
 * The attributes depend on the record, so they are computed from it when the storage is described.
 * The labels are cut to the beams in use, so that their number matches the length of the lists.
 */
const perBeam = (r: BottomTrack) => ({ dimensions: ['beam', 'time'], attributes: { beamLabels: beamLabels.slice(0, beams(r)) } })
/**
 * Velocities may be given along axes instead of beams. The dimension is still called `beam`, but
 * its labels name the axes of the coordinate system.
 */
const perAxis = (r: BottomTrack) => ({ dimensions: ['beam', 'time'], attributes: { beamLabels: r.coordinateSystemLabels } })
/**
 * Start, step and count of the last dimension: it begins at 0 and advances by one cell size for
 * each cell.
 */
const byCell = (r: BottomTrack) => ({ attributes: { lastDimStartStepCount: [0, r.cellSize, cells(r)] } })

// This record's numbers are written with the converters' own number of decimals.
function withoutPrecision<F extends Fields>(fields: F): F {
  // Copies both the field and its documentation, so the objects passed in keep their precision. A
  // field without documentation stays without.
  const entries = Object.entries(fields).map(([name, field]) => [name, { ...field, doc: field.doc && { ...field.doc, precision: undefined } }])
  // `Object.fromEntries` forgets which name had which type. The cast restores that, and it holds
  // because names and decoding are taken over unchanged.
  return Object.fromEntries(entries) as F
}

const common = withoutPrecision(df3CommonFields(2))
/**
 * The common fields are taken in three portions because fields of this record's own are listed
 * between them.
 */
const surroundings = inOrder(common, ['speedOfSound', 'temperature', 'pressure', 'heading', 'pitch', 'roll'])
const batteryAndAxes = inOrder(common, ['batteryVoltage', 'magnetometer', 'accelerometer'])
const transmission = inOrder(common, ['dataSetDescription', 'transmittedEnergy', 'velocityScaling', 'powerLevel', 'magnetometerTemperature'])

/**
 * The last list of the block starts at 144 and holds four floats, 144 + 16 = 160. The lists have
 * four places whatever the number of beams, which keeps this constant. It is used in two ways: as
 * the length of the block, and to test whether an unannounced block would still fit into the
 * remaining bytes. A field added to the group must stay within it.
 */
const auxiliaryLength = 160

/** A value for each of the four beams that there may be, however many there are. */
const fourBeams = (type: RawType, offset: number, doc: Doc, scale = 1) =>
  list<unknown>(type, 4, { ...doc, storage: () => ({ dimensions: ['beam', 'time'], attributes: { beamLabels } }) }, { offset, scale })

/** The bottom track of newer firmware: as version 1, but with profiles, the search window and the tracker's inner values. */
export class DF20BottomTrackV9 extends record(
  OrvexDataRecord,
  {
    version: u8(0, hidden(['Version number of the Data Record Definition.', '3 - DF3', '20 - DF20'])),
    offsetOfData: common.offsetOfData,
    configuration: cached(
      flags(2, 2, {
        hasPressureSensor: baseFlags.hasPressureSensor,
        hasTemperatureSensor: baseFlags.hasTemperatureSensor,
        hasCompassSensor: baseFlags.hasCompassSensor,
        hasTiltSensor: baseFlags.hasTiltSensor,
        hasVelocityData: baseFlags.hasVelocityData,
        hasAmplitudeData: flag(6, all('Amplitude data included')),
        hasCorrelationData: flag(7, all('Correlation data included')),
        hasDistanceData: baseFlags.hasDistanceData,
        hasFomData: flag(9, all('Figure of Merit data included')),
        hasWindowData: flag(10, all('Window data included')),
        hasAuxData: flag(11, all('Aux data included')),
      }),
    ),
    serialNumber: common.serialNumber,
    ...clock(8),
    ...surroundings,
    beamsCoords: word(30, 1, {
      coordinateSystem: code(3, 2, coordinateSystems, basic(['Bit 4-3 (2 bits) describes the coordinate system used.', 'b00:ENU, b01:XYZ, b10:BEAM'], { name: 'coordinateSystem' })),
      numberOfBeams: bits(5, 3, basic('Bit 7–5 (3 bits) represent the number of beams (NB)', { name: 'nBeams' })),
    }),
    numberOfCells: u16(32, all('Number of cells (NC) in profiles.', { name: 'nCells' })),
    cellSize: moved(2, common.cellSize),
    temperaturePressureSensor: u8(37, all(['Temperature of pressure sensor: T=(Val/5)-4.0', 'Raw value given as 0.2 °C'], { unit: '°C' }), raw => raw / 5 - 4),
    ...batteryAndAxes,
    ambiguityVelocity: longAmbiguityVelocity,
    ...transmission,
    realTimeClockTemperature: i16(64, all(['Real Time Clock temperature reading', 'Raw data given as 0.01 °C.'], { unit: '°C' }), raw => raw / 100),
    error: common.error,
    status: cached(
      word(70, 4, {
        ...bottomTrackStatusBits,
        blankingDistanceScaling: flag(20, basic([])),
        // Where the raw echoes of the same instrument have them.
        imuGyroClip: flag(4, basic([])),
        imuMagClip: flag(3, basic([])),
        imuAccelerometerClip: flag(2, basic([])),
      }),
    ),
    ensembleCounter: common.ensembleCounter,

    unknownData: block((r: BottomTrack) => 2 * beams(r), list('u16', beams, hidden('Unknown data. 2 bytes per beam. Number of beams given in the configuration.', { storage: perBeam }))),
    velocityData: block(
      (r: BottomTrack) => r.configuration.hasVelocityData && 4 * beams(r),
      list(
        'i32',
        beams,
        basic(['This field exists if the Velocity data included bit of the Config byte is set.', 'Each stored increment represents 1e-5 m/s.'], {
          name: 'vel',
          unit: 'm/s',
          storage: perAxis,
        }),
        { scale: 0.00001 },
      ),
    ),
    distanceData: block(
      (r: BottomTrack) => r.configuration.hasDistanceData && 4 * beams(r),
      list('u32', beams, basic(['This field exists if the distance data included bit of the Config byte is set.', 'Data is scaled with resolution mm'], { unit: 'm', storage: perBeam }), {
        scale: 0.001,
      }),
    ),
    windowData: block(
      (r: BottomTrack) => r.configuration.hasWindowData && 24 * beams(r),
      each(
        beams,
        24,
        group({
          start: u16(0),
          end: u16(2),
          windowCandidates: u16(4),
          TxPulseLength: u16(6, undefined, raw => raw / 100),
          lengthScore: f32(8),
          distanceScore: f32(12),
          correlationScore: f32(16),
          totalScore: f32(20),
        }),
        all('Bottom track window data', { storage: () => ({ dimensions: ['beam', 'time'] }) }),
      ),
    ),
    amplitudeData: block(
      (r: BottomTrack) => r.configuration.hasAmplitudeData && beams(r) * cells(r),
      matrix(
        'u8',
        beams,
        cells,
        all(['This field exists if the Amplitude data included bit of the Config byte is set', 'Each increment of the stored value represents 0.5 dB.'], {
          name: 'amp',
          unit: 'dB',
          storage: byCell,
        }),
        { scale: 0.5 },
      ),
    ),
    correlationData: block(
      (r: BottomTrack) => r.configuration.hasCorrelationData && beams(r) * cells(r),
      matrix(
        'u8',
        beams,
        cells,
        all(['This field exists if the Correlation data included bit of the Config byte is set', 'Each stored increment represents 0.02 Bel; the converted range is approximately 0.3 to 4.5 Bel.'], {
          name: 'corr',
          unit: 'Bel',
          storage: byCell,
        }),
        { scale: 0.02 },
      ),
    ),
    fomData: block(
      (r: BottomTrack) => r.configuration.hasFomData && 2 * beams(r),
      list('i16', beams, all('This field exists if the Figure of Merit data included bit of the Config byte is set', { storage: perBeam })),
    ),
    // Some records carry it without saying so; only one that announces it and ends earlier is damaged.
    btAux: block(
      (r: BottomTrack & { readonly _dataView: DataView }, start) => (r.configuration.hasAuxData || start + auxiliaryLength <= r._dataView.byteLength) && auxiliaryLength,
      group({
        noiseFloor: fourBeams('f32', 0, all('')),
        filterDepth: fourBeams('f32', 16, all('', { unit: 'm' })),
        filteredVelocity: fourBeams('i16', 32, all('Filtered velocity stored in mm/s.', { unit: 'm/s' }), 0.001),
        detectionBits: fourBeams('u16', 40, all('')),
        waterTrackVelocity: fourBeams('i16', 48, all('Water-track velocity stored in mm/s.', { unit: 'm/s' }), 0.001),
        absorptionCoefficient: f32(56, all('')),
        transducerDiameter: fourBeams('f32', 60, all('', { unit: 'm' })),
        velocityCorrectionFactor: fourBeams('f32', 76, all('')),
        PTPOffsetFromMaster: f32(92, all('')),
        confidenceValue: fourBeams('f32', 96, all('')),
        D0: fourBeams('f32', 112, all('')),
        predictionError: fourBeams('f32', 128, all('')),
        S_sm: fourBeams('f32', 144, all('', { name: 'btAuxSSm' })),
      }),
    ),
  },
  { className: 'DF20BottomTrackV9', idLabels: { 23: 'Bottom Track 199' }, version: 9 },
) {
  /** The names of the values of `velocityData`. */
  get coordinateSystemLabels(): string[] {
    const { coordinateSystem, numberOfBeams } = this.beamsCoords
    // The number of beams matters as well as the system: for id 23, ENU with four beams gives
    // `Unknown1` to `Unknown4`, not compass directions.
    return coordinateSystemLabelsFor(this.id, coordinateSystem, numberOfBeams)
  }

  /** As the instrument counts it, in which not all values of `btAux` have room. */
  get _auxDataLength(): number {
    // Depends on the bit alone, so it is 0 even where `btAux` was decoded because enough bytes
    // were left. It is therefore no measure of the bytes that the block takes.
    return this.configuration.hasAuxData ? 64 : 0
  }
}
