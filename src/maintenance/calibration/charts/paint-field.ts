import type { PlanePoint, Point } from '../fit/points'
import type { FieldScene } from './field-drawing'

/** From the field's units to the canvas, in CSS pixels. */
export type Projection = (point: Point) => PlanePoint

interface FieldLook {
  isDark: boolean
  /** Of the points and the fitted lines. */
  opacity: number
  outlineWidth: number
}

const colors = {
  measured: '#6495ed',
  fit: '#32cd32',
  corrected: '#1976d2',
  covered: 'rgb(76, 175, 80)',
  uncovered: 'rgb(244, 67, 54)',
  latestOnDark: 'rgb(255, 235, 59)',
  latestOnLight: 'rgb(196, 160, 0)',
}
const origin: Point = { x: 0, y: 0, z: 0 }
const pointSize = 3

export function paintField(context: CanvasRenderingContext2D, scene: FieldScene, project: Projection, look: FieldLook) {
  function paintPoints(points: Point[], color: string) {
    context.fillStyle = color
    for (const point of points) {
      const { x, y } = project(point)
      context.fillRect(Math.round(x - pointSize / 2), Math.round(y - pointSize / 2), pointSize, pointSize)
    }
  }

  context.globalAlpha = look.opacity
  paintPoints(scene.measured, colors.measured)
  for (const outline of scene.outlines) {
    strokeLine(context, [...outline, outline[0]].map(project), colors.fit, look.outlineWidth)
  }
  paintPoints(scene.corrected, colors.corrected)
  context.globalAlpha = 1

  for (const { end, isCovered } of scene.markers) {
    // Not everybody can tell red from green.
    context.setLineDash(isCovered ? [] : [6, 4])
    strokeLine(context, [origin, end].map(project), isCovered ? colors.covered : colors.uncovered, 2)
  }
  context.setLineDash([])
  if (!scene.latest) return
  strokeLine(context, [origin, scene.latest].map(project), look.isDark ? colors.latestOnDark : colors.latestOnLight, 2)
}

export function strokeLine(context: CanvasRenderingContext2D, points: PlanePoint[], color: string, width: number) {
  context.strokeStyle = color
  context.lineWidth = width
  context.beginPath()
  for (const { x, y } of points) context.lineTo(x, y)
  context.stroke()
}
