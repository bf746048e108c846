/** How many elements of an ascending list lie below the value. */
export function countBelow(list: ArrayLike<number>, value: number): number {
  let low = 0
  for (let high = list.length; low < high;) {
    const middle = (low + high) >>> 1
    if (list[middle] < value) low = middle + 1
    else high = middle
  }
  return low
}

/** How many elements of an ascending list lie below or at the value. */
export function countUpTo(list: ArrayLike<number>, value: number): number {
  let low = 0
  for (let high = list.length; low < high;) {
    const middle = (low + high) >>> 1
    if (list[middle] <= value) low = middle + 1
    else high = middle
  }
  return low
}

/** In an ascending list; the lower index wins a tie, and an empty list gives -1. */
export function nearestIndex(list: ArrayLike<number>, value: number): number {
  const above = countBelow(list, value)
  if (above === list.length) return above - 1
  return above > 0 && value - list[above - 1] <= list[above] - value ? above - 1 : above
}
