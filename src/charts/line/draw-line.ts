/*
 * Draws a series on a canvas as a filled area, a line and square markers, in that order, so that
 * the later ones lie on top. traceLine turns the samples into pixels and drives a pen through
 * start, lineTo and end for the unbroken pieces; the pens here make canvas paths or marks of those
 * calls. Two wrappers change what a pen receives: stepped adds corners, and turn swaps the
 * coordinates back for a series that is traced along y.
 */
import { degToRad } from '@/base/angles'
import type { PlotView } from '../plot/chart'
import { unpackColor } from '../plot/theme'
import { findVisibleSamples, traceLine, type Dimension, type Pen } from './trace-line'

export interface LineColumns {
  x: ArrayLike<number>
  y: ArrayLike<number>
  /** The column that can be bisected, if there is one: y in a profile. */
  ascending?: 'x' | 'y'
  colors?: ArrayLike<number>
  /**
   * CSS pixels; a value here takes the place of pointSize for its sample.
   */
  sizes?: ArrayLike<number>
  /**
   * Degrees, about the middle of the marker.
   */
  rotations?: ArrayLike<number>
}

export interface LineStyle {
  color: string
  /** CSS pixels; 0 draws only the points. */
  lineWidth: number
  /** CSS pixels; 0 draws only the line. */
  pointSize: number
  isStepped?: boolean
  isFilled?: boolean
}

export function drawLine(context: CanvasRenderingContext2D, view: PlotView, columns: LineColumns, style: LineStyle) {
  const { box, pixelRatio } = view
  const x = dimensionOf(columns.x, view.x, box.left, box.width)
  // Canvas y grows downwards, so the axis starts at the bottom edge with a negative factor. For a
  // view of 0 to 10 in a box 200 high with its top at 0, the factor is -20 and a value of 5 lands
  // at 200 - 100 = 100.
  const y = dimensionOf(columns.y, view.y, box.top + box.height, -box.height)
  const isUpright = columns.ascending === 'y'
  const [along, across] = isUpright ? [y, x] : [x, y]
  // Without an ascending column there is nothing to bisect, so the whole series is traced, and
  // without thinning.
  const samples: [number, number] = columns.ascending ? findVisibleSamples(along) : [0, columns.x.length]
  const samplesPerPixel = (samples[1] - samples[0]) / (isUpright ? box.height : box.width)
  const trace = (isThinned: boolean, pen: Pen) =>
    traceLine(along, across, samples, isThinned, isUpright ? turn(pen) : pen)
  const isThinned = !!columns.ascending && samplesPerPixel > 1

  context.strokeStyle = context.fillStyle = style.color
  context.lineJoin = 'bevel'
  if (style.isFilled) {
    // Where the value 0 lies, kept inside the box. For a view of 5 to 15 in a box 200 high with
    // its top at 0 it would be at 200 + 5 * 20 = 300, so the area ends at the bottom edge, 200.
    const zero = Math.max(box.top, Math.min(box.top + box.height, y.offset - view.y.start * y.factor))
    context.globalAlpha = 0.25
    trace(isThinned, stepped(areaPen(context, zero), style.isStepped))
    context.globalAlpha = 1
  }
  if (style.lineWidth > 0) {
    const width = style.lineWidth * pixelRatio
    const stroke = () => {
      const pen = linePen(context, pixelRatio, columns.colors)
      context.beginPath()
      trace(isThinned, stepped(pen, style.isStepped))
      context.stroke()
      return pen.getLength()
    }
    // Without a graphics card, a line of one device pixel is many times cheaper than any wider one. So a line of
    // many points is drawn like that, and once more beside itself unless it is noise, which is strong enough.
    const isDense = samplesPerPixel > 0.25
    context.lineWidth = isDense ? 1 : width
    // The call on the left draws the first pass in any case, and its length decides about the
    // second. In a box of 800 by 400 the limit is 3600 pixels. A width of 1.25 shifts the second
    // pass by 0.5.
    if (stroke() < 3 * (box.width + box.height) && isDense) {
      const shift = Math.min(1, width - 0.75)
      context.save()
      context.translate(isUpright ? shift : 0, isUpright ? 0 : shift)
      stroke()
      context.restore()
    }
  }
  // Markers that overlap many times only blot their line out.
  if (style.pointSize > 0 && (style.lineWidth === 0 || samplesPerPixel * pixelRatio < 0.5)) {
    // Not thinned, so that the samples in range keep their own colour, size and rotation.
    trace(false, markerPen(context, columns, style.pointSize, pixelRatio))
  }
}

