import {
  interpolateCividis,
  interpolateGreys,
  interpolateInferno,
  interpolateMagma,
  interpolatePlasma,
  interpolateRdBu,
  interpolateSinebow,
  interpolateTurbo,
  interpolateViridis,
} from 'd3-scale-chromatic'
import type { AxisRange } from '../chart-types'
import { packColor, unpackColor } from '../plot/theme'

const interpolators: Record<string, (position: number) => string> = {
  viridis: interpolateViridis,
  cividis: interpolateCividis,
  plasma: interpolatePlasma,
  inferno: interpolateInferno,
  magma: interpolateMagma,
  turbo: interpolateTurbo,
  // For velocities, which have a sign, and for directions, which end where they begin.
  'blue-red': position => interpolateRdBu(1 - position),
  cyclic: interpolateSinebow,
  greys: position => interpolateGreys(1 - position),
}

export const chartColormaps = Object.keys(interpolators)

export interface HeatmapFill {
  /** 256 packed colours, from the start of the range to its end. */
  colors: Uint32Array
  range: AxisRange
  unit: string
}

export function heatmapFillStyle(colormap: string, { start, end }: AxisRange, unit: string): HeatmapFill {
  return { colors: colorTableOf(colormap), range: { start, end }, unit }
}

/** Values beyond the range take its end colours; a cell without a value is clear. */
export function colorOfCell({ colors, range }: HeatmapFill, value: number): number {
  if (!(value > -Infinity)) return 0
  const index = ((value - range.start) / (range.end - range.start)) * 256
  return colors[index >= 255 ? 255 : index > 0 ? Math.floor(index) : 0]
}

/** Evenly spaced CSS colours of the scale, the lowest value's first. */
export function listShades(colormap: string, count: number): string[] {
  const colors = colorTableOf(colormap)
  return Array.from({ length: count }, (_, i) => unpackColor(colors[Math.round((i / (count - 1)) * 255)]))
}

const tables = new Map<string, Uint32Array>()

function colorTableOf(colormap: string) {
  const name = chartColormaps.includes(colormap) ? colormap : 'viridis'
  const table = tables.get(name) ?? Uint32Array.from({ length: 256 }, (_, i) => parse(interpolators[name](i / 255)))
  tables.set(name, table)
  return table
}

/** The scales answer with "#rrggbb" or with "rgb(r, g, b)". */
function parse(color: string) {
  const [red, green, blue] = color.startsWith('#')
    ? [1, 3, 5].map(at => parseInt(color.slice(at, at + 2), 16))
    : color.slice(4, -1).split(',').map(Number)
  return packColor(red, green, blue)
}
