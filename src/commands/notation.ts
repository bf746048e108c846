/**
 * The notation of the dictionaries: an entry is its commands and the parameters that they share.
 *
 *     loweredADCP: entry(
 *       [set('setLADCP', 'SETLADCP'), get('getLADCP', 'GETLADCP')],
 *       [flag('enable', 'EN'), num('minimumPressure', 'MINPRESS')],
 *     )
 *
 * Function names and keywords are written out, never derived from one another: too many of them are irregular.
 */
import type {
  CommandEntry,
  CommandParameter,
  CommandType,
  LimitRange,
  ParameterLimit,
  ParameterValue,
  ResponseParserKind,
  SubCommand,
} from './types'

export function entry(subCommands: readonly SubCommand[], parameters: readonly CommandParameter[] = []): CommandEntry {
  return { subCommands, parameters }
}

/** The same commands over other parameters. */
export function variant(original: CommandEntry, parameters: readonly CommandParameter[]): CommandEntry {
  return { subCommands: original.subCommands, parameters }
}

/** The same entry less some of its parameters. */
export function without(original: CommandEntry, ...apiNames: string[]): CommandEntry {
  return variant(
    original,
    original.parameters.filter(({ apiName }) => !apiNames.includes(apiName)),
  )
}

/** A family's table: the named entries in the given order, which instruments are read and written back in. */
export function inOrder<Name extends string>(
  entries: Readonly<Record<Name, CommandEntry>>,
  names: readonly Name[],
): Readonly<Record<string, CommandEntry>> {
  return Object.fromEntries(names.map(name => [name, entries[name]]))
}

// Commands, by what may follow the keyword.

function commandOfType(commandType: CommandType, usualParser: ResponseParserKind) {
  return (apiName: string, command: string, responseParser = usualParser): SubCommand => ({
    apiName,
    command,
    commandType,
    responseParser,
  })
}

/** Writes settings or runs a command; takes named arguments. */
export const set = commandOfType('SETSPECIFIED', 'voidOK')
/** Reads values: all, or those named. */
export const get = commandOfType('GETSPECIFIED', 'multipleValuesOK')
/** Reads the instrument's own limits of the parameters. */
export const getLimits = commandOfType('GETSPECIFIEDLIMIT', 'multipleValuesOK')
/** A query with arguments, often answered in several lines. */
export const list = commandOfType('LIST', 'multipleLinesValuesOK')
/** Starts an output that runs until the next break. */
export const stream = commandOfType('STREAM', 'voidOK')
/** A query that refuses arguments. */
export const read = commandOfType('READ', 'multipleValuesOK')
/** Stores or clears; refuses arguments. */
export const store = commandOfType('SET', 'voidOK')
/** Changes the mode or starts something; refuses arguments. */
export const action = commandOfType('ACTION', 'voidOK')
/** An action sent as the bare bytes of its keyword, without line end or sentence, and acknowledged in two bytes. */
export const binaryAction = (apiName: string, command: string): SubCommand => ({
  ...action(apiName, command, 'voidACK'),
  binType: true,
})

// Parameters: the name in calls and replies, then the name on the wire.

export const num = (apiName: string, argument: string, limit?: ParameterLimit): CommandParameter =>
  withLimit({ apiName, argument, type: 'number' }, limit)

export const text = (apiName: string, argument: string, limit?: ParameterLimit): CommandParameter =>
  withLimit({ apiName, argument, type: 'string' }, limit)

export const flag = (apiName: string, argument: string): CommandParameter => ({ apiName, argument, type: 'boolean' })

export const date = (apiName: string, argument: string): CommandParameter => ({ apiName, argument, type: 'Date' })

/** Sent as its bare name whenever it is given, even as false. */
export const bare = (apiName: string, argument: string): CommandParameter => ({ apiName, argument, type: 'void' })

/** Numbers and texts are different values: 232 is not '232'. */
export const oneOf = (apiName: string, argument: string, values: readonly ParameterValue[]): CommandParameter => ({
  apiName,
  argument,
  type: 'values',
  values,
})

/** Accepts one value, which the caller has to pass. */
export const fixed = (apiName: string, argument: string, value: ParameterValue): CommandParameter => ({
  apiName,
  argument,
  type: 'static',
  values: [value],
})

export const required = (parameter: CommandParameter): CommandParameter => ({ ...parameter, required: true })

/** Numbers whose wire names are their own names in capitals. */
export const numbers = (...apiNames: string[]): CommandParameter[] =>
  apiNames.map(apiName => num(apiName, apiName.toUpperCase()))

// Limits.

export const atLeast = (min: number): ParameterLimit => ({ ranges: [{ min }] })

export const atMost = (max: number): ParameterLimit => ({ ranges: [{ max }] })

/** Both ends are allowed; `exceptions` are allowed outside. */
export const between = (min: number, max: number, ...exceptions: number[]): ParameterLimit =>
  exceptions.length > 0 ? { ranges: [{ min, max }], values: exceptions } : { ranges: [{ min, max }] }

export const maxLength = (length: number): ParameterLimit => ({ isCharLimit: true, length })

const lettersAndDigits: readonly LimitRange[] = [
  { min: 'a', max: 'z' },
  { min: 'A', max: 'Z' },
  { min: '0', max: '9' },
]

/** At most `length` letters, digits and characters of `others`. */
export const plainText = (length: number, others: string): ParameterLimit => ({
  ...maxLength(length),
  ranges: lettersAndDigits,
  values: [...others],
})

function withLimit(parameter: CommandParameter, limit: ParameterLimit | undefined): CommandParameter {
  return limit ? { ...parameter, limit } : parameter
}
