interface SelectOption {
  label: string
  value: string | number
  disable: boolean
}

/** In m. */
export function profileEnd(start: number, cells: number, cellSize: number): number {
  return Number((start + cells * cellSize).toFixed(4))
}

/** At least two cells. Undoes `profileEnd`: 18 cells of 0.1 m must not become 17 through a binary fraction. */
export function profileCellCount(range: number, blankingDistance: number, cellSize: number): number {
  const cells = (range - blankingDistance) / cellSize
  return Math.max(2, Math.floor(Number(cells.toFixed(6))))
}

export function decimalPlaces(value?: number): number {
  return /\.(\d+)/.exec(String(value))?.[1]?.length ?? 0
}

export function toOptions(items: readonly (string | number | { value: unknown; disable: boolean })[]): SelectOption[] {
  return items.map(item => {
    const { value, disable } = typeof item === 'object' ? item : { value: item, disable: false }
    return { label: String(value), value: typeof value === 'number' ? value : String(value), disable }
  })
}

export function hasRequiredField(fields: readonly { required?: boolean }[]): boolean {
  return fields.some(({ required }) => required === true)
}

/** The first member of that name, searched depth first in the order of the members. */
export function findNestedValue(key: string, nested: object): unknown {
  return findMember(key, nested)?.value
}

function findMember(key: string, nested: object): { value: unknown } | undefined {
  for (const [name, value] of Object.entries(nested)) {
    if (name === key) return { value }
    const found = typeof value === 'object' && value !== null ? findMember(key, value) : undefined
    if (found) return found
  }
  return undefined
}
