import { horizontalProfiler2DFamily, ondrel2Family, pellix2Family, veyraFamily, welm2Family } from '@/commands/families'
import { createProtocol, findProtocolFunction } from '@/engine/protocol/protocol'
import { bareOrWhole, setterOf } from '@/instruments/objects/configuration'
import type { InstrumentConfiguration } from './instrument-configuration'

const plannedFamilies = [ondrel2Family, welm2Family, veyraFamily, pellix2Family, horizontalProfiler2DFamily]

/** The plain command texts of a configuration. Fails for a value that the family's dictionary does not allow. */
export function getConfigurationCommands(
  configuration: InstrumentConfiguration | undefined,
  instrument: { type: string } | undefined,
): string[] {
  const family = plannedFamilies.find(({ family }) => family === instrument?.type)
  if (!configuration || !family) return []
  // Not the instrument's own, which makes sentences.
  const protocol = createProtocol(family)
  return Object.entries(configuration).flatMap(([name, section]) => {
    const set = findProtocolFunction(protocol, setterOf(name))
    if (set) return [String(set(bareOrWhole(section, set.parameterCount)).commandString)]
    console.warn(`This protocol does not have a function named ${setterOf(name)}`)
    return []
  })
}
