import type { CommandEntry, FamilyDefinition } from '@/commands/types'
import { createCommandGenerator, type CommandGenerator } from './generator'
import type { LimitMap, ParameterMap, ProtocolFunction } from './types'

/**
 * What can be said to an instrument family: one function per command of its dictionary, by the command's `apiName`, and
 * the two controls. Names that a family may lack have to be looked up with `findProtocolFunction`.
 */
export type Protocol = Pick<CommandGenerator, 'setLimit' | 'setNmea'> & {
  readonly [apiName: string]: ProtocolFunction
}

const platforms: readonly string[] = ['orvex', 'tessel']
const families: readonly string[] = [
  'veyra',
  'pellix',
  'dvl',
  'drussel',
  'ondrel2',
  'welm2',
  'welm',
  'ondrel',
  'pellix2',
  'horizontalProfiler2D',
  'dvl2',
]

export function createProtocol({ instrumentPlatform, family, functions }: FamilyDefinition): Protocol {
  if (!platforms.includes(instrumentPlatform)) throw new TypeError('Unknown instrument class')
  if (!families.includes(family)) throw new TypeError('Unknown instrument family')

  const { genFunction, setLimit, setNmea } = createCommandGenerator()
  // Without a prototype, since names from files and users are looked up here: "constructor" is no command.
  const protocol: Record<string, unknown> = Object.create(null)
  for (const entry of Object.values(functions)) {
    const { protocolLimits, parameterMap, requireList } = digestCommandEntry(entry)
    for (const subCommand of entry.subCommands) {
      const { apiName, commandType } = subCommand
      if (commandType === 'SETSPECIFIED' || commandType === 'LIST' || commandType === 'STREAM') {
        setLimit(apiName, protocolLimits)
      }
      protocol[apiName] = genFunction(instrumentPlatform, subCommand, parameterMap, requireList)
    }
  }
  return Object.assign(protocol, { setLimit, setNmea }) as Protocol
}

/** The command of that name, if the family has it; never one of the controls, whose names look like setters. */
export function findProtocolFunction(protocol: Protocol, apiName: string): ProtocolFunction | undefined {
  if (apiName === 'setLimit' || apiName === 'setNmea' || !Object.hasOwn(protocol, apiName)) return undefined
  return protocol[apiName]
}

/** What all commands of an entry share. */
export function digestCommandEntry({ parameters }: CommandEntry) {
  const protocolLimits: LimitMap = {}
  const parameterMap: ParameterMap = {}
  for (const { apiName, argument, type, tesselType, values, limit } of parameters) {
    if (limit) protocolLimits[apiName] = { limit }
    parameterMap[apiName] = { argument, apiType: type, tesselType, validValues: values }
  }
  const requireList = parameters.filter(({ required }) => required).map(({ apiName }) => apiName)
  return { protocolLimits, parameterMap, requireList }
}
