import { EigenvalueDecomposition, Matrix, pseudoInverse } from 'ml-matrix'
import type { Point } from './points'
import { scatterMatrix } from './scatter-matrix'

export interface Ellipsoid {
  center: Point
  /** The principal semi-axes, longest first; not lengths along x, y and z. */
  radii: Point
}

const termsOf = ({ x, y, z }: Point) => [x * x, y * y, z * z, 2 * x * y, 2 * x * z, 2 * y * z, 2 * x, 2 * y, 2 * z, 1]

/** The quadric whose nine terms add up to 1 in the sense of least squares; undefined when that is no ellipsoid. */
export function fitEllipsoid(points: readonly Point[]): Ellipsoid | undefined {
  const sums = points.length < 9 ? undefined : scatterMatrix(points, 10, termsOf)
  if (!sums) return undefined
  const solution = pseudoInverse(sums.subMatrix(0, 8, 0, 8)).mmul(sums.subMatrix(0, 8, 9, 9))
  const [A, B, C, D, E, F, G, H, I] = solution.getColumn(0)
  const form = new Matrix([
    [A, D, E],
    [D, B, F],
    [E, F, C],
  ])
  const linear = Matrix.columnVector([G, H, I])
  const center = pseudoInverse(form.clone().neg()).mmul(linear)

  // Moved to its centre, the quadric is pᵀ·form·p = scale.
  const scale = 1 - center.dot(form.mmul(center)) - 2 * center.dot(linear)
  if (!(Math.abs(scale) >= 1e-12 * Math.max(Math.abs(A), Math.abs(B), Math.abs(C)))) return undefined
  const { realEigenvalues } = new EigenvalueDecomposition(Matrix.div(form, scale), { assumeSymmetric: true })
  const radii = realEigenvalues.map(value => Math.sqrt(1 / value))
  return radii.every(Number.isFinite) ? { center: toPoint(center.getColumn(0)), radii: toPoint(radii) } : undefined
}

const toPoint = ([x, y, z]: number[]): Point => ({ x, y, z })