function dimensionOf(values: ArrayLike<number>, interval: PlotView['x'], offset: number, length: number): Dimension {
  return { values, interval, offset, factor: length / (interval.end - interval.start) }
}

function turn(pen: Pen): Pen {
  return { start: (a, b, i) => pen.start(b, a, i), lineTo: (a, b, i) => pen.lineTo(b, a, i), end: pen.end }
}

/**
 * Holds the previous y up to the new x and then jumps: from (0, 1) to (1, 3) the line passes
 * through (1, 1).
 */
function stepped(pen: Pen, isStepped = false): Pen {
  if (!isStepped) return pen
  let held = 0
  return {
    start: (x, y, index) => pen.start(x, (held = y), index),
    lineTo(x, y, index) {
      pen.lineTo(x, held, index)
      pen.lineTo(x, (held = y), index)
    },
    end: pen.end,
  }
}

function linePen(
  context: CanvasRenderingContext2D,
  pixelRatio: number,
  colors?: ArrayLike<number>,
): Pen & { getLength(): number } {
  let color: number | undefined
  let isAlone = false
  let lastX = 0
  let lastY = 0
  let length = 0

  // A path has one colour when it is stroked, so what was gathered is stroked first, and a new
  // path starts at the same point. The stretch that leads to a sample thus keeps the colour of the
  // one before. Without beginPath the old stretches would be painted over in the new colour.
  function changeColor(x: number, y: number, packed: number) {
    context.stroke()
    context.beginPath()
    context.moveTo(x, y)
    context.strokeStyle = context.fillStyle = unpackColor((color = packed))
  }

  return {
    start(x, y, index) {
      context.moveTo((lastX = x), (lastY = y))
      if (colors && colors[index] !== color) changeColor(x, y, colors[index])
      isAlone = true
    },
    lineTo(x, y, index) {
      // Horizontal plus vertical distance, which is cheap and enough to tell noise from a calm
      // line. Jumps over gaps are not counted, because start moves the last point.
      length += Math.abs(x - lastX) + Math.abs(y - lastY)
      context.lineTo((lastX = x), (lastY = y))
      if (colors && colors[index] !== color) changeColor(x, y, colors[index])
      isAlone = false
    },
    getLength: () => length,
    end() {
      // A sample between two gaps makes no line, but it was measured.
      if (isAlone) context.fillRect(lastX - 1.5 * pixelRatio, lastY - 1.5 * pixelRatio, 3 * pixelRatio, 3 * pixelRatio)
    },
  }
}

/**
 * Gives each piece a path of its own, from the zero line up, along the samples and back down, so
 * that a gap stays unfilled.
 */
function areaPen(context: CanvasRenderingContext2D, zero: number): Pen {
  let lastX = 0
  return {
    start(x, y) {
      context.beginPath()
      context.moveTo(x, zero)
      context.lineTo((lastX = x), y)
    },
    lineTo: (x, y) => context.lineTo((lastX = x), y),
    end() {
      context.lineTo(lastX, zero)
      context.fill()
    },
  }
}

function markerPen(context: CanvasRenderingContext2D, columns: LineColumns, size: number, pixelRatio: number): Pen {
  const { colors, sizes, rotations } = columns
  function mark(x: number, y: number, index: number) {
    const side = (sizes?.[index] ?? size) * pixelRatio
    if (colors) context.fillStyle = unpackColor(colors[index])
    // Unturned squares start on whole device pixels, which avoids blurred left and top edges.
    if (!rotations) return context.fillRect(Math.round(x - side / 2), Math.round(y - side / 2), side, side)
    context.save()
    context.translate(x, y)
    context.rotate(degToRad(rotations[index]))
    context.fillRect(-side / 2, -side / 2, side, side)
    context.restore()
  }
  return { start: mark, lineTo: mark, end() {} }
}
