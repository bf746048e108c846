export function roundTo(value: number, decimals: number): number {
  return Number(value.toFixed(decimals))
}

/** Rounds down, but does not take 9.999999999999998 for less than 10. */
export function wholePart(value: number): number {
  return Math.floor(roundTo(value, 6))
}
