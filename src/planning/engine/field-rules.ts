import type { ParameterLimit } from '@/commands/types'
import { dataFormats } from '../document/data-formats'
import type { DeploymentField, FieldOption, FieldValue } from '../document/field'
import { roundTo } from '../document/rounding'
import { configuredValue, limitMax, limitMin, reportedLimit, type InstrumentSnapshot } from '../document/snapshot'

/** What all rules do to single fields. */

/** Bounds a field by a limit that the instrument reported, and gives it the value that the instrument has. */
export function applyLimits(field: DeploymentField, configValue?: FieldValue, limit?: ParameterLimit | false): void {
  const { ranges = [], values = [] } = limit || {}
  if (typeof ranges[0]?.min === 'number') field.min = ranges[0].min
  if (typeof ranges[0]?.max === 'number') field.max = ranges[0].max
  if (typeof values[0] === 'number' && ranges.length > 0) field.stray = values[0]
  else if (values.length > 0) field.options = values.map(value => ({ label: String(value), value }))

  if (configValue === undefined) return
  field.value = typeof field.value === 'boolean' && typeof configValue !== 'boolean' ? configValue !== 0 : configValue
}

/** Takes fields from one section of the instrument's settings, with value and limit; the keys name the parameters. */
export function takeFromInstrument(
  snapshot: InstrumentSnapshot,
  section: string,
  fields: Record<string, DeploymentField>,
  limitsSection = section,
): void {
  for (const [parameter, field] of Object.entries(fields)) {
    applyLimits(field, configuredValue(snapshot, section, parameter), reportedLimit(snapshot, limitsSection, parameter))
  }
}

/** Undoes what earlier updates took from a field's bounds or choices. */
export function restoreLimit(field: DeploymentField, snapshot: InstrumentSnapshot, section: string, parameter: string) {
  applyLimits(field, undefined, reportedLimit(snapshot, section, parameter))
}

/** Gives a field bounds that follow from other fields, but none wider than the instrument's limit. */
export function boundWithinLimit(
  field: DeploymentField,
  { min, max }: Pick<DeploymentField, 'min' | 'max'>,
  ...limit: Parameters<typeof reportedLimit>
): void {
  if (min !== undefined) field.min = Math.max(min, limitMin(...limit) ?? min)
  if (max !== undefined) field.max = Math.min(max, limitMax(...limit) ?? max)
}

/** Brings the value to the field's decimals and within its bounds, and writes the hint that tells them. */
export function normalizeField(field: DeploymentField): void {
  const { value, min, max, stray, options, length, decimals } = field
  if (typeof value === 'number') {
    field.value = clampWithStray(decimals === undefined ? value : roundTo(value, decimals), min, max, stray)
    field.hint = min !== undefined && max !== undefined && !field.readonly ? `( ${min} - ${max} )` : undefined
  } else if (typeof value === 'string' && !options && length !== undefined) {
    field.value = value.slice(0, length)
    field.hint = `max length: ${length}`
  } else if (typeof value === 'boolean' && options) {
    field.value = value && options.some(option => option.value === 1)
  }
}

/** Of what is chosen, a file may bring a value that this instrument doesn't offer. */
export function chooseNearest(...fields: DeploymentField<number>[]): void {
  for (const field of fields) {
    const distance = ({ value }: FieldOption) => Math.abs(Number(value) - field.value)
    const [nearest] = (field.options ?? []).toSorted((a, b) => distance(a) - distance(b))
    if (nearest) field.value = Number(nearest.value)
  }
}

export function normalizeFields(...fields: DeploymentField[]): void {
  for (const field of fields) normalizeField(field)
}

/** Where the bounds cross, the upper one holds. */
export function clampWithStray(value: number, min = -Infinity, max = Infinity, stray?: number): number {
  return value === stray ? value : Math.min(Math.max(value, min), max)
}

export function setRequired(isRequired: boolean, ...fields: DeploymentField[]): void {
  for (const field of fields) field.required = isRequired
}

export function setReadonly(isReadonly: boolean, ...fields: DeploymentField[]): void {
  for (const field of fields) field.readonly = isReadonly
}

/** Gives the fields a value that the user can't change. */
export function lockAt<Value>(value: Value, ...fields: DeploymentField<Value>[]): void {
  for (const field of fields) Object.assign(field, { value, readonly: true })
}

export function keepOptions(field: DeploymentField, isKept: (value: FieldOption['value']) => boolean): void {
  if (field.options) field.options = field.options.filter(({ value }) => isKept(value))
}

export function removeOptions(field: DeploymentField, ...values: FieldOption['value'][]): void {
  keepOptions(field, value => !values.includes(value))
}

export function isAmongOptions({ value, options = [] }: DeploymentField): boolean {
  return options.some(option => option.value === value)
}

/** From a number that is typed to one that is chosen. */
export function turnIntoChoice(...fields: DeploymentField[]): void {
  for (const field of fields) {
    field.control = 'select'
    delete field.min
    delete field.max
  }
}

export function labelDataFormats(field: DeploymentField): void {
  for (const option of field.options ?? []) {
    option.label = dataFormats.find(({ id }) => id === option.value)?.name ?? String(option.value)
  }
}
