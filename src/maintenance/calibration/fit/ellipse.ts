import { EigenvalueDecomposition, Matrix, pseudoInverse } from 'ml-matrix'
import type { PlanePoint } from './points'
import { scatterMatrix } from './scatter-matrix'

export interface Ellipse extends PlanePoint {
  /** The semi-axes; either may be the longer one. */
  a: number
  b: number
  /** From the x axis to `a`, in radians and CLOCKWISE. */
  theta: number
}

/** The direct least-squares fit of Halir and Flusser; undefined when the points give no ellipse. */
export function fitEllipse(points: readonly PlanePoint[]): Ellipse | undefined {
  const conic = fitConic(points)
  if (!conic) return undefined
  const [A, B, C, D, E, F] = conic
  const discriminant = B * B - 4 * A * C
  const x = (2 * C * D - B * E) / discriminant
  const y = (2 * A * E - B * D) / discriminant
  const numerator = (2 * (A * E * E + C * D * D - B * D * E + F * discriminant)) / discriminant
  const s = Math.hypot(A - C, B)
  const a = Math.sqrt(numerator / (s - (A + C)))
  const b = Math.sqrt(numerator / (-s - (A + C)))
  const slant = Math.abs(B) < Number.EPSILON ? 0 : Math.atan(B / (A - C)) / 2
  const theta = -(A < C ? slant : slant + Math.PI / 2)
  // A centre that is no number would make outliers of all later samples.
  return [x, y, a, b].every(Number.isFinite) ? { x, y, a, b, theta } : undefined
}

export function pointOnEllipse({ x, y, a, b, theta }: Ellipse, angle: number): PlanePoint {
  const [u, v] = [a * Math.cos(angle), b * Math.sin(angle)]
  return { x: x + Math.cos(theta) * u + Math.sin(theta) * v, y: y - Math.sin(theta) * u + Math.cos(theta) * v }
}

export function ellipsePolygon(x: number, y: number, a: number, b: number, theta: number): PlanePoint[] {
  return Array.from({ length: 100 }, (_, k) => pointOnEllipse({ x, y, a, b, theta }, (k * 2 * Math.PI) / 100))
}

const inverseConstraint = new Matrix([
  [0, 0, 0.5],
  [0, -1, 0],
  [0.5, 0, 0],
])

/** A to F of A·x² + B·x·y + C·y² + D·x + E·y + F = 0. */
function fitConic(points: readonly PlanePoint[]): number[] | undefined {
  const sums = scatterMatrix(points, 6, ({ x, y }) => [x * x, x * y, y * y, x, y, 1])
  if (!sums || points.length === 0) return undefined
  const [S1, S2, S3] = [sums.subMatrix(0, 2, 0, 2), sums.subMatrix(0, 2, 3, 5), sums.subMatrix(3, 5, 3, 5)]
  const toLinear = pseudoInverse(S3).mmul(S2.transpose()).neg()
  const { eigenvectorMatrix } = new EigenvalueDecomposition(inverseConstraint.mmul(S1.add(S2.mmul(toLinear))))
  // One eigenvector is an ellipse and two are hyperbolas, in no certain order.
  const [quadratic] = [0, 1, 2]
    .map(column => eigenvectorMatrix.getColumnVector(column))
    .map(vector => vector.div(vector.norm('frobenius')).getColumn(0))
    .sort((first, second) => roundness(second) - roundness(first))
  return [...quadratic, ...toLinear.mmul(Matrix.columnVector(quadratic)).getColumn(0)]
}

const roundness = ([A, B, C]: number[]) => 4 * A * C - B * B
