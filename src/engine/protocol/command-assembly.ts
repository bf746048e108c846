import { concatBytes, toHex } from '@/base/bytes'
import { isPlainRecord } from '@/base/objects'
import type { CommandType, InstrumentPlatform, SubCommand } from '@/commands/types'
import { encodeBinaryArgument, encodeTextArgument } from './argument-encoders'
import type { ParameterDigest } from './types'

/** One command of the dictionary, as its protocol function keeps it. */
export interface CommandContext {
  platform: InstrumentPlatform
  definition: SubCommand
  /** A map, since the names asked for come from files and users: "constructor" is no parameter. */
  parameters: ReadonlyMap<string, ParameterDigest>
  required: readonly string[]
  /** Throws for a value outside the parameter's registered limit. */
  checkLimit: (parameter: string, value: unknown) => void
}

type NamedValue = [name: string, value: unknown]

const plainTypes: readonly CommandType[] = ['ACTION', 'SET', 'READ']
const getterTypes: readonly CommandType[] = ['GETSPECIFIED', 'GETSPECIFIEDLIMIT']
const valueTypes: readonly CommandType[] = ['SETSPECIFIED', 'LIST', 'STREAM']
const encoder = new TextEncoder()

/** Checks the caller's argument and puts the command together: a text without line end, or bytes. */
export function assembleCommand(command: CommandContext, argument: unknown, useNMEA: boolean): string | Uint8Array {
  const { platform, definition } = command
  const { command: keyword, commandType } = definition
  if (![plainTypes, getterTypes, valueTypes].some(types => types.includes(commandType))) {
    throw new TypeError(`Unknown command type ${commandType}`)
  }
  if (plainTypes.includes(commandType) && argument != null) {
    throw new TypeError(`Command ${keyword} can not have parameter type: ${commandType}`)
  }
  const values = command.parameters.size > 1 ? readRecord(command, argument) : readBareValue(command, argument)
  if (platform === 'tessel' || definition.binType) {
    return concatBytes([encoder.encode(keyword), ...values.map(value => encodeBytes(command, value))])
  }
  const pieces = values.map(value => encodeText(command, value)).filter(piece => piece !== undefined)
  const text = [keyword, ...pieces].join(',')
  return useNMEA ? wrapSentence(text) : text
}

export function isGetter({ commandType }: SubCommand): boolean {
  return getterTypes.includes(commandType)
}

/** With two or more parameters the values stand in an object, whose order is the order on the wire. */
function readRecord({ definition, required }: CommandContext, argument: unknown): NamedValue[] {
  const { apiName, commandType } = definition
  if (argument != null && !isPlainRecord(argument)) {
    // It has no members: the keyword would go out alone, and its OK would pass for the setting's.
    throw new TypeError(`${apiName} needs an object of parameters, got ${typeof argument}`)
  }
  if (commandType === 'SETSPECIFIED' && required.length > 0) {
    if (argument == null) throw new TypeError('Parameter is required and none specified')
    const missing = required.find(name => !Object.hasOwn(argument, name) || argument[name] == null)
    if (missing !== undefined) throw new TypeError(`Parameter ${missing} is required and is not specified`)
  }
  return Object.entries(argument ?? {})
}

/** A getter with one parameter always names it, whatever it is called with. */
function readBareValue({ definition, parameters, required }: CommandContext, argument: unknown): NamedValue[] {
  const value = isGetter(definition) ? true : argument
  if (value == null) {
    const isMissing = required.length > 0 && valueTypes.includes(definition.commandType)
    if (isMissing) throw new TypeError('Parameter is required and none is specified')
    return []
  }
  return Array.from(parameters.keys(), name => [name, value])
}

function encodeText(command: CommandContext, [name, value]: NamedValue): string | undefined {
  const { platform, definition, checkLimit } = command
  const { argument, apiType } = findParameter(command, name)
  if (platform !== 'orvex') throw new Error('Unsupported protocol instrumentPlatform')
  if (isGetter(definition)) {
    if (typeof value !== 'boolean') throw new Error('Unsupported GET value type, must be a boolean')
    return value ? argument : undefined
  }
  // Members that were left undefined are not sent, and so need not be among the allowed values.
  if (value == null) return undefined
  assertAllowed(command, name, value)
  return encodeTextArgument({
    argument,
    apiType,
    value,
    subject: `${definition.apiName} parameter ${name}`,
    checkLimit: sent => checkLimit(name, sent),
  })
}

function encodeBytes(command: CommandContext, [name, value]: NamedValue): Uint8Array {
  const { apiType, tesselType } = findParameter(command, name)
  // Arguments are told by their place: one without a value can't be left out, and the encoder refuses it.
  if (value != null) assertAllowed(command, name, value)
  return encodeBinaryArgument({ apiType, tesselType, value, checkLimit: sent => command.checkLimit(name, sent) })
}

export function findParameter({ definition, parameters }: CommandContext, name: string): ParameterDigest {
  const parameter = parameters.get(name)
  if (!parameter) throw new TypeError(`Parameter ${name} does not exist for ${definition.apiName} on this instrument`)
  return parameter
}

function assertAllowed(command: CommandContext, name: string, value: unknown) {
  const { validValues } = findParameter(command, name)
  const { commandType } = command.definition
  const isTested = commandType === 'STREAM' ? command.parameters.size === 1 : valueTypes.includes(commandType)
  if (validValues === undefined || !isTested) return
  // By type and value: 232 is not "232", and true is not 1.
  if ([validValues].flat().some(allowed => allowed === value)) return
  throw new TypeError(`Parameter ${name} can not have value ${value} on this instrument`)
}

/** The command as a proprietary NMEA sentence. */
export function wrapSentence(text: string): string {
  const content = `PQVL,${text}`
  const checksum = encoder.encode(content).reduce((sum, byte) => sum ^ byte, 0)
  return `$${content}*${toHex(checksum)}`
}
