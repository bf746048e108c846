/*
 * Draws the threshold box as a line layer in several charts and redraws it when its state, the
 * visible range or the set of existing charts changes. The shape is computed once as a polyline
 * and shared through one dataset, while each chart gets a line of its own. Those lines are kept so
 * that they can be disposed of before the next drawing and when the scope ends.
 */
import { computed, onScopeDispose, watch, type Ref } from 'vue'
import type { AxisRange } from '../../chart-types'
import { XYDataSet } from '../../data/xy-data-set'
import { addLine, type Line } from '../../line/line-layer'
import type { Chart } from '../../plot/chart'
import type { SpectrumDashboardState } from './spectrum-state'

type ThresholdState = Pick<
  SpectrumDashboardState,
  'showThresholdBox' | 'thresholdBoxFloor' | 'thresholdBoxRoof' | 'thresholdBoxRadius'
>

/** A base line across the visible range, with a box in its middle. */
export function thresholdPolyline(
  state: ThresholdState,
  { start, end }: AxisRange,
): { x: number[]; y: number[] } | undefined {
  // An infinite, empty or reversed range has no middle to put a box in, so nothing is drawn.
  if (!state.showThresholdBox || !Number.isFinite(end - start) || start >= end) return undefined
  const given = [state.thresholdBoxFloor, state.thresholdBoxRoof, state.thresholdBoxRadius]
  // One value that is not finite sets all three to 0, which leaves a flat line at 0.
  const [floor, roof, radius] = given.every(Number.isFinite) ? given : [0, 0, 0]
  const centre = start + (end - start) / 2
  // Clamped to the range, so that x never runs backwards: radius 80 over 0 to 100 gives 0 and 100,
  // not -30 and 130.
  const left = Math.max(start, centre - Math.max(0, radius))
  const right = Math.min(end, centre + Math.max(0, radius))
  return { x: [start, left, left, right, right, end], y: [floor, floor, roof, roof, floor, floor] }
}

/** Keeps the box drawn over whichever of the charts exist. */
export function useThresholdBoxes(
  lineCharts: Readonly<Ref<{ chart?: Chart } | null | undefined>>[],
  range: Readonly<Ref<AxisRange>>,
  state: Readonly<Ref<ThresholdState>>,
): { refreshThresholdBoxes(): void } {
  const polyline = computed(() => thresholdPolyline(state.value, range.value))
  const charts = lineCharts.map(component => () => component.value?.chart)
  let boxes: Line[] = []

  function removeBoxes() {
    // splice empties the list as it hands the lines over, so none is disposed of twice.
    for (const box of boxes.splice(0)) box.dispose()
  }

  function refreshThresholdBoxes() {
    removeBoxes()
    if (!polyline.value) return
    const dataset = new XYDataSet({ schema: { x: { pattern: 'progressive' }, y: {} } })
    dataset.setSamples(polyline.value)
    const box = { dataset, mapping: { x: 'x', y: 'y' }, label: 'Threshold box', color: '#696969', lineWidth: 2 }
    boxes = charts.flatMap(getChart => getChart() ?? []).map(chart => addLine(chart, { ...box, isFitted: false }))
  }

  // After rendering, when the component refs are filled in. The getters are watched too, so a
  // chart that appears later gets its box.
  watch([polyline, ...charts], refreshThresholdBoxes, { flush: 'post' })
  onScopeDispose(removeBoxes)
  return { refreshThresholdBoxes }
}
