import type { CommandEntry, CommandParameter, CommandType, ParameterLimit, ParameterValue } from '@/commands/types'

/** Documentation of commands, for people. What the dictionary knows is taken from there, never written twice. */

export type CommandScope = 'COMMAND' | 'CONFIRMATION' | 'MEASUREMENT' | 'RETRIEVAL' | 'BOOTLOADER'
export type CommandAccess = 'User' | 'Admin' | 'Developer'
type ReferenceType = 'integer' | 'float' | 'string' | 'boolean' | 'void' | 'Date' | 'values' | 'enum' | 'static'

/** The first firmware that something is true of; without a minor number, the first of that major one. */
export interface FirstVersion {
  readonly major: number
  readonly minor?: number
}

export interface CommandReferenceEntry {
  /** Name of the dictionary's entry. */
  readonly id: string
  /** Instrument modes that accept the commands. */
  readonly scope: readonly CommandScope[] | 'ALL'
  /** Absent: open to everybody. */
  readonly access?: CommandAccess
  readonly docOnly?: boolean
  readonly developmentState?: 'Complete' | 'Testing' | 'Mock' | 'NotImplemented'
  /** Place within the section. */
  readonly sortIndex: number
  readonly docName: string
  readonly sectionType: 'ACTION' | 'INFO' | 'CONFIGURATION' | 'PRODUCTION' | 'CALIBRATION'
  readonly description: readonly string[]
  readonly note?: readonly string[]
  readonly descriptionCommand?: readonly string[]
  readonly validFwVersion?: readonly FirstVersion[]
  /** By keyword. */
  readonly commands: Readonly<Record<string, CommandReference>>
  /** By name on the wire. */
  readonly parametersDef?: Readonly<Record<string, ParameterReference>>
}

export interface CommandReference {
  readonly apiName: string
  readonly commandType: CommandType
  readonly description: readonly string[]
  readonly sortIndex: number
  readonly exampleAPI: readonly string[]
  readonly exampleCommand: readonly (string | CommandExample)[]
  /** Further keywords that the instrument accepts. */
  readonly commandAlias?: readonly string[]
}

export interface CommandExample {
  readonly in: string
  readonly out: readonly string[]
  readonly description?: string
}

export interface ParameterReference {
  readonly apiName: string
  readonly type: ReferenceType
  readonly description: readonly string[]
  readonly descriptionCommand?: readonly string[]
  readonly unit?: string
  readonly required?: boolean
  readonly defaultValue?: ParameterValue
  readonly access?: CommandAccess
  readonly limit?: ParameterLimit
  readonly valuesDef?: readonly ValueReference[]
  readonly validFwVersion?: readonly FirstVersion[]
  readonly deprecated?: readonly FirstVersion[]
}

export interface ValueReference {
  readonly value: ParameterValue
  readonly enumValue?: string
  readonly description?: string
}

type DerivedOfParameter = 'apiName' | 'type' | 'description' | 'required' | 'limit' | 'valuesDef'

/** What the dictionary can't tell about a parameter; a text alone is its description. */
export type ParameterNotes =
  | string
  | (Omit<ParameterReference, DerivedOfParameter> & {
      readonly description: string | readonly string[]
      /** The number has no fraction. */
      readonly isInteger?: true
      /** Offers no more than these of the dictionary's values. */
      readonly onlyValues?: readonly ParameterValue[]
      /** Names of the offered values, in the dictionary's order. */
      readonly valueNames?: readonly string[]
      /** What the offered values mean, in the same order. */
      readonly valueDescriptions?: readonly string[]
    })

type DerivedOfCommand = 'apiName' | 'commandType'

/** What the dictionary can't tell about an entry. */
export type EntryNotes = Omit<CommandReferenceEntry, 'id' | 'commands' | 'parametersDef'> & {
  readonly commands?: Readonly<Record<string, Partial<Omit<CommandReference, DerivedOfCommand>>>>
  /** By name on the wire; those that the dictionary's entry lacks are passed over. */
  readonly parameters?: Readonly<Record<string, ParameterNotes>>
  /** Arguments of the dictionary that the reference does not offer. */
  readonly leftOut?: readonly string[]
}

/** Joins an entry of the dictionary with its notes. */
export function describeEntry(id: string, entry: CommandEntry, notes: EntryNotes): CommandReferenceEntry {
  const { commands = {}, parameters = {}, leftOut = [], ...documentation } = notes
  const isGroup = entry.subCommands.length > 1
  return {
    id,
    ...documentation,
    commands: Object.fromEntries(
      entry.subCommands.map(({ apiName, command, commandType }) => {
        // A query without arguments is an example that holds for every instrument.
        const isQuery = commandType.startsWith('GET') || commandType === 'READ'
        const purpose = isGroup && purposes[commandType]
        const derived: CommandReference = {
          apiName,
          commandType,
          description: purpose ? [purpose] : notes.description,
          sortIndex: sortIndexes[commandType] ?? 10,
          exampleAPI: isQuery ? [`${apiName}()`] : [],
          exampleCommand: isQuery ? [command] : [],
        }
        return [command, { ...derived, ...commands[command] }]
      }),
    ),
    parametersDef: Object.fromEntries(
      entry.parameters
        .filter(({ argument }) => !leftOut.includes(argument))
        .map(parameter => [parameter.argument, describeParameter(parameter, parameters[parameter.argument])]),
    ),
  }
}

const purposes: Partial<Record<CommandType, string>> = {
  SETSPECIFIED: 'Writes the given values.',
  GETSPECIFIED: 'Reads the named values, or all.',
  READ: 'Reads all values.',
  GETSPECIFIEDLIMIT: 'Reads which values the instrument accepts.',
}

const sortIndexes: Partial<Record<CommandType, number>> = { GETSPECIFIED: 20, READ: 20, GETSPECIFIEDLIMIT: 30 }

function describeParameter(parameter: CommandParameter, notes: ParameterNotes = ''): ParameterReference {
  const { apiName, limit, required } = parameter
  const { description, isInteger, onlyValues, valueNames, valueDescriptions, ...more } =
    typeof notes === 'string' ? { description: notes } : notes
  const values = parameter.values?.filter(value => onlyValues?.includes(value) ?? true)
  return {
    apiName,
    type: referenceType(parameter, isInteger, valueNames !== undefined),
    description: [description].flat(),
    ...more,
    ...(required && { required }),
    ...(limit && { limit }),
    ...(values && {
      valuesDef: values.map((value, i) => ({
        value,
        ...(valueNames && { enumValue: valueNames[i] }),
        ...(valueDescriptions && { description: valueDescriptions[i] }),
      })),
    }),
  }
}

function referenceType({ type, values }: CommandParameter, isInteger = false, isNamed: boolean): ReferenceType {
  // A flag with a list of values takes 0 and 1, and refuses false and true.
  if (type === 'boolean' && values) return 'values'
  if (type === 'number') return isInteger ? 'integer' : 'float'
  if (type === 'values') return isNamed ? 'enum' : 'values'
  // Raw bytes travel only to first-generation instruments, which have no reference.
  return type === 'Uint8Array' ? 'string' : type
}
