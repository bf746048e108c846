/*
 * Decodes one measurement made of a fixed part of 60 bytes and up to twelve optional blocks. The
 * flag word at byte 4 tells which blocks are there; they follow one another from `offsetOfData`
 * on, in the order of their declaration, so a block is found by adding up the lengths of those
 * before it. Ten of the lengths are constants, while the probe check and the echo sounder state a
 * sample count inside their own block. Besides the fields, a record offers a `shape`, an object
 * that consecutive records share when their length and leading words agree; the last one is kept
 * in module state.
 */
import { OrvexDataRecord, all, basic, bits, block, cached, code, f32, flag, flags, group, hidden, i16, matrix, record, startOfBlock, u16, u32, value, word, type View } from '@/records/kit'
import { coordinateSystemLabelsFor } from '@/records/shared/axis-labels'
import { axisMatrix } from '@/records/shared/axis-matrix'
import { measurementErrorBits, plainNotFinished, retrievalErrorBits, tagErrorBits } from '@/records/shared/error-bits'

/**
 * What the length and axis functions need to see of a record. They are arguments to the call that
 * builds the class, so they are typed by this interface and not by the class.
 */
interface Measurement {
  readonly includedData: Readonly<Record<Included, boolean>>
  readonly status: { readonly numberOfBeams: number }
  /**
   * Optional, so a record type without the getter still fits; `beamLabels` is then undefined.
   */
  readonly coordinateSystemLabels?: string[]
}

/**
 * These names must equal the keys declared under `includedData`, because `when` looks the flag up
 * by name.
 */
type Included =
  | 'velocityIncluded'
  | 'pressureIncluded'
  | 'eulerAnglesIncluded'
  | 'directionCosineMatrixIncluded'
  | 'quaternionsIncluded'
  | 'rawCompassIncluded'
  | 'rawAHRSIncluded'
  | 'pyroscienceAquaphoxIncluded'
  | 'probeCheckIncluded'
  | 'echosounderIncluded'
  | 'rinkoEcIncluded'
  | 'seapointStmsIncluded'

/** The length of a block when its flag is set. */
const when = (included: Included, length: number) => (r: Measurement) => r.includedData[included] && length

// The status word can announce up to seven beams, but the velocity block has room for three.
const beams = (r: Measurement) => Math.min(r.status.numberOfBeams, 3)

/**
 * Counted from the start of the block, behind two 4-byte floats. The length function and the
 * `nSamplesPerBeam` field both use it, so they cannot come to read different places.
 */
const probeCountOffset = 8
/**
 * Four bytes later than in the probe check, because the frequency stands in front of the count.
 */
const echoCountOffset = 12
/**
 * Builds a reader for a 16-bit little-endian count. `at` is the start of the block within
 * `_dataView`, not within the blocks. If the two bytes lie outside the view, `getUint16` throws a
 * RangeError, which is how a cut record makes itself known.
 */
const countAt =
  (offset: number) =>
  ({ _dataView: view }: View, at: number) =>
    view.getUint16(at + offset, true)
/**
 * Samples per beam, not in total: the block has three beams of 2-byte samples, hence 10 + 6 *
 * count bytes, or 22 for a count of 2.
 */
const probeSamples = countAt(probeCountOffset)
/**
 * There is a single row here, so the block takes 14 + 2 * count bytes, or 20 for a count of 3.
 */
const echoSamples = countAt(echoCountOffset)

/**
 * Start 0, step 0 and one cell, for the three matrices of the velocity block, which hold a single
 * value per beam.
 */
const oneCell = { lastDimStartStepCount: [0, 0, 1] }
/**
 * Reads start and step from the first two floats of a block. This suits both users because each
 * begins with its blanking and then its sample spacing; a block laid out otherwise would need its
 * own function. With 0.5, 0.25 and two samples the axis is [0.5, 0.25, 2].
 */
const sampleAxis = (countOf: typeof probeSamples) => (r: View, at: number) => ({
  attributes: { lastDimStartStepCount: [r._dataView.getFloat32(at, true), r._dataView.getFloat32(at + 4, true), countOf(r, at)] },
})

