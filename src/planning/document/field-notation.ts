import { toOptions } from '@/instruments/planning-types/helpers'
import type { DeploymentField, FieldControl } from './field'

/** Short forms for the tables of the default document. A field is required and editable unless it says otherwise. */

export type Attributes = Omit<DeploymentField, 'label' | 'value'>

export const notRequired = { required: false }
export const locked = { readonly: true }
/** Counts, ids and seconds: the instrument takes no fraction of them. */
export const whole = { decimals: 0 }

/** The makers of fields whose label keys begin alike. */
export function fieldsUnder(prefix: string) {
  function field<Value>(key: string, value: Value, attributes: Attributes = {}): DeploymentField<Value> {
    return { label: prefix + key, value, required: true, readonly: false, ...attributes }
  }
  const edited =
    <Value>(control: FieldControl) =>
    (key: string, value: Value, attributes?: Attributes) =>
      field(key, value, { control, ...attributes })
  const chosen =
    <Value extends string | number>() =>
    (key: string, value: Value, choices: readonly Value[], attributes?: Attributes) =>
      field(key, value, { control: 'select', options: toOptions(choices), ...attributes })
  return {
    field,
    number: edited<number>('input'),
    text: edited<string>('input'),
    popup: edited<string>('popup'),
    checkbox: edited<boolean>('checkbox'),
    select: chosen<string>(),
    selectNumber: chosen<number>(),
  }
}
