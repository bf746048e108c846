/*
 * Describes the DVL family once and derives from it both the class for a connected instrument and
 * the one for a saved file.
 */
import { dvlFamily } from '@/commands/families'
import { genericMeta } from '@/engine/files/instrument-meta'
import { dvlDataTypes, dvlRecordParser } from '@/records/lookup'
import { liveOrvex, virtualOrvex } from '../family-classes'
import type { InstrumentFamily } from '../instrument-family'

/**
 * Serves for exact matches and as the keys of `metaList`. An id that is missing here but begins
 * alike, such as `TavrelDVL_250`, still finds the class by pattern, as generic.
 */
const knownIds = ['TavrelDVL_1000', 'TavrelDVL_500', 'TavrelDVL_500m', 'TavrelDVL_333']

const dvl: InstrumentFamily = {
  commands: dvlFamily,
  fwFileType: 'ldr',
  knownIds,
  idRegexp: [/^tavreldvl/i],
  metaList: Object.fromEntries(['Generic', ...knownIds].map(id => [id, genericMeta])),
  stream: {
    dataTypes: dvlDataTypes,
    recordParser: dvlRecordParser,
    stores: { DF30AltimeterData: 1024, SpectrumDataV3: 1024, VelocityDataV3: 1024, DF21BottomTrack: 1024 },
    refreshPeriodMs: 500,
  },
}

export class DvlInstrument extends liveOrvex(dvl) {}
export class VirtualDvlInstrument extends virtualOrvex(dvl, { keepsHeadId: false }) {}
