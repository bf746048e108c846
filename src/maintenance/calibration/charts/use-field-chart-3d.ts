import { onScopeDispose, reactive, watch, type Ref } from 'vue'
import { cancelFrame, requestFrame } from '@/charts/plot/frame-loop'
import { chartThemeOf } from '@/charts/plot/theme'
import { paintCube, projectCube } from './paint-cube'
import { paintField } from './paint-field'
import type { FieldChartOptions } from './use-field-chart-2d'

const radiansPerPixel = 0.01
const highestElevation = 1.4

/** Shows the field in space on the canvas for as long as the calling component lives. */
export function useFieldChart3D(canvas: Readonly<Ref<HTMLCanvasElement | null>>, options: FieldChartOptions) {
  const view = reactive({ azimuth: 0.5, elevation: 0.35, width: 0, height: 0 })

  const resizing = new ResizeObserver(([{ contentRect }]) => {
    Object.assign(view, { width: contentRect.width, height: contentRect.height })
  })
  watch(canvas, element => element && resizing.observe(element))
  watch([options.scene, view, () => options.isDark, () => options.axisTitles], () => requestFrame(draw))
  onScopeDispose(() => {
    resizing.disconnect()
    cancelFrame(draw)
  })

  function draw() {
    const context = canvas.value?.getContext('2d')
    if (!context || view.width === 0) return
    const { isDark, axisTitles } = options
    const scene = options.scene.value
    const cube = { ...view, range: scene.range }
    // Giving it a size also empties it.
    context.canvas.width = Math.round(view.width * devicePixelRatio)
    context.canvas.height = Math.round(view.height * devicePixelRatio)
    context.scale(devicePixelRatio, devicePixelRatio)
    paintCube(context, cube, chartThemeOf(isDark), axisTitles)
    paintField(context, scene, projectCube(cube), { isDark, opacity: 0.7, outlineWidth: 1 })
  }

  /** Turns the cube as a hand would that drags it by so many pixels. */
  function turnBy(right: number, down: number): void {
    view.azimuth += right * radiansPerPixel
    view.elevation = Math.max(-highestElevation, Math.min(highestElevation, view.elevation + down * radiansPerPixel))
  }

  return { turnBy }
}
