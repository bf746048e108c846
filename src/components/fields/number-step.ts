/** A step of about a tenth of the span, as a power of ten, and the decimals that it needs. */
export function stepForSpan(span: number): { step: number; decimals: number } {
  if (!(span > 0)) return { step: 0, decimals: 0 }
  const power = Math.floor(Math.log10(span * 0.1))
  // Read as a literal: 10 ** -4 is 0.00009999999999999999.
  return { step: Number(`1e${power}`), decimals: Math.max(0, -power) }
}
