import type { ChartTheme } from '@/charts/plot/theme'
import { numericTicks } from '@/charts/plot/ticks'
import type { Point } from '../fit/points'
import { strokeLine, type Projection } from './paint-field'

/** From where a cube is seen whose z points up, in radians. */
interface Viewpoint {
  /** At 0, x goes to the right and y away from the viewer. */
  azimuth: number
  /** Above the horizon. */
  elevation: number
}

/** The cube from −range to range, as it fills a canvas of this size. */
interface CubeView extends Viewpoint {
  range: number
  width: number
  height: number
}

const axes = ['x', 'y', 'z'] as const
/** Pixels around the cube, for its labels. */
const margin = { across: 64, upright: 32 }

/** Without perspective: a sphere stays a circle from every side. */
export function projectCube({ azimuth, elevation, range, width, height }: CubeView): Projection {
  const [sin, cos, rise, level] = [Math.sin(azimuth), Math.cos(azimuth), Math.sin(elevation), Math.cos(elevation)]
  const fitsAcross = (width / 2 - margin.across) / Math.SQRT2
  const fitsUpright = (height / 2 - margin.upright) / (level + Math.SQRT2 * Math.abs(rise))
  const scale = Math.min(fitsAcross, fitsUpright) / range
  return ({ x, y, z }) => ({
    x: width / 2 + scale * (x * cos - y * sin),
    y: height / 2 - scale * (z * level + (x * sin + y * cos) * rise),
  })
}

/** The three walls that lie behind the data, with their grid, ticks and titles. */
export function paintCube(
  context: CanvasRenderingContext2D,
  view: CubeView,
  theme: ChartTheme,
  titles: Record<keyof Point, string>,
): void {
  const { azimuth, elevation, range } = view
  const project = projectCube(view)
  const side = (direction: number) => (direction < 0 ? -range : range)
  const far: Point = { x: side(Math.sin(azimuth)), y: side(Math.cos(azimuth)), z: side(-elevation) }
  const ticks = numericTicks.list(-range, range, 140, true)

  for (const axis of axes) {
    const [first, second] = axes.filter(other => other !== axis)
    for (const value of [-range, range, ...ticks.map(tick => tick.value)]) {
      // Each line runs over two walls.
      const bend = { ...far, [axis]: value }
      const line = [{ ...bend, [first]: -far[first] }, bend, { ...bend, [second]: -far[second] }]
      strokeLine(context, line.map(project), theme.gridLines, 1)
    }
  }

  context.fillStyle = theme.text
  context.textAlign = 'center'
  context.textBaseline = 'middle'
  // z is marked on the leftmost upright edge, x and y on the floor's near edges.
  const outward = { x: 'y', y: 'x', z: far.x * far.y > 0 ? 'x' : 'y' } as const
  for (const axis of axes) {
    const edge = { ...far, [outward[axis]]: -far[outward[axis]] }
    const [inner, outer] = [far, edge].map(project)
    const direction = axis === 'z' ? Math.PI : Math.atan2(outer.y - inner.y, outer.x - inner.x)
    const write = (text: string, value: number, distance: number) => {
      const { x, y } = project({ ...edge, [axis]: value })
      context.fillText(text, x + distance * Math.cos(direction), y + distance * Math.sin(direction))
    }
    context.font = `${theme.fontSize}px ${theme.fontFamily}`
    // At the corners the labels of two axes would meet.
    for (const { value, label } of ticks) if (Math.abs(value) < 0.99 * range) write(label, value, 22)
    context.font = `600 ${theme.fontSize}px ${theme.fontFamily}`
    write(titles[axis], 0, 54)
  }
}
