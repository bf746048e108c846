/*
 * Checks the legend's functions on plain series objects, without a component or a data set.
 */
import { expect, test } from 'vitest'
import { createSeriesKeys } from '../data/series'
import { chartSeriesColors } from '../plot/theme'
import { initialVisibleState, listLegendEntries, toggled } from './legend'

const entry = (key: string, isTab: boolean, color?: string) => ({ key, label: key, isTab, color, mapping: { x: 'x' } })

test('colours go by position, and a lone tab is left out', () => {
  const entries = listLegendEntries(
    [entry('own', false, 'red'), entry('second', false), entry('tab', true)],
    undefined,
    false,
  )
  // The palette goes by position: the second series gets its second colour, although the first one
  // has a colour of its own.
  expect(entries.map(({ color }) => color)).toEqual(['red', chartSeriesColors[1]])
})

test('a tab becomes the only one shown, while lines flip', () => {
  const series = [entry('line', false), entry('a', true), entry('b', true)]
  // The index counts tabs only, so 1 means `b`, the third series.
  let state = initialVisibleState(series, 1)
  expect(state).toEqual({ line: true, a: false, b: true })
  // The last step picks a tab that is shown already, which must leave it shown.
  for (const target of [0, 1, 1]) state = toggled(state, series, series[target])
  expect(state).toEqual({ line: false, a: true, b: false })
})

test('a label keeps its key, and equal labels have one each', () => {
  const withKeys = createSeriesKeys()
  const keysOf = (...labels: string[]) => withKeys(labels.map(label => ({ label, mapping: {} }))).map(({ key }) => key)
  const keys = keysOf('-', '-', 'Up')
  expect(new Set(keys).size).toBe(3)
  // `Up` has moved from third place to first, but no equal label comes before it in either list.
  expect(keysOf('Up')).toEqual([keys[2]])
})
