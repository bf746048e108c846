/*
 * Keeps the selected part of the data in step with the check box, the band, the text fields and
 * the owner's `range`. Loading data finds the full range and a thinned copy for drawing, then
 * selects either the given range or one found from the values. Each change that is accepted ends
 * in `select`, which refreshes the texts and reports to the owner. The last report is remembered,
 * so that the owner can hand it back without starting another round.
 */
import { computed, reactive, ref, shallowRef, toRaw, watch } from 'vue'
import { downsampleEvenly, findRangeIndices } from '@/base/lists'
import type { AxisRange } from '../chart-types'
import { isSameRange } from '../plot/axis'
import {
  clampRangeInto,
  normalizeRangeSelectorSeries,
  parseRangeField,
  toRangeFieldText,
  type RangeSelectorData,
  type RangeSelectorSeries,
} from './range-selector-data'

/** Of the highest pressure: above it, the instrument was in the water. */
const autoRangeThreshold = 0.5
const mostShownPairs = 1000

type Edge = keyof AxisRange
/** Empty for all the data. */
export type ReportedRange = [] | [Date, Date]

/** The choice between all the data and a part of them, by check box, band, text or arrow. */
export function useRangeSelection(
  props: Readonly<{ data?: RangeSelectorData; range?: readonly Date[] | null }>,
  onChange: (range: ReportedRange) => void,
) {
  const fullRange = shallowRef(emptyRange())
  const selection = shallowRef(fullRange.value)
  const isRangeSelected = ref(false)
  // Empty while there is no valid time in the data; the box and the owner's range are ignored
  // then.
  const shownSeries = shallowRef<RangeSelectorSeries[]>([])
  const texts = reactive({ start: '', end: '' })
  const ratio = computed(() => {
    const [part, whole] = [selection.value, fullRange.value].map(({ start, end }) => end - start)
    return whole > 0 ? part / whole : 1
  })
  let firstSeries: RangeSelectorSeries | undefined
  let reported: ReportedRange | undefined

  // `isRangeSelected` must be set before the call, as it decides whether the dates or an empty
  // range are reported.
  function select(range: AxisRange) {
    selection.value = range
    showText('start')
    showText('end')
    reported = isRangeSelected.value ? [new Date(range.start), new Date(range.end)] : []
    onChange(reported)
  }

  function showText(edge: Edge) {
    texts[edge] = toRangeFieldText(new Date(selection.value[edge]))
  }

  function loadData() {
    const series = normalizeRangeSelectorSeries(toRaw(props.data))
    const found = findFullRange(series)
    firstSeries = series[0]
    fullRange.value = found ?? emptyRange()
    shownSeries.value = found ? series.map(s => ({ ...s, data: downsampleEvenly([...s.data], mostShownPairs) })) : []
    // An empty array counts as given too and stands for all the data; without a range, a ticked
    // box makes the search run again on the new data.
    if (found) return props.range ? selectGiven(props.range) : selectAutomatically()
    selection.value = fullRange.value
    isRangeSelected.value = false
    texts.start = texts.end = ''
  }

  function selectGiven(range: readonly Date[]) {
    const span =
      range.length === 2 ? clampRangeInto({ start: +range[0], end: +range[1] }, fullRange.value) : fullRange.value
    // A range that covers everything after clamping clears the box and is reported as empty.
    isRangeSelected.value = !isSameRange(span, fullRange.value)
    select(span)
  }

  function selectAutomatically() {
    const pairs = firstSeries?.data.map(([time, value]) => [+time, value] as const) ?? []
    // A NaN would make the highest value NaN as well, and no threshold could come from it.
    if (!isRangeSelected.value || pairs.length === 0 || pairs.some(([, value]) => Number.isNaN(value))) {
      return select(fullRange.value)
    }
    const highest = Math.max(...shownSeries.value[0].data.map(([, value]) => value))
    // The threshold comes from the thinned values, but the indices belong to the full series, so
    // the ends are times of real samples. With 1, 5, 5, 1 the threshold is 2.5 and the middle two
    // are kept.
    const [first, last] = findRangeIndices(pairs, autoRangeThreshold * highest)
    select({ start: pairs[first][0], end: pairs[last][0] })
  }

  function moveEdge(edge: Edge, time: number) {
    const moved = { ...selection.value, [edge]: time }
    // NaN fails this comparison as well, so an unreadable time is refused like a wrong order, and
    // the field gets its old text back.
    if (moved.start < moved.end) select(moved)
    else showText(edge)
  }

  // Runs at once, so `onChange` can be called before this function has returned; the state it uses
  // has to be declared above.
  watch(() => props.data, loadData, { immediate: true })
  watch(
    () => props.range,
    range => {
      // An owner that hands back what it was told must not start the round again, nor clear a box just ticked.
      const isEcho = range?.length === reported?.length && range?.every((end, i) => +end === Number(reported?.[i]))
      if (range && !isEcho && shownSeries.value.length > 0) selectGiven(range)
    },
  )

  return {
    fullRange,
    selection,
    isRangeSelected,
    shownSeries,
    texts,
    ratio,
    setRangeSelected(isSelected: boolean) {
      if (shownSeries.value.length === 0) return
      // Set first, because `selectAutomatically` reads it: with the box cleared it selects the
      // full range.
      isRangeSelected.value = isSelected
      selectAutomatically()
    },
    selectFromChart({ start, end }: { start: Date; end: Date }) {
      isRangeSelected.value = +end - +start < fullRange.value.end - fullRange.value.start
      select({ start: +start, end: +end })
    },
    commitText(edge: Edge) {
      // The text has no milliseconds: left as it was, it must not cut the last samples off.
      if (texts[edge] === toRangeFieldText(new Date(selection.value[edge]))) return
      // Text that is no time gives `undefined`, which becomes NaN here and is refused by
      // `moveEdge`.
      moveEdge(edge, Number(parseRangeField(texts[edge])))
    },
    step: (edge: Edge, seconds: number) => moveEdge(edge, selection.value[edge] + seconds * 1000),
  }
}

function emptyRange(): AxisRange {
  const now = Date.now()
  return { start: now, end: now }
}

function findFullRange(series: readonly RangeSelectorSeries[]): AxisRange | undefined {
  let start = Infinity
  let end = -Infinity
  for (const { data } of series) {
    for (const [time] of data) {
      if (+time < start) start = +time
      if (+time > end) end = +time
    }
  }
  // Invalid dates fail both comparisons and are skipped. Without a valid one `start` stays above
  // `end`; a single sample gives a range of length 0.
  return start <= end ? { start, end } : undefined
}
