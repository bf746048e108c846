/*
 * Describes the Welm 2 family and derives its live and saved classes from the description, with
 * the models table as the one source of ids and metas.
 */
import { welm2Family } from '@/commands/families'
import { instrumentMetas } from '@/engine/files/instrument-meta'
import { welm2DataTypes, welm2RecordParser } from '@/records/lookup'
import { liveOrvex, virtualOrvex } from '../family-classes'
import { unwantedProfilerCommands, type InstrumentFamily } from '../instrument-family'

/**
 * The reported ids lack the 2 that the metas carry: "Welm400" leads to Welm2400.
 */
const models = {
  Welm400: instrumentMetas.Welm2400,
  Welm600: instrumentMetas.Welm2600,
  Welm1000: instrumentMetas.Welm21000,
}

/**
 * "Welm800" fits idRegexp without being in models, so it becomes "Generic" and is presented with
 * the meta of Welm400.
 */
const welm2: InstrumentFamily = {
  commands: welm2Family,
  fwFileType: 'orx',
  knownIds: Object.keys(models),
  idRegexp: [/^welm/i],
  metaList: { Generic: instrumentMetas.Welm2400, ...models },
  unwantedConfigCommands: unwantedProfilerCommands,
  stream: {
    dataTypes: welm2DataTypes,
    recordParser: welm2RecordParser,
    stores: {
      VelocityDataV3: 1024,
      SpectrumDataV3: 1024,
      WaveData: 1024,
      CurrentProfileDataV7: 1024,
      StringData: 1024,
    },
    refreshPeriodMs: 250,
  },
}

export class Welm2Instrument extends liveOrvex(welm2) {}
export class VirtualWelm2Instrument extends virtualOrvex(welm2) {}
