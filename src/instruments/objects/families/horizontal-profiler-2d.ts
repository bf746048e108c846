/*
 * Ties two horizontal profiler models to their commands, records and metas, and makes the live and
 * the saved class from that one descriptor.
 */
import { horizontalProfiler2DFamily } from '@/commands/families'
import { instrumentMetas } from '@/engine/files/instrument-meta'
import { horizontalProfiler2DDataTypes, horizontalProfiler2DRecordParser } from '@/records/lookup'
import { liveOrvex, virtualOrvex } from '../family-classes'
import { unwantedProfilerCommands, type InstrumentFamily } from '../instrument-family'

/**
 * The keys are compared whole with the reported id, so case and spaces count. An id such as `2D
 * 600` is not caught by the pattern below either, as it doesn't begin with "welm".
 */
const models = {
  '2D 400': instrumentMetas.HorizontalProfiler2D400,
  '2D Horizontal Profiler 1 MHz': instrumentMetas.HorizontalProfiler2D1000,
}

const horizontalProfiler2D: InstrumentFamily = {
  commands: horizontalProfiler2DFamily,
  fwFileType: 'orx',
  knownIds: Object.keys(models),
  // Welm2 instruments match it as well, and are looked up first: only the known ids lead here.
  idRegexp: [/^welm/i],
  metaList: { Generic: instrumentMetas.HorizontalProfiler2D400, ...models },
  unwantedConfigCommands: unwantedProfilerCommands,
  stream: {
    dataTypes: horizontalProfiler2DDataTypes,
    recordParser: horizontalProfiler2DRecordParser,
    stores: { VelocityDataV3: 1024, SpectrumDataV3: 1024, CurrentProfileDataV7: 1024, StringData: 1024 },
    refreshPeriodMs: 500,
  },
}

export class HorizontalProfiler2DInstrument extends liveOrvex(horizontalProfiler2D) {}
export class VirtualHorizontalProfiler2DInstrument extends virtualOrvex(horizontalProfiler2D) {}
