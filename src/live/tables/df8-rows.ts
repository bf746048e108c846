/*
 * Turns one decoded df8 record into the rows of its table, as labels with raw values, digits and
 * units. The sections are built by separate functions and spread into one flat list, so their
 * order here is the order of the rows. The sensor rows stay even when a sensor is absent and then
 * carry a placeholder or undefined, while the probe check and the external sensors return an empty
 * list and vanish. Nothing is kept between calls.
 */
import type { Translate } from '@/i18n/messages'
import { externalMeasurementLabels, readExternalValue } from '../records/external-sensors'
import type { BeamRows, Df8Record } from '../records/records'
import { inColumns, row, xyz, type TableRow } from './rows'

/**
 * The labels of the first section come from the field names themselves: probeCheckIncluded becomes
 * "ProbeCheck", with the flag as its value. A new flag in the record thus gets its row without a
 * change here.
 */
export function listDf8Rows(record: Df8Record, t: Translate): TableRow[] {
  return [
    { heading: t('Df8.SensorCard.includedData') },
    ...Object.entries(record.includedData).map(([name, isIncluded]) =>
      row(name[0].toUpperCase() + name.slice(1).replace('Included', ''), isIncluded),
    ),
    ...listMetaRows(record, t),
    ...listSensorRows(record, t),
    ...listProbeCheckRows(record),
    ...listExternalRows(record),
  ]
}

function listMetaRows({ status, ensembleCounter, velocityData }: Df8Record, t: Translate): TableRow[] {
  // Takes the first cell of each beam, so beams of [[0.1], [0.2], [0.3]] give the values 0.1, 0.2
  // and 0.3 in one row. If the block is missing, three undefined values keep the row at three
  // columns.
  const beamRow = (key: string, beams: BeamRows | undefined, unit: string) =>
    inColumns(row(t(`DfCommon.Velocity.${key}`), beams?.map(beam => beam[0]) ?? xyz(undefined), 2, unit))
  // The active configuration counts as true unless it is exactly false, so a missing value shows
  // as true too.
  return [
    { heading: t('Df8.SensorCard.metaData') },
    row(t('Df7.SensorCard.coordinateSystem'), status.coordinateSystem),
    row(t('Df8.SensorCard.numberOfBeams'), status.numberOfBeams),
    row(t('Df8.SensorCard.activeConfiguration'), status.activeConfiguration !== false),
    row(t('Df7.SensorCard.ensembleCount'), ensembleCounter, 0),
    beamRow('velocity', velocityData.velocity, 'm/s'),
    beamRow('amplitude', velocityData.amplitude, 'dB'),
    beamRow('correlation', velocityData.correlation, '%'),
  ]
}

function listSensorRows(record: Df8Record, t: Translate): TableRow[] {
  const { pressureData, eulerAnglesData, rawCompassData, rawAHRSData } = record
  // The quaternions object itself must exist, or this line throws. Its four fields may be
  // undefined, and the row then still has four values.
  const { w, x, y, z } = record.quaternionsData
  const label = (key: string) => t(`Df8.SensorCard.${key}`)
  // Missing compass axes show as "----", given here as text, whereas a missing gyro leaves
  // undefined for the table to present.
  return [
    { heading: label('sensorData') },
    row(t('Df7.SensorCard.speedOfSound'), record.soundSpeed, 2, 'm/s'),
    row(t('Df7.SensorCard.battery'), record.batteryVoltage, 2, 'V'),
    row(label('waterTemperature'), record.waterTemperature, 2, '°C'),
    row(t('Df7.SensorCard.pressure'), pressureData.pressure, 2, 'dBar'),
    row(t('Df7.SensorCard.temperature'), pressureData.pressureSensorTemperature, 2, '°C'),
    row(label('staticHeading'), eulerAnglesData.heading, 2, '°'),
    inColumns(row(label('rawAccelerometer'), xyz(rawCompassData.accelerometer, '----'), 2, 'm/s²')),
    inColumns(row(label('rawMagnetometer'), xyz(rawCompassData.magnetometer, '----'), 2, 'Gs')),
    row(label('fom'), rawAHRSData.figureOfMerit, 3),
    row(t('DfCommon.Sensor.pitch'), eulerAnglesData.pitch, 2, '°'),
    row(t('DfCommon.Sensor.roll'), eulerAnglesData.roll, 2, '°'),
    inColumns(row(label('quaternions'), [w, x, y, z], 2)),
    inColumns(row(label('gyro'), xyz(rawAHRSData.gyro), 2, '°/s')),
    row(label('imuTemperature'), rawAHRSData.imuTemperature, 2, '°C'),
    row(label('dewPointTemperature'), record.dewPointTemperature, 2, '°C'),
  ]
}

/**
 * Goes by the record's flag, not by the values. The rows bring no heading, so they stand under the
 * sensor data listed just before them.
 */
function listProbeCheckRows({ includedData, probeCheckData }: Df8Record): TableRow[] {
  if (!includedData.probeCheckIncluded) return []
  return [
    row('Blanking', probeCheckData.blanking, 3, 'm'),
    row('Samples pr beam', probeCheckData.nSamplesPerBeam, 0, '#'),
    row('Sample distance', probeCheckData.sampleDistance, 5, 'm'),
  ]
}

function listExternalRows(record: Df8Record): TableRow[] {
  // The flags in includedData decide which measurements are listed; each one names the block of
  // the record and the field in it that holds its value.
  const rows = externalMeasurementLabels(record.includedData).map(({ label, unit, block, field }) =>
    row(label, readExternalValue(record[block], field), 2, unit),
  )
  // The heading appears only together with at least one row.
  return rows.length > 0 ? [{ heading: 'External sensor' }, ...rows] : []
}
