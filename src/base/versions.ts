interface CompareVersionsOptions {
  /** Parts are texts of letters and digits and compare by character code. */
  lexicographical?: boolean
  /** 1.2 equals 1.2.0 */
  zeroExtend?: boolean
}

/** -1, 0 or 1 for dot-separated versions; NaN when one of them is malformed. */
export function compareVersions(
  a: string,
  b: string,
  { lexicographical = false, zeroExtend = false }: CompareVersionsOptions = {},
): number {
  const valid = lexicographical ? /^[0-9A-Za-z]*$/ : /^[0-9]+$/
  const aTexts = a.split('.')
  const bTexts = b.split('.')
  if (![...aTexts, ...bTexts].every(part => valid.test(part))) return NaN
  if (zeroExtend) {
    while (aTexts.length < bTexts.length) aTexts.push('0')
    while (bTexts.length < aTexts.length) bTexts.push('0')
  }
  const toParts = (texts: string[]) => (lexicographical ? texts : texts.map(Number))
  const aParts = toParts(aTexts)
  const bParts = toParts(bTexts)
  for (let i = 0; i < aParts.length; i++) {
    if (i >= bParts.length) return 1
    if (aParts[i] !== bParts[i]) return aParts[i] > bParts[i] ? 1 : -1
  }
  return aParts.length === bParts.length ? 0 : -1
}

export interface FirmwareVersionNumbers {
  dsp: number
  dspMinor: number
}

/** Below 0 when `x` is older. */
export function compareFirmwareVersions(x: FirmwareVersionNumbers, y: FirmwareVersionNumbers): number {
  return x.dsp === y.dsp ? x.dspMinor - y.dspMinor : x.dsp - y.dsp
}
