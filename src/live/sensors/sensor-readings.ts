import { externalMeasurementLabels, readExternalValue } from '../records/external-sensors'
import type { Axes, Columns, Df3Record, Df7Record, Df8Record } from '../records/records'
import type { SeriesLists } from './history-charts'

/** What some records bring for the sensor charts. */
export interface SensorReadings {
  lists: SeriesLists
  rawTimes: Date[]
}

type Values = (number | undefined)[]

/** One value per record in each list, or none where the records lack that sensor. */
interface SensorObjects {
  accelerometer: (Axes | undefined)[]
  magnetometer: (Axes | undefined)[]
  pitch: Values
  roll: Values
  heading: Values
  battery: Values
  pressure: Values
  temperature: Values
  soundSpeed: Values
  gyro?: (Axes | undefined)[]
  external?: Values[]
}

/** In the order of the charts; a missing value becomes NaN, which breaks the line. */
export function sensorObjectsToLists(sensors: SensorObjects): SeriesLists {
  const { heading, battery, pressure, temperature, soundSpeed, gyro, external = [] } = sensors
  const series = (values: Values) => values.map(value => value ?? NaN)
  const axes = (list: (Axes | undefined)[]) => (['x', 'y', 'z'] as const).map(axis => list.map(at => at?.[axis] ?? NaN))
  // Every record has these: without one of them the charts refuse the whole.
  const required = [[sensors.pitch, sensors.roll], [heading], [battery], [pressure], [temperature], [soundSpeed]]
  return [
    axes(sensors.accelerometer),
    axes(sensors.magnetometer),
    ...required.filter(([values]) => values.length > 0).map(lists => lists.map(series)),
    ...(gyro ? [axes(gyro)] : []),
    ...external.map(values => [series(values)]),
  ]
}

export function readProfileSensors(records: Columns<Df3Record> | Columns<Df7Record>): SensorReadings {
  const soundSpeed = 'speedOfSound' in records ? records.speedOfSound : records.soundSpeed
  const lists = sensorObjectsToLists({ ...records, battery: records.batteryVoltage, soundSpeed })
  return { lists, rawTimes: records.dateTime }
}

/** The last record decides which sensors there are. */
export function readDf8Sensors(records: Columns<Df8Record>): SensorReadings {
  const included = records.includedData[records.includedData.length - 1]
  const compass = included.rawCompassIncluded ? records.rawCompassData : []
  const angles = records.eulerAnglesData
  const external = externalMeasurementLabels(included).map(({ block, field }) =>
    records[block].map(values => readExternalValue(values, field)),
  )
  const lists = sensorObjectsToLists({
    accelerometer: compass.map(({ accelerometer }) => accelerometer),
    magnetometer: compass.map(({ magnetometer }) => magnetometer),
    pitch: angles.map(({ pitch }) => pitch),
    roll: angles.map(({ roll }) => roll),
    heading: angles.map(({ heading }) => heading),
    battery: records.batteryVoltage,
    pressure: records.pressureData.map(({ pressure }) => pressure),
    temperature: records.waterTemperature,
    soundSpeed: records.soundSpeed,
    gyro: included.rawAHRSIncluded ? records.rawAHRSData.map(({ gyro }) => gyro) : [],
    external: [0, 1, 2].map(position => external[position] ?? []),
  })
  return { lists, rawTimes: records.dateTime }
}
