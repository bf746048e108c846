/**
 * Sorts the values of several beams into bars on one common scale, each beam relative to its own
 * number of values.
 */
const barCount = 10

/** Per beam, the share of its values in each of ten bars that span the values of all beams, in per cent. */
export function computeDistribution(beams: readonly ArrayLike<number>[]): { x: number[]; percentages: number[][] } {
  let lowest = Infinity
  let highest = -Infinity
  for (const values of beams) {
    for (let i = 0; i < values.length; i++) {
      // NaN fails both comparisons, so it never becomes a limit.
      if (values[i] < lowest) lowest = values[i]
      if (values[i] > highest) highest = values[i]
    }
  }
  const span = highest - lowest
  const bars = (make: (bar: number) => number) => Array.from({ length: barCount }, (_, bar) => make(bar))
  // Fails for equal values (0), for no values (-Infinity) and for infinite ones; a single bar then
  // takes all.
  if (!(span > 0 && span < Infinity)) {
    return { x: bars(() => lowest), percentages: beams.map(() => bars(bar => (bar === 5 ? 100 : 0))) }
  }
  return {
    x: bars(bar => lowest + (span * bar) / (barCount - 1)),
    percentages: beams.map(values => {
      const counts = bars(() => 0)
      let total = 0
      for (let i = 0; i < values.length; i++) {
        if (Number.isNaN(values[i])) continue
        // The highest value itself would land in bar 10, so it is held in bar 9.
        counts[Math.min(barCount - 1, Math.floor(((values[i] - lowest) / span) * barCount))]++
        total++
      }
      return counts.map(count => (total > 0 ? (count / total) * 100 : 0))
    }),
  }
}
