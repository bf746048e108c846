/*
 * Merges imported field sets with a configuration and a status defined here, then passes them to
 * `record` as a list of names. That list sets the order of the fields, not the order of the
 * spreads, so a new field needs its name there too. The status bits go through `inOrder` in the
 * same way before they become one word of four bytes at offset 68.
 */
import { OrvexDataRecord, all, cached, flag, flags, inOrder, record, word } from '@/records/kit'
import { df3CommonFields, df3DataFields, df3StatusBits } from '@/records/orvex/df3-data'
import { spectrumFields, spectrumIdentity } from '@/records/orvex/spectrum-data-v3'

/**
 * Where two of these sets share a key, the later one wins, so configuration and status have to
 * stay below the spreads. Configuration takes two bytes from offset 2, which makes bit 15 its
 * topmost bit; bits 4 to 14 have no name here.
 */
const fields = {
  ...df3CommonFields(),
  ...df3DataFields,
  ...spectrumFields,
  configuration: cached(
    flags(2, 2, {
      hasPressureSensor: flag(0, all('Pressure sensor value valid')),
      hasTemperatureSensor: flag(1, all('Temperature sensor value valid')),
      hasCompassSensor: flag(2, all('Compass sensor value valid')),
      hasTiltSensor: flag(3, all('Tilt sensor value valid')),
      hasSpectrumData: flag(15, all('Amplitude spectrum data included.')),
    }),
  ),
  status: cached(
    word(
      68,
      4,
      inOrder(df3StatusBits, [
        'wakeUpState',
        'orientation',
        'autoOrientation',
        'blankingDistanceScalingInCm',
        'echosounderFrequencyBin',
        'boostRunning',
        'telemetryData',
        'echosounderIndex',
        'activeConfiguration',
        'lastMeasSkippedDueToLowVoltage',
        'previousWakeupState',
      ]),
    ),
  ),
}

/**
 * The spectrum in the navigation instrument's live data: the values of the other families' spectrum record, but listed as
 * they lie in the record. Recorded files are read by that other class.
 */
export class SpectrumDataV3 extends record(
  OrvexDataRecord,
  inOrder(fields, [
    'version',
    'offsetOfData',
    'configuration',
    'serialNumber',
    'year',
    'dateTime',
    'month',
    'day',
    'hour',
    'minutes',
    'seconds',
    'microSeconds100',
    'microSeconds',
    'speedOfSound',
    'temperature',
    'pressure',
    'heading',
    'pitch',
    'roll',
    'beamsAndBins',
    'cellSize',
    'blanking',
    'nominalCorrelation',
    'temperaturePressureSensor',
    'batteryVoltage',
    'magnetometer',
    'accelerometer',
    'ambiguityVelocity',
    'dataSetDescription',
    'transmittedEnergy',
    'velocityScaling',
    'powerLevel',
    'magnetometerTemperature',
    'realTimeClockTemperature',
    'error',
    'statusExtended',
    'status',
    'ensembleCounter',
    'spectrumData',
  ]),
  spectrumIdentity,
) {}
