import { degToRad } from '@/base/angles'

/** A magnetic field in the magnetometer's own units. */
export interface Point {
  x: number
  y: number
  z: number
}

export type PlanePoint = Pick<Point, 'x' | 'y'>

/** As the instrument stores it: corrected point = raw point + offset. */
export type Offset = readonly [x: number, y: number, z: number]

export const noOffset: Offset = [0, 0, 0]

export function magnitude({ x, y, z }: Point, [ox, oy, oz] = noOffset): number {
  return Math.sqrt((x + ox) ** 2 + (y + oy) ** 2 + (z + oz) ** 2)
}

export const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length

/** Root of the mean square distance from `middle`. */
export function spread(values: readonly number[], middle = mean(values)): number {
  return Math.sqrt(mean(values.map(value => (value - middle) ** 2)))
}

export function extent(values: readonly number[]): { min: number; max: number } {
  return {
    min: values.reduce((a, b) => Math.min(a, b), Infinity),
    max: values.reduce((a, b) => Math.max(a, b), -Infinity),
  }
}

/** Keeps the points whose distance from the centre is less than `k` deviations off the mean: none, if all are equal. */
export function filterOutliers<P extends Point>(points: readonly P[], offset: Offset, k = 2.5): P[] {
  const distances = points.map(point => magnitude(point, offset))
  const middle = mean(distances)
  const limit = k * spread(distances, middle)
  return points.filter((_, index) => Math.abs(distances[index] - middle) < limit)
}

/** The field as a level instrument that looks up would measure it. Angles in degrees. */
export function tiltCompensate(hx: number, hy: number, hz: number, pitch: number, roll: number, down: boolean): Point {
  const [p, r] = [degToRad(pitch), degToRad(roll)]
  const [y, z] = down ? [-hy, -hz] : [hy, hz]
  const upright = Math.sin(r) * y + Math.cos(r) * z
  return {
    x: Math.cos(p) * hx - Math.sin(p) * upright,
    y: Math.cos(r) * y - Math.sin(r) * z,
    z: Math.sin(p) * hx + Math.cos(p) * upright,
  }
}
