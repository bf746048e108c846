export type FieldValue = number | string | boolean

export interface FieldOption {
  label: string
  value: number | string
  /** Listed, but cannot be chosen. */
  disable?: boolean
}

export type FieldControl = 'input' | 'select' | 'checkbox' | 'popup' | 'date' | 'slider'

/** A leaf of the plan that the user can see. Only `value` is the plan; all else is how it is shown and bounded. */
export interface DeploymentField<Value = FieldValue | undefined> {
  /** Message key. */
  label: string
  value: Value
  options?: FieldOption[]
  /** Without one the value is shown as plain text. */
  control?: FieldControl
  min?: number
  max?: number
  step?: number
  /** The one value that is allowed outside the bounds; it has a meaning of its own. */
  stray?: number
  units?: string
  /** The field takes part in the plan as it now stands, and is shown. */
  required?: boolean
  readonly?: boolean
  advanced?: boolean
  /** Message key. */
  tooltip?: string
  /** Shown under the value as it is. */
  hint?: string
  /** Message key of the warning on a performance figure. */
  alert?: string
  /** The most characters of a text. */
  length?: number
  /** What a number is rounded to. */
  decimals?: number
  /** Each "N" admits one letter or digit. */
  mask?: string
}

/** The names of all that a field may have beside its value. */
export const fieldAttributeNames: ReadonlySet<string> = new Set([
  ...['min', 'max', 'step', 'stray', 'decimals', 'length', 'options', 'label', 'units', 'mask', 'hint', 'tooltip'],
  ...['alert', 'required', 'advanced', 'readonly', 'control'],
])

/** Tells a field from a group of fields. */
export function isField(member: unknown): member is DeploymentField {
  return typeof member === 'object' && member !== null && typeof (member as DeploymentField).label === 'string'
}

/** Every field below a group, at any depth, in the order of the document. */
export function listFields(group: object): DeploymentField[] {
  return Object.values(group).flatMap(member => {
    if (isField(member)) return [member]
    return typeof member === 'object' && member !== null ? listFields(member) : []
  })
}

/** A deep copy of a document, of a part of it or of an instrument's settings; it also reads through Vue's proxies. */
export function deepCopy<T>(original: T): T {
  if (typeof original !== 'object' || original === null) return original
  if (Array.isArray(original)) return original.map(deepCopy) as T
  if (original instanceof Date || ArrayBuffer.isView(original)) return structuredClone(original)
  const copy = { ...original }
  for (const name in copy) {
    if (typeof copy[name] === 'object') copy[name] = deepCopy(copy[name])
  }
  return copy
}
