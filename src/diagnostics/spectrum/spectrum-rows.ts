/*
 * Builds the rows that show spectrum values as text. One function gives a single row with an
 * amplitude per beam at the frequency cursor, the other a list of rows from the fields of one
 * record. Both translate their labels with `t` and leave the making of a row to `row`.
 */
import type { BeamReading } from '@/charts/dashboards/spectrum/spectrum-state'
import { chartSeriesColors } from '@/charts/plot/theme'
import type { Translate } from '@/i18n/messages'
import type { SpectrumRecord } from '@/live/records/records'
import { row, xyz, type ValueRow } from '@/live/tables/rows'

/** As they are, the colours of the lines are too pale for figures on a light card. */
const beamTextColors = chartSeriesColors.map(color => `color-mix(in srgb, ${color} 55%, var(--tv-text))`)

/** What the beams receive at the frequency cursor, in the colours of their lines. */
export function readCursorRow(kiloHertz: number, beams: BeamReading[], t: Translate): ValueRow {
  // Just the label is rounded: a cursor at 511.6 kHz reads 512.
  const label = t('Spectrum.SensorCard.amplitudeAtFrequency', { frequency: Math.round(kiloHertz) })
  // A beam without values gives undefined but keeps its place, so the others still match their
  // colours.
  const amplitudes = beams.map(({ values }) => values[0])
  return { ...row(label, amplitudes, 1, 'dB'), fixedWidth: '5ch', colors: beamTextColors }
}

/**
 * The rows appear in the order of this array. The transmitted energy is left out for 'ondrel2'
 * alone, so an undefined type gets it too. For the three angles one name serves as both the
 * label's key and the record's field.
 */
export function listSpectrumRows(record: SpectrumRecord, instrumentType: string | undefined, t: Translate): ValueRow[] {
  const label = (key: string) => t(`Spectrum.SensorCard.${key}`)
  return [
    row(label('cellSize'), record.cellSize, 2, 'm'),
    row(label('numberOfBeams'), record.beamsAndBins.numberOfBeams, 0),
    row(label('numberOfBins'), record.beamsAndBins.numberOfBins, 0),
    row(label('blankingDistance'), record.blanking, 2, 'm'),
    row(label('nominalCorrelation'), record.nominalCorrelation, 0, '%'),
    row(label('battery'), record.batteryVoltage, 2, 'V'),
    ...(instrumentType === 'ondrel2' ? [] : [row(label('transmittedEnergy'), record.transmittedEnergy, 0)]),
    row(label('powerLevel'), record.powerLevel, 0, 'dB'),
    row(label('physicalBeams'), record.dataSetDescription, 0),
    row(label('ensembleCount'), record.ensembleCounter, 0),
    row(label('speedOfSound'), record.speedOfSound, 2, 'm/s'),
    row(label('temperature'), record.temperature, 2, '°C'),
    row(label('pressure'), record.pressure, 2, 'dBar'),
    row(label('magnetometer'), xyz(record.magnetometer), 0, 'Gs'),
    row(label('accelerometer'), xyz(record.accelerometer), 3, 'g'),
    row(label('ambiguityVelocity'), record.ambiguityVelocity, 2, 'm/s'),
    ...(['heading', 'pitch', 'roll'] as const).map(angle => row(label(angle), record[angle], 2, '°')),
  ]
}
