/*
 * Lists the sensor rows of df3 and df7 profile records. Both lists share the set-up, attitude and
 * turbidity rows and put the rows of their own format around them. Each passes its own `label`
 * function to the shared helpers, so one helper finds the texts of either format. The rows that
 * `advanced` marks are still in the result; hiding them is left to whoever shows the table.
 */
import type { Translate } from '@/i18n/messages'
import type { Df3Record, Df7Record, ProfileRecord } from '../records/records'
import { advanced, row, xyz, type ValueRow } from './rows'

/**
 * The instrument type matters for one row: "ondrel2" gets no transmitted energy, and any other
 * type does. There are no headings, hence ValueRow and not TableRow.
 */
export function listDf3Rows(record: Df3Record, instrumentType: string, t: Translate): ValueRow[] {
  const label = (key: string) => t(`Df3.SensorCard.${key}`)
  return [
    ...listSetUpRows(record, label, t),
    ...(instrumentType === 'ondrel2' ? [] : [row(label('transmittedEnergy'), record.transmittedEnergy, 0)]),
    row(label('powerLevel'), record.powerLevel, 0, 'dB'),
    ...advanced(
      row(label('physicalBeams'), record.dataSetDescription, 0),
      row(label('ensembleCount'), record.ensembleCounter, 0),
    ),
    row(label('speedOfSound'), record.speedOfSound, 2, 'm/s'),
    row(label('temperature'), record.temperature, 2, '°C'),
    row(label('pressure'), record.pressure, 2, 'dBar'),
    ...advanced(
      row('Magnetometer', xyz(record.magnetometer), 0),
      row('Accelerometer', xyz(record.accelerometer), 3, 'g'),
    ),
    row(label('ambiguityVelocity'), record.ambiguityVelocity, 2, 'm/s'),
    ...listAttitudeRows(record, t),
    ...listTurbidityRows(record, label, { stmScattering: 'scattering', stmHighRange: 'highRange' }),
  ]
}

/**
 * The standard deviations are read from stdDevData without a check, so a df7 record must have that
 * block. They stand in advanced rows, next to the values they belong to.
 */
export function listDf7Rows(record: Df7Record, t: Translate): ValueRow[] {
  const label = (key: string) => t(`Df7.SensorCard.${key}`)
  const { stdDevData } = record
  return [
    ...listSetUpRows(record, label, t),
    row(label('powerLevel'), record.powerLevel, 0, 'dB'),
    row(label('temperature'), record.temperature, 2, '°C'),
    row(label('pressure'), record.pressure, 2, 'dBar'),
    ...advanced(
      row(label('sdPressure'), stdDevData.pressure, 3, 'dBar'),
      row('Magnetometer', xyz(record.magnetometer), 0),
      row('Accelerometer', xyz(record.accelerometer), 3, 'G'),
    ),
    row(label('ambiguityVelocity'), record.ambiguityVelocity, 2, 'm/s'),
    row(label('avgDepthSpeed'), record.avgDepthSpeed, 3, 'm/s'),
    row(label('avgDepthDirection'), record.avgDepthDirection, 3, '°'),
    row(label('numAvgPings'), record.numAvgPings, 0, '#'),
    ...listAttitudeRows(record, t),
    ...advanced(
      row(label('sdHeading'), stdDevData.heading, 3, '°'),
      row(label('sdPitch'), stdDevData.pitch, 3, '°'),
      row(label('sdRoll'), stdDevData.roll, 3, '°'),
    ),
    ...listTurbidityRows(record, label, {
      stmScattering: 'scattering',
      stmHighRange: 'highRange',
      stmSdScattering: 'stdDevScattering',
      stmSdHighRange: 'stdDevHighRange',
    }),
  ]
}

/**
 * Looks up a key below the prefix of one format: "cellSize" becomes "Df3.SensorCard.cellSize" or
 * "Df7.SensorCard.cellSize", depending on the caller.
 */
type Label = (key: string) => string

/**
 * Uses just the fields that both formats have through ProfileRecord. A key given to `label` here
 * needs a text under both prefixes.
 */
function listSetUpRows(record: ProfileRecord, label: Label, t: Translate): ValueRow[] {
  return [
    row(label('cellSize'), record.cellSize, 2, 'm'),
    row(label('numberOfCells'), record.beamsCoordsCells.numberOfCells, 0),
    row(label('blankingDistance'), record.blanking, 2, 'm'),
    row('Coordinate system', record.beamsCoordsCells.coordinateSystem),
    row(t('DfCommon.Sensor.orientation'), record.status.orientation),
    row(label('nominalCorrelation'), record.nominalCorrelation, 0, '%'),
    row(label('battery'), record.batteryVoltage, 2, 'V'),
  ]
}

function listAttitudeRows(record: ProfileRecord, t: Translate): ValueRow[] {
  // `as const` keeps the literal names, so that each can serve both as the end of the translation
  // key and as a typed field of the record.
  const angles = ['heading', 'pitch', 'roll'] as const
  return advanced(...angles.map(angle => row(t(`DfCommon.Sensor.${angle}`), record[angle], 2, '°')))
}

/**
 * `fields` maps a label key to the field of stmData that it describes, and its order is the order
 * of the rows: two for df3, four for df7.
 */
function listTurbidityRows(
  { stmData }: ProfileRecord,
  label: Label,
  fields: Record<string, keyof NonNullable<ProfileRecord['stmData']>>,
): ValueRow[] {
  // The scattering value decides for the whole group. It is compared with undefined, so a measured
  // 0 still gives rows. Past this line stmData is known to exist, which the next line relies on.
  if (stmData?.scattering === undefined) return []
  // A field other than scattering may be undefined here; its row is still listed, with an
  // undefined value.
  return Object.entries(fields).map(([key, field]) => row(label(key), stmData[field], 3, 'FTU'))
}
