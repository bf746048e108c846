/*
 * Describes the fixed leading bytes of a data format 3 record as tables of fields and turns these
 * into record classes. An entry joins a byte offset and number type with its description and,
 * where the raw number is not the value itself, a conversion. Some conversions also take the
 * record as second argument, since their scale lies in another field: the ambiguity velocity needs
 * `velocityScaling` from the common table, the blanking distance needs `status`. So
 * `df3DataFields` has to be laid over a class that already has the common fields, and its own
 * offsets from 66 on fit only `df3CommonFields()` without the shift.
 */
import { OrvexDataRecord, all, basic, beamLabels, bits, cached, code, flag, flags, group, hidden, i16, i8, inOrder, inert, record, u16, u32, u8, word } from '@/records/kit'
import { clock } from '@/records/shared/clock'
import { errorBits, plainNotFinished } from '@/records/shared/error-bits'
import { powerOfTen } from '@/records/shared/scales'
import { autoOrientationLines, autoOrientationsWithout3D, axisOrientationLines, axisOrientations, wakeUpLines, wakeUpStates } from '@/records/shared/texts'

/**
 * Text for the descriptions of the three accelerometer axes; the number itself comes from the `raw
 * / 16384` repeated at each axis, so a change of scale has to be made in the text and in all three
 * conversions. The raw values are signed 16-bit numbers with 16384, or 2 to the 14th, standing for
 * 1 g: 16384 gives 1, -8192 gives -0.5, and the range runs from -2 to just under 2. For m/s² the
 * converted value still has to be multiplied, as the description of the X axis tells: 1 g becomes
 * 9.819.
 */
const unitVector = 'Raw value divided by 16384 will give vector [x,y,z] of length 1'

/**
 * The fixed part that all records of data format 3 begin with. Where the ambiguity velocity takes four bytes in place of
 * two, everything behind it lies 2 bytes later.
 */
export const df3CommonFields = (later: 0 | 2 = 0) => ({
  version: u8(0, hidden('Version number of the Data Record Definition.')),
  offsetOfData: u8(1, hidden('Number of bytes from start of the record to start of the actual data.', { unit: 'bytes' })),
  serialNumber: u32(4, basic('Instrument serial number from factory.')),
  ...clock(8),
  speedOfSound: u16(16, basic(['Speed of sound used by the instrument.', 'Raw data given as 0.1 m/s'], { unit: 'm/s', precision: 1 }), raw => raw / 10),
  temperature: i16(18, basic(['Reading from the temperature sensor.', 'Raw data given as 0.01 °C'], { unit: '°C', precision: 2 }), raw => raw / 100),
  pressure: u32(20, basic('Raw data given as 0.001 dBar', { unit: 'dBar', precision: 3 }), raw => raw / 1000),
  heading: u16(24, basic('Raw data given as 0.01 degrees', { unit: 'deg', precision: 2 }), raw => raw / 100),
  pitch: i16(26, basic('Raw data given as 0.01 degrees', { unit: 'deg', precision: 2 }), raw => raw / 100),
  roll: i16(28, basic('Raw data given as 0.01 degrees', { unit: 'deg', precision: 2 }), raw => raw / 100),
  cellSize: u16(32, basic(['Size of each cell (resolution) on the beam.', 'Raw data given as mm'], { unit: 'm' }), raw => raw / 1000),
  nominalCorrelation: u8(36, all('The nominal correlation for the configured combination of cell size and velocity range', { unit: '%' })),
  batteryVoltage: u16(38, basic('Raw value given in 0.1 Volt', { unit: 'V', precision: 1 }), raw => raw / 10),
  magnetometer: group({
    x: i16(40, all('X axis flux raw value in last measurement interval')),
    y: i16(42, all('Y axis flux raw value in last measurement interval')),
    z: i16(44, all('Z axis flux raw value in last measurement interval')),
  }),
  accelerometer: group({
    x: i16(
      46,
      all(
        [
          'Raw accelerometer X axis value in last measurement interval',
          unitVector,
          'Unit on instrument is gravity [g]. For m/s^2, divide the raw value by 16384 and multiply by the calibrated gravity of 9.819 m/s^2',
        ],
        { unit: 'g' },
      ),
      raw => raw / 16384,
    ),
    y: i16(48, all(['Raw Y axis value in last measurement interval', unitVector], { unit: 'g' }), raw => raw / 16384),
    z: i16(50, all(['Raw Z axis value in last measurement interval.', unitVector], { unit: 'g' }), raw => raw / 16384),
  }),
  dataSetDescription: u16(
    54 + later,
    all(['Data set description.', '0-3 Physical beam used for 1st data set.', '4-7 Physical beam used for 2nd data set.', '8-11 Physical beam used for 3th data set.'], {
      // One 16-bit number becomes an array here, so the storage has to declare a beam dimension of
      // 4 beside the time; the size must stay equal to the number of shifts in the conversion
      // below. That takes four bits at a time, lowest first, and subtracts 1, which turns beam
      // numbers counted from 1 into indexes counted from 0. A raw 0x4321 gives [0, 1, 2, 3], and
      // 0x0021 gives [0, 1, -1, -1]: an entry of -1 means that no beam is named for that data set.
      // As a function, `storage` reads `beamLabels` only when it is called.
      storage: () => ({ dimensions: ['beam', 'time'], sizes: [4], attributes: { beamLabels } }),
    }),
    raw => [0, 4, 8, 12].map(lowest => ((raw >> lowest) & 15) - 1),
  ),
  transmittedEnergy: u16(56 + later, all('Transmitted energy.')),
  velocityScaling: i8(58 + later, all('Velocity scaling used to scale velocity data.')),
  powerLevel: i8(59 + later, all('Configured power level', { unit: 'dB' })),
  magnetometerTemperature: i16(60 + later, all(['Magnetometer temperature reading.', 'Uncalibrated', 'Raw data in 1/1000 °C'], { unit: '°C', precision: 3 }), raw => raw / 1000),
  realTimeClockTemperature: i16(62 + later, all(['Real Time Clock temperature reading.', 'Raw data given as 0.01 °C.'], { unit: '°C', precision: 2 }), raw => raw / 100),
  error: cached(flags(64 + later, 2, errorBits(all, plainNotFinished))),
  ensembleCounter: u32(72 + later, basic('Counts the number of ensembles in both averaged and burst data')),
})

