import { Matrix } from 'ml-matrix'

/**
 * Dᵀ·D of the matrix D that has one row of `size` terms per point, without building D. Undefined when a sum is not
 * finite: a decomposition of such a matrix need not end.
 */
export function scatterMatrix<P>(
  points: readonly P[],
  size: number,
  toRow: (point: P) => number[],
): Matrix | undefined {
  const sums = new Float64Array(size * size)
  for (const point of points) {
    const row = toRow(point)
    for (let i = 0; i < size; i++) for (let j = 0; j < size; j++) sums[i * size + j] += row[i] * row[j]
  }
  return sums.every(Number.isFinite) ? Matrix.from1DArray(size, size, sums) : undefined
}
