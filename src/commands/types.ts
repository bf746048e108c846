/** The shapes of a command dictionary: what may be said to an instrument family, as plain read-only data. */

export type InstrumentPlatform = 'orvex' | 'tessel'

export type FamilyId =
  'veyra' | 'ondrel2' | 'welm2' | 'pellix2' | 'horizontalProfiler2D' | 'dvl' | 'drussel' | 'pellix' | 'welm' | 'ondrel'

export type CommandType =
  'ACTION' | 'SET' | 'SETSPECIFIED' | 'READ' | 'LIST' | 'STREAM' | 'GETSPECIFIED' | 'GETSPECIFIEDLIMIT'

export type ParameterType = 'number' | 'boolean' | 'string' | 'values' | 'void' | 'static' | 'Date' | 'Uint8Array'

/** Binary width of a first-generation numeric argument. */
export type TesselFieldType = 'BYTE' | 'WORD' | 'DWORD' | 'BCD'

export type ResponseParserKind =
  | 'numberOK'
  | 'stringOK'
  | 'voidOK'
  | 'dateOK'
  | 'multipleValuesOK'
  | 'multipleLinesValuesOK'
  | 'multipleLinesStringOK'
  | 'listFilesOK'
  | 'listFilesDrusselOK'
  | 'streamFilesOK'
  | 'readLogOK'
  | 'Uint8ArrayOK'
  | 'voidACK'
  | 'stringACK'
  | 'dateACK'
  | 'byteACK'
  | 'wordACK'
  | 'dwordACK'
  | 'Uint8ArrayACK'

export type ParameterValue = number | string

/** One end may be absent: then it is open. Numeric limits have number ends, character limits one-character texts. */
export interface LimitRange {
  readonly min?: ParameterValue
  readonly max?: ParameterValue
}

export interface ParameterLimit {
  readonly ranges?: readonly LimitRange[]
  /** Values accepted outside the ranges; in a character limit further allowed characters. */
  readonly values?: readonly ParameterValue[]
  readonly isCharLimit?: boolean
  /** Largest number of characters. */
  readonly length?: number
}

export interface CommandParameter {
  /** Key of the argument in calls and of the field in replies. */
  readonly apiName: string
  /** Name on the wire. */
  readonly argument: string
  readonly type: ParameterType
  /** Allowed values; for `static` the one fixed value. */
  readonly values?: readonly ParameterValue[]
  readonly limit?: ParameterLimit
  readonly required?: true
  readonly tesselType?: TesselFieldType
}

export interface SubCommand {
  /** Name of the generated protocol function. */
  readonly apiName: string
  /** Keyword on the wire. */
  readonly command: string
  readonly commandType: CommandType
  readonly responseParser: ResponseParserKind
  /** Payload length of a fixed-length binary reply. */
  readonly byteLength?: number
  /** Sent as the bare bytes of the keyword, acknowledged in binary. */
  readonly binType?: true
  readonly delay?: number
  readonly timeout?: number
}

export interface CommandEntry {
  readonly subCommands: readonly SubCommand[]
  /** Shared by all sub-commands; the order is that of the values in a plain reply. */
  readonly parameters: readonly CommandParameter[]
}

export interface FamilyDefinition {
  readonly instrumentPlatform: InstrumentPlatform
  readonly family: FamilyId
  readonly variant: 'generic'
  readonly functions: Readonly<Record<string, CommandEntry>>
}
