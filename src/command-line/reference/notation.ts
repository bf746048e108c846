import type {
  CommandExample,
  CommandReferenceEntry,
  CommandScope,
  EntryNotes,
  FirstVersion,
  ParameterNotes,
} from '@/engine/protocol/command-reference'

/** The short forms in which the notes are written. */

export type NotesById = Readonly<Record<string, EntryNotes>>
type Paragraphs = string | readonly string[]
type CommandNotes = NonNullable<EntryNotes['commands']>[string]
type ParameterDetails = Omit<Exclude<ParameterNotes, string>, 'description'>

/** An entry is open to everybody and for command mode alone, unless `more` says otherwise. */
function inSection(sectionType: CommandReferenceEntry['sectionType'], usual: Partial<EntryNotes> = {}) {
  return (sortIndex: number, docName: string, description: Paragraphs, more: Partial<EntryNotes> = {}): EntryNotes => ({
    scope: ['COMMAND'],
    sectionType,
    sortIndex,
    docName,
    description: [description].flat(),
    ...usual,
    ...more,
  })
}

export const admin = { access: 'Admin' } as const
export const developer = { access: 'Developer' } as const

export const action = inSection('ACTION')
export const info = inSection('INFO')
export const configuration = inSection('CONFIGURATION')
export const production = inSection('PRODUCTION', admin)
export const calibration = inSection('CALIBRATION', admin)

/** Every mode but the bootloader. */
export const anyMode: readonly CommandScope[] = ['COMMAND', 'CONFIRMATION', 'MEASUREMENT', 'RETRIEVAL']

export const command = (description: string, ...exampleCommand: (string | CommandExample)[]): CommandNotes => ({
  description: [description],
  exampleCommand,
})
/** For a command whose description follows from its type. */
export const examples = (...exampleCommand: (string | CommandExample)[]): CommandNotes => ({ exampleCommand })
export const exchange = (line: string, ...out: string[]): CommandExample => ({ in: line, out })

export const real = (description: Paragraphs, unit?: string, more?: ParameterDetails): ParameterNotes => ({
  description,
  ...(unit && { unit }),
  ...more,
})
export const whole = (description: Paragraphs, unit?: string, more?: ParameterDetails) =>
  real(description, unit, { isInteger: true, ...more })

/** The values in the dictionary's order, each as its name and what it means. */
export const named = (
  description: Paragraphs,
  values: Record<string, string>,
  more?: ParameterDetails,
): ParameterNotes => ({
  description,
  valueNames: Object.keys(values),
  valueDescriptions: Object.values(values),
  ...more,
})
/** What the values mean, in the dictionary's order. */
export const choice = (
  description: Paragraphs,
  valueDescriptions: string[],
  more?: ParameterDetails,
): ParameterNotes => ({
  description,
  valueDescriptions,
  ...more,
})

/** M11, M12 and so on. */
export function matrix(size: number, describe = real): Record<string, ParameterNotes> {
  const places = [1, 2, 3, 4].slice(0, size)
  return Object.fromEntries(
    places.flatMap(row => places.map(column => [`M${row}${column}`, describe(`Row ${row}, column ${column}`)])),
  )
}

/** "2200.2" has a minor number. */
export function versions(list: string): FirstVersion[] {
  return list.split(' ').map(version => {
    const [major, minor] = version.split('.').map(Number)
    return minor === undefined ? { major } : { major, minor }
  })
}
