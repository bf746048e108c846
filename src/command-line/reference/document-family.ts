import type { CommandEntry, CommandType, FamilyDefinition } from '@/commands/types'
import { describeEntry, type CommandReferenceEntry, type EntryNotes } from '@/engine/protocol/command-reference'
import type { NotesById } from './notation'

/** One entry for each of the dictionary's, in its order. Texts that the notes don't give are made from the names. */
export function documentFamily({ functions }: FamilyDefinition, notes: NotesById): readonly CommandReferenceEntry[] {
  // One without notes is left out: a new command in the dictionary must not take the whole command line down.
  return Object.entries(functions)
    .filter(([id]) => id in notes)
    .map(([id, entry]) => describeEntry(id, entry, completeNotes(entry, notes[id])))
}

const verbs: Partial<Record<CommandType, string>> = { SETSPECIFIED: 'Set', GETSPECIFIEDLIMIT: 'Get limits for' }

/** By `apiName`, where all families agree. */
const units: Partial<Record<string, string>> = {
  blankingDistance: 'm',
  cellSize: 'm',
  powerLevel: 'dB',
  pressureOffset: 'dBar',
  salinity: 'ppt',
  soundVelocity: 'm/s',
  velocityRange: 'm/s',
}

function completeNotes({ subCommands, parameters }: CommandEntry, notes: EntryNotes): EntryNotes {
  const subject = notes.docName.replace(/^[A-Z](?=[a-z])/, letter => letter.toLowerCase())
  // Calibrations are documented without examples, but for those of their notes.
  const examples = notes.sectionType === 'CALIBRATION' && { exampleCommand: [], exampleAPI: [] }
  const commands = subCommands.map(({ command, commandType }) => {
    const verb = command.endsWith('LIM') ? verbs.GETSPECIFIEDLIMIT : (verbs[commandType] ?? 'Get')
    return [
      command,
      {
        ...examples,
        ...(subCommands.length > 1 && { description: [`${verb} ${subject}`] }),
        ...notes.commands?.[command],
      },
    ]
  })
  const labels = parameters.map(({ argument, apiName, type }) => {
    const unit = type === 'number' && units[apiName]
    return [argument, { description: toLabel(apiName), ...(unit && { unit }) }]
  })
  return {
    ...notes,
    commands: Object.fromEntries(commands),
    parameters: { ...Object.fromEntries(labels), ...notes.parameters },
  }
}

/** "boardIMUVariant" becomes "Board IMU variant". */
function toLabel(apiName: string): string {
  const words = apiName.match(/[A-Z]+(?![a-z])|[A-Z]?[a-z]+|\d+(?:V\d*)?/g) ?? []
  const label = words.map(word => (/^[A-Z][a-z]/.test(word) ? word.toLowerCase() : word)).join(' ')
  return label[0].toUpperCase() + label.slice(1)
}
