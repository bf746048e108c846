import type { PressurePoint } from '@/data/conversion/controller/dataset-inventory'
import { outputKindOf } from '@/data/conversion/controller/file-converter'
import type { ConversionConfig } from '@/data/workers/conversion-config'

/** For MAT, which is put together in memory, and for zip; a single CSV file has no limit. */
const mostInputMB = 350

type SizedConfig = Pick<ConversionConfig, 'outputFormat' | 'validDatasetIds' | 'includeUnitsFile' | 'dateRange'>

/** The share of a chosen range is measured against the pressure series; without one the whole input counts. */
export function exceedsSizeLimit(cfg: SizedConfig, inputSizeMB: number, pressureSeries: PressurePoint[]): boolean {
  const fullMs = spanMs(pressureSeries[0]?.[0], pressureSeries.at(-1)?.[0])
  const selectedFraction =
    cfg.dateRange.length === 2 && fullMs > 0 ? spanMs(cfg.dateRange[0], cfg.dateRange[1]) / fullMs : 1
  return outputKindOf(cfg) !== 'CSV' && selectedFraction * inputSizeMB > mostInputMB
}

const spanMs = (start?: Date, end?: Date) => (start && end ? end.getTime() - start.getTime() : 0)

/** With a point without a value at each end that it lacks, so that the range picker reaches all records. */
export function padPressureSeries(series: PressurePoint[], [start, end]: Date[]): PressurePoint[] {
  if (!start || !end) return series
  if (series.length === 0) return [start, end].map(time => [time, NaN])
  const padFor = (time: Date, [nearest]: PressurePoint): PressurePoint[] =>
    nearest.getTime() === time.getTime() ? [] : [[time, NaN]]
  return [...padFor(start, series[0]), ...series, ...padFor(end, series[series.length - 1])]
}

const statusWords = ['loading', 'canceled', 'converting', 'done', 'saving', 'failed'] as const

/** Which of the panel's messages stands for a status text of the controller. */
export const statusWordOf = (text: string) => statusWords.find(word => text.toLowerCase().includes(word))

interface ConfigurationNode {
  key: string
  label: string
  children?: ConfigurationNode[]
}

/** A node for each line, with the line's fields below it. Keys are places: commands and fields repeat. */
export function configurationTree(text: string): ConfigurationNode[] {
  const lines = text.split('\r\n').filter(line => line !== '')
  return lines.map((line, i) => {
    const [label, ...fields] = line.split(',')
    return { key: `${i}`, label, children: fields.map((field, j) => ({ key: `${i}.${j}`, label: field })) }
  })
}
