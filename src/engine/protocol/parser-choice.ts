import { isPlainRecord } from '@/base/objects'
import { responseParsers } from '@/engine/replies/response-parsers'
import { findParameter, isGetter, type CommandContext } from './command-assembly'
import type { CommandRequest, ExpectedParameter, ResponseParser } from './types'

interface ReplyOptions {
  timeout: number | undefined
  useNMEA: boolean
  /** The keyword, which opens the data lines of a reply in sentences. */
  nameNMEA: string
}

type ParserFactory = (options: ReplyOptions) => ResponseParser

/** The factory of the command's reply parsers, named after the kind of reply. */
export function chooseResponseParser(
  command: CommandContext,
  argument: unknown,
  useNMEA: boolean,
): CommandRequest['parser'] {
  const [kind, create] = chooseFactory(command, argument)
  const nameNMEA = command.definition.command
  const parser = (timeoutMs?: number) => create({ timeout: timeoutMs, useNMEA, nameNMEA })
  // The application log tells failed commands by this name; a minified build would have changed it.
  return Object.defineProperty(parser, 'name', { value: kind })
}

function chooseFactory(command: CommandContext, argument: unknown): [kind: string, create: ParserFactory] {
  const { responseParser: kind, commandType, byteLength } = command.definition
  switch (kind) {
    case 'streamFilesOK': {
      const download = readDownloadOptions(argument)
      return [kind, options => responseParsers.streamFilesOK({ ...options, ...download })]
    }
    case 'multipleValuesOK':
    case 'multipleLinesValuesOK': {
      const parameters = listExpected(command, argument)
      const made = commandType === 'GETSPECIFIEDLIMIT' ? 'multipleLimitsOK' : kind
      return [made, options => responseParsers[made]({ ...options, parameters })]
    }
    case 'listFilesOK': {
      const parameter = { full: argument === 'la' }
      return [kind, options => responseParsers.listFilesOK({ ...options, parameter })]
    }
    case 'numberOK':
    case 'stringOK':
    case 'dateOK':
    case 'multipleLinesStringOK':
    case 'voidOK':
    case 'readLogOK':
    case 'listFilesDrusselOK':
    case 'Uint8ArrayOK':
    case 'voidACK':
    case 'byteACK':
    case 'wordACK':
    case 'dwordACK':
    case 'dateACK':
      return [kind, responseParsers[kind]]
    case 'Uint8ArrayACK':
    case 'stringACK':
      if (byteLength === undefined) throw new Error(`Byte length is required for parser ${kind}`)
      return [kind, ({ timeout }) => responseParsers[kind]({ timeout, byteLength })]
    default:
      throw new TypeError(`Unknown response parser ${kind satisfies never}`)
  }
}

function readDownloadOptions(argument: unknown) {
  const { readLength, useCyclicRedundancyCheck, useChecksum } = isPlainRecord(argument) ? argument : {}
  const checksum = useChecksum === true ? 'cks' : 'none'
  return {
    byteLength: readLength == null ? undefined : Number(readLength),
    validate: useCyclicRedundancyCheck === true ? 'crc' : checksum,
  } as const
}

/** The fields that the reply will hold: those asked for in the caller's order, or all in the dictionary's. */
function listExpected(command: CommandContext, argument: unknown): ExpectedParameter[] | undefined {
  const asked = isGetter(command.definition) && isPlainRecord(argument) ? Object.keys(argument) : []
  const wanted = asked.filter(name => (argument as Record<string, unknown>)[name] !== false)
  // Naming only fields that are not wanted sends the bare keyword, which asks for everything.
  const names = wanted.length > 0 ? wanted : [...command.parameters.keys()]
  if (names.length === 0) return undefined
  return names.map(apiName => {
    const { argument: argumentName, apiType: type, validValues } = findParameter(command, apiName)
    return {
      apiName,
      argumentName,
      type,
      required: wanted.length > 0,
      ...(validValues !== undefined && { validValues: [validValues].flat() }),
    }
  })
}
