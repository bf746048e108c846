import type { ChartSeries, KeyedSeries } from '../chart-types'
import { chartSeriesColors, unpackColor, visibleOn } from '../plot/theme'
import type { XYDataSet } from './xy-data-set'

/** The one rule by which line, legend and statistics colour a series. */
export function seriesColor(
  { mapping, color }: ChartSeries<{ x: string; color?: string }>,
  position: number,
  dataset: XYDataSet | undefined,
  isDark: boolean,
): string {
  const packed = mapping.color === undefined ? undefined : dataset?.getColumn(mapping.color)?.[0]
  if (packed !== undefined) return unpackColor(packed)
  return visibleOn(isDark, color ?? chartSeriesColors[position % chartSeriesColors.length])
}

/** Gives each label a key that it keeps for as long as the returned function lives. */
export function createSeriesKeys(): <Mapping>(series: readonly ChartSeries<Mapping>[]) => KeyedSeries<Mapping>[] {
  const keys = new Map<string, string>()
  return series =>
    series.map((entry, position) => {
      // The components of an unknown coordinate system are all called "-".
      const name = `${series.slice(0, position).filter(other => other.label === entry.label).length} ${entry.label}`
      const key = keys.get(name) ?? crypto.randomUUID()
      keys.set(name, key)
      return { ...entry, mapping: { ...entry.mapping }, key }
    })
}
