import type { FamilyDefinition } from '@/commands/types'
import type { FirmwareFileType } from '@/engine/firmware/firmware-file'
import type { InstrumentMeta } from '@/engine/files/instrument-meta'
import type { RecordParser, RecordTypes } from '@/records/framing'

/** What tells one instrument family from another; live instruments and their virtual twins share it. */
export interface InstrumentFamily {
  /** What can be said to the instruments. Its family id is their `type`. */
  readonly commands: FamilyDefinition
  readonly fwFileType: FirmwareFileType
  /** Model ids, exactly as the instruments report them. */
  readonly knownIds: readonly string[]
  /** Other ids that belong to the family; their instruments are built as "Generic". */
  readonly idRegexp: readonly RegExp[]
  /** Model id, or "Generic", to its presentation. */
  readonly metaList: Readonly<Record<string, InstrumentMeta>>
  /** Protocol functions that no refresh calls, though their names say that they read something. */
  readonly unwantedConfigCommands?: readonly string[]
  readonly stream: RecordStream
}

/** The records that a measuring instrument sends. */
interface RecordStream {
  readonly dataTypes: RecordTypes
  readonly recordParser: RecordParser
  /** Class name to the number of records kept. Records of other classes are dropped. */
  readonly stores: Readonly<Record<string, number>>
  readonly refreshPeriodMs: number
}

/** Only models of the family's list have a class of their own: whoever found another one asks for "Generic". */
export function assertKnownId(id: string, { knownIds }: Pick<InstrumentFamily, 'knownIds'>) {
  if (id !== 'Generic' && !knownIds.includes(id)) {
    throw new Error(`This id: ${id} is not known, use 'Generic' instead`)
  }
}

export const unwantedProfilerCommands = [
  'getTrigger1Limits',
  'getSpectrumSetting1Limits',
  'getAcceleRotMatrix',
  'readHeadFile',
  'readImpedanceCableCouplerTest',
  'getNetworkTimeSync',
  'readConfiguration',
]
