/*
 * Works out the legend's entries and which series are visible. The visible state is a plain record
 * by series key: `initialVisibleState` makes the first one, and `toggled` answers each choice with
 * a new record, leaving the old one as it was.
 */
import type { KeyedSeries } from '../chart-types'
import { seriesColor } from '../data/series'
import type { XYDataSet } from '../data/xy-data-set'

/** Of the tabs, which are the series of a heatmap, one is shown at a time. */
export type HeaderSeries = KeyedSeries<{ x: string; color?: string }> & { isTab: boolean }

export interface ChartLegendEntry {
  label: string
  color: string
  isTab: boolean
  key: string
}

export type VisibleState = Record<string, boolean>

/** Where there is nothing to choose between, there is no entry. */
export function listLegendEntries(
  series: readonly HeaderSeries[],
  dataset: XYDataSet | undefined,
  isDark: boolean,
): ChartLegendEntry[] {
  if (series.length <= 1) return []
  const hasTabs = series.filter(entry => entry.isTab).length > 1
  return series
    .map((entry, position) => {
      // The position is that among all series, so tabs may be filtered out only afterwards, or the
      // colours would shift.
      const { label, isTab, key } = entry
      return { label, isTab, key, color: seriesColor(entry, position, dataset, isDark) }
    })
    .filter(entry => hasTabs || !entry.isTab)
}

export function initialVisibleState(series: readonly HeaderSeries[], tabIndex = 0): VisibleState {
  // With an index beyond the tabs, no tab is shown.
  const chosen = series.filter(entry => entry.isTab)[tabIndex]
  return Object.fromEntries(series.map(entry => [entry.key, !entry.isTab || entry === chosen]))
}

export function toggled(state: VisibleState, series: readonly HeaderSeries[], target: HeaderSeries): VisibleState {
  if (!target.isTab) return { ...state, [target.key]: !state[target.key] }
  // Compares objects, not keys: `target` must come from `series`, since a copy of it would hide
  // every tab.
  const tabs = series.filter(entry => entry.isTab).map(entry => [entry.key, entry === target])
  return { ...state, ...Object.fromEntries(tabs) }
}