/**
 * Kept apart from the field so that a record storing this velocity in another width can show the
 * same text. In `df3DataFields` the conversion multiplies the raw number by the power of ten from
 * the record's own `velocityScaling`, a signed byte, so negative exponents give fractions of a
 * metre per second. With a scaling of -3, a raw 5000 becomes 5 m/s and the largest 16-bit value
 * 65.535 m/s; with -4 the same 5000 is 0.5 m/s. The raw number therefore means nothing without the
 * scaling of the same record.
 */
export const ambiguityVelocityLines = ['Ambiguity velocity, corrected for sound velocity, scaled according to Velocity scaling.', 'Each stored increment represents 10^(velocityScaling) m/s.']

/**
 * The layout of the 32-bit status word, apart from its offset, which `df3DataFields` sets to 68. A
 * `flag` names its bit; `bits` and `code` name the lowest bit and the width, and `code` also a
 * table of texts. The ranges must not overlap: 5 to 9, 12 to 15, 18 to 21, 22 to 24, 25 to 27 and
 * 28 to 31, with single flags between. A word of 0x2002 has bits 1 and 13 set, so the echosounder
 * index is 2 and the blanking distance counts in centimetres: a raw 50 is then 0.5 m, but 0.05 m
 * with bit 1 clear.
 */
export const df3StatusBits = {
  blankingDistanceScalingInCm: flag(1, all(['Bit 1: Scaling of blanking distance', '0: mm scaling', '1: given in cm '])),
  echosounderFrequencyBin: bits(5, 5, all('Used only on the Veyra100 which supports up to 5 packages pr frequency index. Processing is then done on the different frequency bands.')),
  boostRunning: flag(10, all('Boost running')),
  telemetryData: flag(11, all('Telemetry data')),
  echosounderIndex: bits(12, 4, all('Echosounder frequency index. Valid numbers are 0, 1 and 2 (or 0000, 0001 and 0010) referring to frequencies 1, 2 or 3 as used in SET-/GETECHO.')),
  activeConfiguration: flag(16, all(['Bit 16: Active configuration', '0: Settings for PLAN,BURST,AVG', '1: Settings for PLAN1,BURST1,AVG1'])),
  lastMeasSkippedDueToLowVoltage: flag(17, all(['Bit 17: Last measurement low voltage skip', '0: normal operation', '1: last measurement skipped due to low input voltage'])),
  previousWakeupState: code(18, 4, wakeUpStates, basic(wakeUpLines)),
  autoOrientation: code(22, 3, autoOrientationsWithout3D, all(autoOrientationLines)),
  orientation: code(25, 3, axisOrientations, all(axisOrientationLines)),
  wakeUpState: code(28, 4, wakeUpStates, all(wakeUpLines)),
}