/**
 * The position is the stored code, so entries must not be reordered: 2 gives 'RTC'. The code has
 * four bits, and 7 to 15 have no name here.
 */
const wakeUpStates = ['Bad power', 'Power on', 'RTC', 'RS422', 'Break', 'Break timeout', 'Watch dog']
/**
 * Text for the descriptions only; decoding does not use it. It has to be kept in step with the
 * list above by hand.
 */
const wakeUpLines = ['0000 = Bad Power', '0001 = Power Applied', '0010 = RTC Alarm', '0011 = Wakeup RS422', '0100 = BREAK', '0101 = BREAK (timeout)', '0110 = WatchDog']

const rawAxis = (axis: string) => all(`Raw ${axis} axis value in last measurement interval`)
/**
 * Three floats in a row, 12 bytes. In the compass block the accelerometer therefore starts at 12,
 * and in the AHRS block the figure of merit does.
 */
const rawAxes = (offset: number) =>
  group({
    x: f32(offset, rawAxis('X')),
    y: f32(offset + 4, rawAxis('Y')),
    z: f32(offset + 8, rawAxis('Z')),
  })

/**
 * Shared by the three sensor blocks that begin with a status. It is signed, so a negative code
 * such as -5 comes through as it is.
 */
const driverStatus = i16(0, all('ERRNO driver status code from fetching the sample. A value of 0 indicates that everything is OK.'))
/**
 * The bit belongs to the quantity and not to its place in the list: RINKO-EC uses bits 0 and 2 and
 * leaves out bit 1, which AquapHOx uses for the oxygen volume fraction.
 */
const valid = (bit: number) => flag(bit, all('True if it is is valid'))
/**
 * Offset 4 fits both oxygen sensors, as each block starts with a 2-byte status and a 2-byte
 * validity word.
 */
const oxygenConcentration = f32(4, all('Dissolved oxygen concentration given in umolar', { unit: 'umolar' }))
/**
 * The offset differs by block: 12 for AquapHOx, where the oxygen volume fraction comes first, and
 * 8 for RINKO-EC.
 */
const sampleTemperature = (offset: number) => f32(offset, all('Sample temperature given in Celsius', { unit: '°C' }))

/**
 * End of the last fixed field, the 4-byte error word at byte 56.
 */
const fixedLength = 60
/**
 * Bits 8 and 9 of the flag word, 0x100 and 0x200 together.
 */
const probeCheckAndEcho = 0x300
/**
 * One entry shared by all records of this class. The zeros match no record, since lengths below 60
 * are turned away before the comparison.
 */
let lastShape = { length: 0, head: 0, included: 0, status: 0 }

/** The length tells how many samples the probe check or the echo sounder has; with both of them it tells neither. */
function shapeOf(view: DataView): object | undefined {
  const length = view.byteLength
  // Without this check the reads below would throw on a short record; here it simply gets no
  // shape.
  if (length < fixedLength) return undefined
  // Version and `offsetOfData` in one read, as they are the first two 16-bit numbers. Version 8
  // with offset 63 gives 0x003f0008.
  const head = view.getUint32(0, true)
  const included = view.getUint32(4, true)
  // Holds the number of beams and the coordinate system, on which rows and labels depend. It also
  // holds the wake-up states, so a change of those alone gives a new shape too.
  const status = view.getUint32(52, true)
  // The same length can come from different counts: one probe sample per beam and no echo samples
  // take 6 bytes, and so do no probe samples and three echo samples.
  if ((included & probeCheckAndEcho) === probeCheckAndEcho) return undefined
  const last = lastShape
  // Hands back the very same object, so equal shapes can be told by identity. Measured values and
  // the error word are not compared and may differ between records of one shape.
  if (length === last.length && head === last.head && included === last.included && status === last.status) return last
  // Replaces the only entry kept. When two layouts alternate, each record gets a new object:
  // sharing is lost, but different layouts never share one.
  return (lastShape = { length, head, included, status })
}

