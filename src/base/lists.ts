/** First and last index whose y reaches the threshold; the whole list when none does. */
export function findRangeIndices(points: readonly (readonly [number, number])[], threshold: number): [number, number] {
  const reaches = (point: readonly [number, number]) => point[1] >= threshold
  const first = points.findIndex(reaches)
  return first === -1 ? [0, points.length - 1] : [first, points.findLastIndex(reaches)]
}

/** At most `count` elements at even distances, the first and the last always among them. */
export function downsampleEvenly<T>(list: T[], count: number): T[] {
  if (list.length < count) return list
  if (count === 1) return list.slice(0, 1)
  return Array.from({ length: count }, (_, i) => list[Math.round((i * (list.length - 1)) / (count - 1))])
}
