import { parseInstant } from '@/components/fields/date-time-text'
import type { ParameterReference } from '@/engine/protocol/command-reference'

/** What an editor gives and the builder keeps. Undefined, and the toolkit's null, are no value. */
export type EditorValue = string | number | boolean | Date | Uint8Array | null | undefined

/** The value with which a parameter of a set command starts. */
export function chooseStartValue({ type, required, limit, valuesDef }: ParameterReference): EditorValue {
  if (!required && type !== 'static') return undefined
  switch (type) {
    case 'integer':
    case 'float': {
      const [range] = limit?.ranges ?? []
      return [range?.min, range?.max, limit?.values?.[0]].find(value => typeof value === 'number') ?? 0
    }
    case 'boolean':
      return true
    case 'void':
      return 'yes'
    case 'Date':
      return new Date()
    case 'string':
      return ''
    default:
      return valuesDef?.[0]?.value
  }
}

/** An editor's value as the protocol takes it for a set command; undefined leaves the argument out. */
export function readEditorValue({ type }: ParameterReference, value: EditorValue): EditorValue {
  if (value == null) return undefined
  switch (type) {
    case 'integer':
    case 'float':
      return value === '' ? undefined : Number(value)
    case 'boolean':
      return Boolean(value)
    case 'void':
      return value === 'yes' ? value : undefined
    case 'Date':
      if (typeof value === 'string') return value === '' ? undefined : readDate(value)
      return typeof value === 'number' ? new Date(value) : value
    default:
      return value
  }
}

/**
 * As UTC, like the protocol writes it, so that the command carries the digits typed. Half a date becomes an invalid one
 * and not none: DEPLOY without its time starts at once.
 */
function readDate(text: string): Date {
  const typed = text.trim()
  return new Date(parseInstant(typed, true) ?? parseInstant(`${typed}:00`, true) ?? NaN)
}