/** One measurement of the point velocimeter (data format 8). */
export class TavrelDataFormat8 extends record(
  OrvexDataRecord,
  {
    version: u16(0, hidden('Version number of this Data Record Definition.')),
    offsetOfData: u16(2, hidden('Number of bytes from start of record to start of non-common data fields.', { unit: 'bytes' })),
    includedData: cached(
      flags(4, 4, {
        velocityIncluded: flag(0, hidden('Velocity, correlation and amplitude data is included')),
        pressureIncluded: flag(1, hidden('Pressure data is included')),
        eulerAnglesIncluded: flag(2, hidden('Euler angles are included')),
        directionCosineMatrixIncluded: flag(3, hidden('Direction cosine matrix is included')),
        quaternionsIncluded: flag(4, hidden('Quaternions are included')),
        rawCompassIncluded: flag(5, hidden('Raw compass data is included')),
        rawAHRSIncluded: flag(6, hidden('Raw AHRS data is included')),
        pyroscienceAquaphoxIncluded: flag(7, hidden('PyroScience AquapHOx-TX data is included')),
        probeCheckIncluded: flag(8, hidden('Probe check data is included')),
        echosounderIncluded: flag(9, hidden('Echo sounder data is included')),
        rinkoEcIncluded: flag(10, hidden('RINKO-EC data is included')),
        seapointStmsIncluded: flag(11, hidden('Seapoint STM-S data is included')),
      }),
    ),
    unixTime: u32(8, hidden(['Seconds since 1970-01-01 00:00:00 UTC.', 'Based on struct timespec'])),
    nanoSeconds: u32(12, all(['Nano seconds from last whole second.', 'Based on struct timespec'])),
    dateTime: value(
      // Truncated before the sum, whose rounding could carry the fraction into the next millisecond.
      (r: { readonly unixTime: number; readonly nanoSeconds: number }) => new Date(r.unixTime * 1000 + Math.trunc(r.nanoSeconds / 1e6)),
      basic(''),
      'NumArray',
      () => ({ data_type: 'float64' }),
    ),
    ensembleCounter: u32(16, basic('Ensemble counter.')),
    waterTemperature: f32(20, basic('Reading from the temperature sensor.', { unit: '°C', precision: 2 })),
    soundSpeed: f32(24, basic('Configured or measured sound velocity.', { unit: 'm/s', precision: 2 })),
    batteryVoltage: f32(28, basic('Battery voltage', { unit: 'V', precision: 2 })),
    Current: f32(32, all('', { name: 'current', unit: 'A' })),
    dewPointTemperature: f32(36, all('', { unit: '°C', precision: 2 })),
    cpuTemperature: f32(40, all('', { unit: '°C', precision: 2 })),
    fpgaTemperature: f32(44, all('', { unit: '°C' })),
    rtcTemperature: f32(48, all('', { unit: '°C' })),
    status: cached(
      word(52, 4, {
        wakeUpState: code(0, 4, wakeUpStates, all(['Bit 0-3: Wakeup State', ...wakeUpLines])),
        prevWakeUpState: code(4, 4, wakeUpStates, all(['Bit 4-7: Previous Wakeup State', ...wakeUpLines])),
        coordinateSystem: code(
          8,
          2,
          ['ENU', 'XYZ', 'BEAM', 'na'],
          basic(['Bit 8-9: Coordinate system', '00 = ENU (East North Up', '01 = XYZ', '10 = BEAM', '11 = na  '], { name: 'coordinateSystem' }),
        ),
        numberOfBeams: bits(10, 3, all('Bit 10-12: Number of beams')),
        lastMeasureVoltageSkip: flag(13, all('Last measure voltage skip')),
        activeConfiguration: flag(14, all('True if active configuration')),
      }),
    ),
    error: cached(
      flags(56, 4, {
        ...retrievalErrorBits(all),
        ...measurementErrorBits(all, ['Measurement not finished', plainNotFinished]),
        fpgaClkLockError: flag(6, all('FPGA clock PLL Lock failure')),
        ...tagErrorBits(all),
        errorSensorPressure: flag(16, all('Error Reading Pressure Sensor')),
        errorSensorWaterTemperature: flag(17, all('Error Reading Water temperature Sensor')),
        errorSensorBattery: flag(18, all('Error Reading Battery Sensor')),
        errorSensorHumidity: flag(19, all('Error Reading Humidity Sensor')),
        errorSensorIMU: flag(20, all('Error Reading IMU')),
        errorSensorMagnetometer: flag(21, all('Error Reading Magnetometer')),
      }),
    ),

    velocityData: block(
      when('velocityIncluded', 28),
      group({
        ambiguityVelocity: f32(0, basic('Ambiguity velocity', { unit: 'm/s' })),
        velocity: matrix(
          'f32',
          beams,
          1,
          basic('Velocity data', {
            name: 'vel',
            unit: 'm/s',
            precision: 3,
            // Only the velocity carries beam labels, taken from the record because they change
            // with its coordinate system, for instance X, Y and Z for XYZ with three beams.
            storage: (r: Measurement) => ({ attributes: { ...oneCell, beamLabels: r.coordinateSystemLabels } }),
          }),
          { offset: 4 },
        ),
        amplitude: matrix('u16', beams, 1, basic('Amplitude data stored in increments of 0.01 dB.', { name: 'amp', unit: 'dB', precision: 2, storage: () => ({ attributes: oneCell }) }), {
          offset: 16,
          scale: 0.01,
        }),
        correlation: matrix(
          'u16',
          beams,
          1,
          basic('Correlation data stored in increments of 0.01%; the converted range is 0–100%.', { name: 'corr', unit: '%', precision: 2, storage: () => ({ attributes: oneCell }) }),
          { offset: 22, scale: 0.01 },
        ),
      }),
      { byMember: true },
    ),
    pressureData: block(
      when('pressureIncluded', 8),
      group({
        // Stored in bar.
        pressure: f32(0, basic('Pressure measurement', { unit: 'dBar', precision: 3 }), bar => bar * 10),
        pressureSensorTemperature: f32(4, basic('Temperature measured by the pressure sensor', { unit: '°C', precision: 3 })),
      }),
      { byMember: true },
    ),
    eulerAnglesData: block(
      when('eulerAnglesIncluded', 12),
      group({
        heading: f32(0, basic('Heading angle.', { unit: 'deg', precision: 2 })),
        pitch: f32(4, basic('Pitch angle.', { unit: 'deg', precision: 2 })),
        roll: f32(8, basic('Roll angle.', { unit: 'deg', precision: 2 })),
      }),
      { byMember: true },
    ),
    dcmData: block(
      when('directionCosineMatrixIncluded', 36),
      axisMatrix(0, all('This object exists if the Direction Cosine Matrix data included bit of the config byte is set. dcm00, dcm01, dcm02, dcm10...dcm22,')),
    ),
    quaternionsData: block(
      when('quaternionsIncluded', 16),
      group({
        w: f32(0, all('W component of the quaternion')),
        x: f32(4, all('X component of the quaternion')),
        y: f32(8, all('Y component of the quaternion')),
        z: f32(12, all('Z component of the quaternion')),
      }),
    ),
    rawCompassData: block(when('rawCompassIncluded', 24), group({ magnetometer: rawAxes(0), accelerometer: rawAxes(12) })),
    rawAHRSData: block(
      when('rawAHRSIncluded', 20),
      group({
        gyro: rawAxes(0),
        figureOfMerit: f32(12, all('Figure of merit describing data quality.')),
        imuTemperature: f32(16, all('Temperature measured by the IMU sensor.', { unit: '°C' })),
      }),
    ),
    pyroscienceAquaphoxData: block(
      when('pyroscienceAquaphoxIncluded', 16),
      group({
        status: driverStatus,
        validity: flags(2, 2, {
          dissolvedOxygenConcentrationValid: valid(0),
          oxygenVolumeFractionValid: valid(1),
          sampleTemperatureValid: valid(2),
        }),
        dissolvedOxygenConcentration: oxygenConcentration,
        oxygenVolumeFraction: f32(8, all('Oxygen volume fraction given as a percentage', { unit: '%' })),
        sampleTemperature: sampleTemperature(12),
      }),
    ),
    probeCheckData: block(
      (r: Measurement & View, at) => r.includedData.probeCheckIncluded && 10 + 6 * probeSamples(r, at),
      group({
        blanking: f32(0, all('Blanking length', { unit: 'm' })),
        sampleDistance: f32(4, all('Sample distance.', { unit: 'm' })),
        nSamplesPerBeam: u16(probeCountOffset, all('Number of samples per beam.')),
        probeAmplitude: matrix(
          'i16',
          3,
          probeSamples,
          all('Probe-check amplitude stored in increments of 0.01 dB. This field exists if the probe-check data included bit is set.', { unit: 'dB', storage: sampleAxis(probeSamples) }),
          { offset: 10, scale: 0.01, noValue: -32768 },
        ),
      }),
    ),
    echosounderData: block(
      (r: Measurement & View, at) => r.includedData.echosounderIncluded && 14 + 2 * echoSamples(r, at),
      group({
        blanking: f32(0, basic('Blanking length', { unit: 'm' })),
        binSize: f32(4, basic('Binsize.', { unit: 'm' })),
        frequency: f32(8, basic('Frequency.', { unit: 'Hz' })),
        nSamplesPerBeam: u16(echoCountOffset, basic('Number of samples per beam. Only the center beam is used.')),
        echoAmplitude: matrix(
          'i16',
          1,
          echoSamples,
          basic('Echosounder amplitude stored in increments of 0.01 dB. This field exists if the echosounder data included bit is set.', { unit: 'dB', storage: sampleAxis(echoSamples) }),
          { offset: 14, scale: 0.01, noValue: -32768 },
        ),
      }),
      { byMember: true },
    ),
    rinkoEcData: block(
      when('rinkoEcIncluded', 12),
      group({
        status: driverStatus,
        validity: flags(2, 2, { dissolvedOxygenConcentrationValid: valid(0), sampleTemperatureValid: valid(2) }),
        dissolvedOxygenConcentration: oxygenConcentration,
        sampleTemperature: sampleTemperature(8),
      }),
    ),
    seapointStmsData: block(
      when('seapointStmsIncluded', 12),
      group({
        status: driverStatus,
        validity: flags(2, 2, { sSignalValid: valid(0), rSignalValid: valid(1) }),
        sSignal: f32(4, all('S signal given in FTU (Formaizin Turbidity Units)', { unit: 'FTU' })),
        rSignal: f32(8, all('R signal given in NTU (Nephelometric Turbidity Units)', { unit: 'NTU' })),
      }),
    ),
  },
  { className: 'TavrelDataFormat8', idLabels: { 200: 'Tavrel DF8' } },
) {
  /**
   * Filled at the first access that finds a shape and kept from then on, so later changes to the
   * bytes would not be noticed.
   */
  #shape: object | undefined

  override get shape(): object | undefined {
    // `??=` does not keep an undefined result, so a record without a shape goes through `shapeOf`
    // again at each access, which costs a few header reads at most.
    return (this.#shape ??= shapeOf(this._dataView))
  }

  /** The names of the rows of `velocityData.velocity`. */
  get coordinateSystemLabels(): string[] {
    return coordinateSystemLabelsFor(this.id, this.status.coordinateSystem, this.status.numberOfBeams)
  }

  /**
   * The flag has to be checked first: without the block, the bytes at its place belong to whatever
   * follows, and a count read there would be meaningless.
   */
  get _nProbeSamplesPerBeam(): number {
    return this.includedData.probeCheckIncluded ? probeSamples(this, startOfBlock(this, 'probeCheckData')) : 0
  }

  /**
   * The start takes the probe check's own length into account. With blocks from byte 63 on and
   * only an empty probe check in front, the echo sounder starts at 63 + 10 = 73 and its count is
   * read at 85.
   */
  get _nEchoSamplesPerBeam(): number {
    return this.includedData.echosounderIncluded ? echoSamples(this, startOfBlock(this, 'echosounderData')) : 0
  }
}
