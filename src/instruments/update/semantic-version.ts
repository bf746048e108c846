const pattern =
  /^(0|[1-9]\d*)\.(0|[1-9]\d*)\.(0|[1-9]\d*)(?:-([0-9a-z-]+(?:\.[0-9a-z-]+)*))?(?:\+[0-9a-z-]+(?:\.[0-9a-z-]+)*)?$/i

/** Whether `a` comes after `b` in the precedence of Semantic Versioning 2.0.0. Fails for anything but such a text. */
export function isNewerVersion(a: unknown, b: unknown): boolean {
  const [left, right] = [parse(a), parse(b)]
  const difference = compareLists(left.release, right.release)
  if (difference !== 0) return difference > 0
  // A pre-release comes before its release.
  if (!left.preRelease.length || !right.preRelease.length) return left.preRelease.length < right.preRelease.length
  return compareLists(left.preRelease, right.preRelease) > 0
}

type Identifier = number | string

function parse(version: unknown): { release: number[]; preRelease: Identifier[] } {
  const match = typeof version === 'string' ? pattern.exec(version) : undefined
  if (!match) throw new TypeError(`Invalid version: ${String(version)}`)
  const [, major, minor, patch, preRelease] = match
  return {
    release: [major, minor, patch].map(Number),
    preRelease: preRelease ? preRelease.split('.').map(part => (/^\d+$/.test(part) ? Number(part) : part)) : [],
  }
}

function compareLists(a: readonly Identifier[], b: readonly Identifier[]): number {
  const index = a.findIndex((part, position) => part !== b[position])
  if (index < 0) return a.length - b.length
  if (index >= b.length) return 1
  const [left, right] = [a[index], b[index]]
  // Numbers come before texts.
  if (typeof left !== typeof right) return typeof left === 'number' ? -1 : 1
  return left > right ? 1 : -1
}