/** What the records with a 16-bit ambiguity velocity tell about their instrument's state and their own content. */
export const df3DataFields = {
  configuration: cached(
    flags(2, 2, {
      hasPressureSensor: flag(0, hidden('Pressure sensor value valid')),
      hasTemperatureSensor: flag(1, hidden('Temperature sensor value valid')),
      hasCompassSensor: flag(2, hidden('Compass sensor value valid')),
      hasTiltSensor: flag(3, hidden('Tilt sensor value valid')),
      hasExternalSensor: flag(4, hidden('External sensor value valid')),
      hasVelocityData: flag(5, hidden('Velocity data included')),
      hasAmplitudeData: flag(6, hidden('Amplitude data included')),
      hasCorrelationData: flag(7, hidden('Correlation data included')),
      hasAltimeterData: flag(8, hidden('Altimeter data included')),
      hasAltimeterRawData: flag(9, hidden('Altimeter raw data included')),
      hasAstData: flag(10, hidden('AST data included')),
      hasEchosounderData: flag(11, hidden('Echosounder data included')),
      hasAhrsData: flag(12, hidden('AHRS data included')),
      hasPercentageGoodData: flag(13, hidden('Percentage data included')),
      hasStdDevData: flag(14, hidden('Standard deviation data included')),
      hasSpectrumData: flag(15, hidden('Amplitude spectrum data included.')),
    }),
  ),
  temperaturePressureSensor: u8(
    37,
    all(['Temperature of pressure sensor: T=(Val/5)-4.0', 'Each stored increment represents 0.2 °C before applying the -4 °C offset.'], { unit: '°C', precision: 2 }),
    raw => raw / 5 - 4,
  ),
  ambiguityVelocity: u16(52, all(ambiguityVelocityLines, { unit: 'm/s', precision: 3 }), (raw: number, r: { readonly velocityScaling: number }) => raw * powerOfTen(r.velocityScaling)),
  statusExtended: flags(66, 2, {
    procIdle3: flag(0, all('Indicates that the processor Idles less than 3 percent')),
    procIdle6: flag(1, all('Indicates that the processor idles less than 6 percent')),
    procIdle12: flag(2, all('Indicates that the processor idles less than 12 percent')),
    externalSoundVelocityProbe: flag(3, all('Sound velocity probe velocity received')),
    externalHeadingPitchRollPosition: flag(4, all('External heading, pitch, roll and position received from NMEA QVLNAV')),
    externalHeading: flag(5, all('External heading received from NMEA input')),
    externalPitchRoll: flag(6, all('External pitch and roll received from NMEA input')),
    ethernetPoweredSystem: flag(7, all('Indicates if the system is powered via Ethernet')),
    // Its bits are not known.
    messageLoad: inert(all('Message load')),
    fileSystemFlush: flag(13, all('File system flush in progress')),
    internalProcessing: flag(14, all('Internal processing in progress (e.g. wave processing)')),
    hasExtendedStatus: flag(15, all('If this bit is set the rest of the word/ extended  status should be interpreted')),
  }),
  status: cached(word(68, 4, df3StatusBits)),
  blanking: u16(
    34,
    basic(['Distance from instrument to first data point on the beam.', 'Stored in centimetres or millimetres depending on status.blankingDistanceScalingInCm.'], { unit: 'm' }),
    (raw: number, r: { readonly status: { readonly blankingDistanceScalingInCm: boolean } }) => (r.status.blankingDistanceScalingInCm ? raw / 100 : raw / 1000),
  ),
}

/** The common part alone. */
export class DF3CommonData extends record(OrvexDataRecord, df3CommonFields()) {}

/** The base of the velocity, spectrum and echo-sounder records of data format 3. */
export class DF3Data extends record(DF3CommonData, df3DataFields) {}

/**
 * The same values with the extended status behind all others: so the live records of the Ondrel2 and Welm2 families list
 * them. Recorded files are always read in the usual order.
 */
export class DF3DataExtendedStatusLast extends record(
  DF3CommonData,
  inOrder(df3DataFields, ['configuration', 'temperaturePressureSensor', 'ambiguityVelocity', 'status', 'blanking', 'statusExtended']),
) {}
