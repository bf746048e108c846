import { numberOrText } from '@/base/bytes'
import type { LimitRange, ParameterLimit, ParameterValue } from '@/commands/types'
import type { ExpectedParameter } from '@/engine/protocol/types'

interface FieldOptions {
  /** Without it every field goes by its own name, and what reads as a number becomes one. */
  parameters?: readonly ExpectedParameter[]
  /** Fields come as NAME=value; otherwise they are told by their place. */
  isLabelled?: boolean
}

interface ValueOptions extends FieldOptions {
  /** Begins the keys of fields that nobody expects. */
  spareKey: string
  /** Leaves the quotes of such fields as they are. */
  keepsQuotes?: boolean
}

/** Reads one data line as an object from parameter to typed value. */
export function readValues(line: string, options: ValueOptions): Record<string, unknown> {
  const { parameters, spareKey, keepsQuotes } = options
  return toObject(
    splitFields(line).map((field, index) => {
      const { key, text, parameter } = matchField(field, index, options)
      if (parameter) return [parameter.apiName, readTyped(text, parameter)]
      let member: [string, string]
      if (key !== undefined) member = [key, text]
      else member = nameSpareField(keepsQuotes ? text : text.replace(/['"]/g, ''), `${spareKey}_${index}`)
      return parameters ? member : [member[0], numberOrText(member[1])]
    }),
  )
}

export function readSingleValue(line: string, parameter: ExpectedParameter | undefined, isLabelled?: boolean) {
  if (splitFields(line).length > 1) throw new Error('Expected one value got more than one')
  const parameters = parameter && [parameter]
  return readValues(line, { parameters, isLabelled, spareKey: 'unknown1', keepsQuotes: true })
}

/** Reads one data line as an object from parameter to limit; false for a field that is none. */
export function readLimits(line: string, options: FieldOptions): Record<string, unknown> {
  // Quotes protect no comma here: the limit texts hold none.
  const fields = line === '' ? [] : line.split(',')
  return toObject(
    fields.map((field, index) => {
      const { key, text, parameter } = matchField(field, index, options)
      return [parameter?.apiName ?? key ?? `limit_${index}`, readLimitText(text)]
    }),
  )
}

/** Fields end at commas outside double quotes; an empty line has none. */
function splitFields(line: string): string[] {
  if (line === '') return []
  const fields: string[] = []
  let start = 0
  let isQuoted = false
  for (let i = 0; i < line.length; i++) {
    const char = line[i]
    if (char === '"') isQuoted = !isQuoted
    if (char !== ',' || isQuoted) continue
    fields.push(line.slice(start, i))
    start = i + 1
  }
  fields.push(line.slice(start))
  return fields
}

interface MatchedField {
  text: string
  key?: string
  parameter?: ExpectedParameter
}

function matchField(field: string, index: number, { parameters, isLabelled }: FieldOptions): MatchedField {
  if (!isLabelled) return { text: field, parameter: parameters?.[index] }
  const separator = field.indexOf('=')
  if (separator < 0) throw new Error('Did not find = in value part')
  const key = field.slice(0, separator)
  return {
    text: field.slice(separator + 1),
    key,
    parameter: parameters?.find(({ argumentName }) => argumentName === key),
  }
}

function nameSpareField(text: string, spareKey: string): [string, string] {
  const separator = text.indexOf('=')
  return separator < 0 ? [spareKey, text] : [text.slice(0, separator), text.slice(separator + 1)]
}

/** The instrument names some of the members, so even "__proto__" has to become an ordinary one. */
function toObject(members: [string, unknown][]): Record<string, unknown> {
  if (members.length === 0) throw new Error('Expected one value got none')
  return Object.fromEntries(members)
}

function readTyped(text: string, parameter: ExpectedParameter): unknown {
  switch (parameter.type) {
    case 'number':
      return readNumber(text, 'Expected number, got garbage')
    case 'boolean':
      if (text.length !== 1) throw new Error('Expected boolean (1|0), got invalid data length')
      return readBoolean(text, 'Expected boolean (1|0), got garbage')
    case 'string':
      if (!text.startsWith('"')) throw new Error('Missing string start (")')
      if (text.length < 2 || !text.endsWith('"')) throw new Error('Missing string end (")')
      return text.slice(1, -1)
    case 'Date':
      return readDate(stripQuotes(text))
    case 'values':
    case 'static':
    case 'enum':
      return readListedValue(text, parameter)
    default:
      throw new Error('Unsupported value type')
  }
}

export function readNumber(text: string, refusal: string): number {
  const number = Number(text)
  if (Number.isNaN(number)) throw new Error(refusal)
  return number
}

export function readBoolean(text: string, refusal: string): boolean {
  if (text !== '1' && text !== '0') throw new Error(refusal)
  return text === '1'
}

/** YYYY-MM-DD, any character, hh:mm:ss; always UTC. */
export function readDate(text: string): Date {
  const day = text.slice(0, 10)
  const iso = `${day}T${text.slice(11)}Z`
  const date = new Date(iso)
  // The platform's own reader takes other forms too, some as local time, and turns 30 February into 1 March.
  const isReadable = /^\d{4}-\d\d-\d\dT\d\d:\d\d(:\d\d(\.\d+)?)?Z$/.test(iso) && !Number.isNaN(date.getTime())
  if (!isReadable || !date.toISOString().startsWith(day)) throw new Error('Returned a invalid date string')
  return date
}

function stripQuotes(text: string): string {
  const quote = text[0]
  const isQuoted = text.length > 1 && (quote === '"' || quote === "'") && text.endsWith(quote)
  return isQuoted ? text.slice(1, -1) : text
}

function readListedValue(text: string, { apiName, type, validValues }: ExpectedParameter): unknown {
  if (!validValues) return text
  const value = validValues.find(allowed => {
    if (typeof allowed === 'boolean') return text === (allowed ? '1' : '0')
    return typeof allowed === 'number' ? Number(text) === allowed : stripQuotes(text) === allowed
  })
  if (value === undefined) {
    throw new Error(`Value returned ${text} is not a valid value for ${apiName} (type: ${type})`)
  }
  return value
}

/** The ends of a range are short: without bounds a long list of ranges that never close would take minutes. */
const limitItems = /\[.{1,40}?;.{0,40}?\]|'.*?'|".*?"|-?\d+(?:\.\d+)?/g

/** "([0.20;2.00];-100)": ranges, texts in quotes and numbers. */
function readLimitText(text: string): ParameterLimit | false {
  if (!text.startsWith('(') || !text.endsWith(')')) return false
  const items = text.slice(1, -1).match(limitItems)
  if (!items) return false
  const ranges: LimitRange[] = []
  const values: ParameterValue[] = []
  for (const item of items) {
    if (item.startsWith('[')) ranges.push(readRange(item))
    else values.push(/^['"]/.test(item) ? item.slice(1, -1) : Number(item))
  }
  return { ranges, values }
}

function readRange(item: string): LimitRange {
  const separator = item.lastIndexOf(';')
  const min = readRangeEnd(item.slice(1, separator))
  const max = readRangeEnd(item.slice(separator + 1, -1))
  return { ...(min !== undefined && { min }), ...(max !== undefined && { max }) }
}

/** An end that is missing or unreadable is open. */
function readRangeEnd(text: string): ParameterValue | undefined {
  if (text.length > 2 && text.startsWith("'") && text.endsWith("'")) return text.slice(1, -1)
  const number = Number(text)
  return text.trim() === '' || Number.isNaN(number) ? undefined : number
}
