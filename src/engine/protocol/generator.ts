import type { InstrumentPlatform, SubCommand } from '@/commands/types'
import { isMultipleResponseParser } from '@/engine/replies/response-parsers'
import { assembleCommand, type CommandContext } from './command-assembly'
import { assertWithinLimit } from './limits'
import { chooseResponseParser } from './parser-choice'
import type { CommandRequest, LimitMap, ParameterMap, ProtocolFunction } from './types'

export interface CommandGenerator {
  /** Makes the function that checks and encodes one command of the dictionary. */
  genFunction: (
    instrumentPlatform: InstrumentPlatform,
    commandDef: SubCommand,
    parameterMap: ParameterMap,
    requireList: readonly string[],
  ) => ProtocolFunction
  /** Whether the functions called from now on make NMEA sentences and expect them as reply. */
  setNmea: (flag: boolean) => void
  /** Adds limits to a command's, parameter by parameter. */
  setLimit: (apiName: string, limits: LimitMap) => void
}

/**
 * Turns commands of a dictionary into protocol functions. Each refuses bad arguments before anything is written.
 *
 *     const { genFunction } = createCommandGenerator()
 *     const setClock = genFunction('orvex', clockCommand, { year: { argument: 'YEAR', apiType: 'number' } }, ['year'])
 *     setClock(2024).commandString // SETCLOCK,YEAR=2024
 */
export function createCommandGenerator(): CommandGenerator {
  let isNmea = false
  const limits = new Map<string, Map<string, LimitMap[string]>>()

  return {
    setNmea(flag) {
      isNmea = flag
    },

    setLimit(apiName, added) {
      // Copied: the dictionary's own tables must not change with later additions.
      limits.set(apiName, new Map([...(limits.get(apiName) ?? []), ...Object.entries(added)]))
    },

    genFunction(instrumentPlatform, commandDef, parameterMap, requireList) {
      const command: CommandContext = {
        platform: instrumentPlatform,
        definition: commandDef,
        parameters: new Map(Object.entries(parameterMap)),
        required: [...requireList],
        checkLimit(parameter, value) {
          const entry = limits.get(commandDef.apiName)?.get(parameter)
          if (entry) assertWithinLimit(commandDef.apiName, parameter, entry.limit, value)
        },
      }

      function protocolFunction(argument?: unknown): CommandRequest {
        const useNMEA = isNmea
        const { responseParser, apiName } = commandDef
        return {
          commandString: assembleCommand(command, argument, useNMEA),
          parser: chooseResponseParser(command, argument, useNMEA),
          delay: commandDef.delay,
          timeout: commandDef.timeout,
          apiName,
          commandName: commandDef.command,
          arguments: argument,
          ...(isMultipleResponseParser(responseParser) && { multipleResponse: true }),
        }
      }
      return Object.assign(protocolFunction, {
        parameterCount: command.parameters.size,
        hasParameter: (name: string) => command.parameters.has(name),
      })
    },
  }
}
