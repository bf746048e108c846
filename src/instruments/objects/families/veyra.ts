/*
 * Describes the Veyra family and derives its live and saved classes from the description. The
 * models table feeds both the list of known ids and the metas, so a model added there is known and
 * presented at once.
 */
import { veyraFamily } from '@/commands/families'
import { genericMeta, instrumentMetas } from '@/engine/files/instrument-meta'
import { veyraDataTypes, veyraRecordParser } from '@/records/lookup'
import { liveOrvex, virtualOrvex } from '../family-classes'
import type { InstrumentFamily } from '../instrument-family'

/**
 * A reported "Veyra1000 S2VC" is split first, and only "Veyra1000" is looked up here. Veyra333VM
 * is a known id even though its presentation is the generic one.
 */
const models = {
  Veyra55: instrumentMetas.Veyra55,
  Veyra100: instrumentMetas.Veyra100,
  'Veyra100-DW': instrumentMetas.Veyra100DW,
  'Veyra100-LADCP': instrumentMetas.Veyra100LADCP,
  Veyra250: instrumentMetas.Veyra250,
  Veyra333VM: genericMeta,
  Veyra500: instrumentMetas.Veyra500,
  'Veyra500-DW': instrumentMetas.Veyra500DW,
  Veyra1000: instrumentMetas.Veyra1000,
  'Veyra1000-DW': instrumentMetas.Veyra1000DW,
}

const veyra: InstrumentFamily = {
  commands: veyraFamily,
  fwFileType: 'orx',
  knownIds: Object.keys(models),
  idRegexp: [/^veyra/i],
  metaList: { Generic: genericMeta, ...models },
  stream: {
    dataTypes: veyraDataTypes,
    recordParser: veyraRecordParser,
    stores: {
      EchosounderDataV3: 1024,
      EchosounderRawData: 1024,
      SpectrumDataV3: 1024,
      DF20BottomTrackV1: 1024,
      DF20BottomTrackV9: 1024,
      StringData: 1024,
      VelocityDataV3: 1024,
    },
    refreshPeriodMs: 500,
  },
}

export class VeyraInstrument extends liveOrvex(veyra) {}
/**
 * The head id of the saved data is not copied to these instruments, unlike in the other families
 * that use virtualOrvex with its default.
 */
export class VirtualVeyraInstrument extends virtualOrvex(veyra, { keepsHeadId: false }) {}
