import { watch, watchEffect, type Ref } from 'vue'
import type { Chart, PlotView } from '@/charts/plot/chart'
import { createChartXY } from '@/charts/plot/create-chart'
import type { Point } from '../fit/points'
import type { FieldScene } from './field-drawing'
import { paintField, strokeLine } from './paint-field'

export interface FieldChartOptions {
  scene: Readonly<Ref<FieldScene>>
  isDark: boolean
  axisTitles: Record<keyof Point, string>
}

const axisColor = 'rgb(224, 152, 0)'

/** Shows the horizontal field in the container for as long as the calling component lives. */
export function useFieldChart2D(container: Readonly<Ref<HTMLElement | null>>, options: FieldChartOptions): void {
  watch([container, () => options.isDark], ([element, isDark], _, onCleanup) => {
    if (!element) return
    const chart = createChartXY(element, isDark, { strategy: 'none' }, true)
    chart.addLayer({ draw })
    const stopFollowing = watchEffect(() => follow(chart))
    onCleanup(() => {
      stopFollowing()
      chart.dispose()
    })
  })

  function follow(chart: Chart) {
    const { range } = options.scene.value
    const { width, height } = chart.layout.value
    // One scale for both axes: a circle must look like one.
    const ends = { x: height > 0 ? (range * width) / height : range, y: range }
    for (const axis of ['x', 'y'] as const) {
      chart[axis].setInterval({ start: -ends[axis], end: ends[axis] })
      chart[axis].restyle({ title: options.axisTitles[axis] })
    }
    chart.invalidate()
  }

  function draw(context: CanvasRenderingContext2D, { box, pixelRatio }: PlotView) {
    const scene = options.scene.value
    const [width, height] = [box.width / pixelRatio, box.height / pixelRatio]
    context.translate(box.left + box.width / 2, box.top + box.height / 2)
    context.scale(pixelRatio, pixelRatio)
    const cross = [
      { x: width, y: 0 },
      { x: 0, y: height },
    ]
    for (const end of cross) strokeLine(context, [{ x: -end.x, y: -end.y }, end], axisColor, 1)
    const scale = height / (2 * scene.range)
    const project = ({ x, y }: Point) => ({ x: x * scale, y: -y * scale })
    const { isDark } = options
    paintField(context, scene, project, { isDark, opacity: isDark ? 0.8 : 0.5, outlineWidth: 5 })
  }
}
