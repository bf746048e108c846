import { spread, type Offset, type Point } from './points'

/** Counts in the order (−, −), (+, −), (−, +), (+, +). */
export function quadrantCoverage(points: readonly Point[], offset: Offset, minCount = 20) {
  const { counts, ...coverage } = countSectors(4, points, offset, minCount)
  const varianceX = spread(points.map(({ x }) => x)) ** 2
  const varianceY = spread(points.map(({ y }) => y)) ** 2
  const isValid = coverage.hasUniformCoverage && varianceX > 10 && varianceY > 10
  return { quadrants: counts, ...coverage, varianceX, varianceY, isValid }
}

/** The four quadrants below the centre, then those above. */
export function octantCoverage(points: readonly Point[], offset: Offset, minCount = 40) {
  const { counts, ...coverage } = countSectors(8, points, offset, minCount)
  const hasBalancedCoverage = coverage.hasUniformCoverage && Math.max(...counts) <= 20 * Math.min(...counts)
  return { octants: counts, ...coverage, hasBalancedCoverage }
}

/** Bits 0, 1 and 2 of a sector's index say on which side of x, y and z it lies. Zero is on the negative side. */
function countSectors(sectorCount: 4 | 8, points: readonly Point[], [ox, oy, oz]: Offset, minCount: number) {
  const counts = Array<number>(sectorCount).fill(0)
  for (const { x, y, z } of points) {
    const octant = (x + ox > 0 ? 1 : 0) + (y + oy > 0 ? 2 : 0) + (z + oz > 0 ? 4 : 0)
    counts[octant % sectorCount]++
  }
  const coveredCount = counts.filter(count => count >= minCount).length
  return { counts, coveredCount, hasUniformCoverage: coveredCount === sectorCount }
}
