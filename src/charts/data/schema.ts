/** Throws unless the samples have exactly the given columns. */
export function checkColumns(samples: object, schemaKeys: readonly string[]): void {
  const keys = Object.keys(samples)
  if (keys.length === 0) throw new Error('no data supplied')
  if (keys.length !== schemaKeys.length) throw new Error('samples input does not match schema')
  const unknown = keys.find(key => !schemaKeys.includes(key))
  if (unknown !== undefined) throw new Error(`${unknown} was not defined in schema`)
}

/** The same for lists of samples, whose common length it gives. */
export function checkLists(samples: Record<string, ArrayLike<unknown>>, schemaKeys: readonly string[]): number {
  checkColumns(samples, schemaKeys)
  const { length } = samples[schemaKeys[0]]
  if (schemaKeys.some(key => samples[key].length !== length)) {
    throw new Error('supplied samples must have equal lengths')
  }
  return length
}
