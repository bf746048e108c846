import { computed, shallowRef, watch, type Ref } from 'vue'
import type { AxisRange } from '../chart-types'
import { isSameRange, ordered } from '../plot/axis'

/** The editing rules of a colour bar's range. What the range holds now is what a reset returns to. */
export function useColorRange(range: Ref<AxisRange>) {
  const target = { ...range.value }
  const { start, end } = ordered(target)
  const margin = (end - start) / 2
  const bounds = shallowRef({ min: Math.floor(start - margin), max: Math.ceil(end + margin) })
  const step = computed(() => (bounds.value.max - bounds.value.min > 10 ? 1 : 0.1))
  // A range that was narrowed to -0.5 .. 0.2 must not read -1 .. 0.
  const decimals = computed(() => {
    const span = Math.abs(range.value.end - range.value.start)
    if (span < 1) return 2
    return span < 5 || step.value < 1 ? 1 : 0
  })

  watch([() => range.value.start, () => range.value.end], ends => {
    const finite = ends.filter(Number.isFinite)
    bounds.value = { min: Math.min(bounds.value.min, ...finite), max: Math.max(bounds.value.max, ...finite) }
  })

  return {
    bounds,
    step,
    isChanged: computed(() => !isSameRange(range.value, target)),
    format: (value: number) => value.toFixed(decimals.value),
    /** One end pushes the other before it. */
    setEdge(edge: keyof AxisRange, text: string | number | null) {
      const value = text === '' || text === null ? NaN : Number(text)
      if (!Number.isFinite(value)) return
      range.value =
        edge === 'start'
          ? { start: value, end: Math.max(value, range.value.end) }
          : { start: Math.min(range.value.start, value), end: value }
    },
    reset: () => (range.value = { ...target }),
  }
}
