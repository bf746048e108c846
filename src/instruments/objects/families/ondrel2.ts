/*
 * Describes the Ondrel2 family by its models, commands and records, and derives the live and the
 * saved class from that description. The live class adds one inquiry of its own, which gets its
 * connection check at the end.
 */
import { ondrel2Family } from '@/commands/families'
import { instrumentMetas } from '@/engine/files/instrument-meta'
import { guardOperations, requireConnected } from '@/engine/guards'
import { ondrel2DataTypes, ondrel2RecordParser } from '@/records/lookup'
import { liveOrvex, virtualOrvex } from '../family-classes'
import { unwantedProfilerCommands, type InstrumentFamily } from '../instrument-family'

/**
 * Adding a model here extends both `knownIds` and `metaList`. An id that is no key but begins with
 * "ondrel" in any case, say `Ondrel Profiler 3 MHz`, is found by pattern as generic.
 */
const models = {
  'Ondrel Current Meter 2 MHz': instrumentMetas.Ondrel2CM2000,
  'Ondrel Deep Water 2 MHz': instrumentMetas.Ondrel2DW2000,
  'Ondrel Profiler 400 kHz': instrumentMetas.Ondrel2Profiler400,
  'Ondrel Profiler 600 kHz': instrumentMetas.Ondrel2Profiler600,
  'Ondrel Profiler 1 MHz': instrumentMetas.Ondrel2Profiler1000,
  'Ondrel Profiler 2 MHz': instrumentMetas.Ondrel2Profiler2000,
  'Ondrel Profiler Z-Cell 400 kHz': instrumentMetas.Ondrel2ZCell400,
  'Ondrel Profiler Z-Cell 600 kHz': instrumentMetas.Ondrel2ZCell600,
  'Ondrel Profiler Z-Cell 1 MHz': instrumentMetas.Ondrel2ZCell1000,
}

const ondrel2: InstrumentFamily = {
  commands: ondrel2Family,
  fwFileType: 'ldr',
  knownIds: Object.keys(models),
  idRegexp: [/^ondrel/i],
  metaList: { Generic: instrumentMetas.Ondrel2CM2000, ...models },
  unwantedConfigCommands: unwantedProfilerCommands,
  stream: {
    dataTypes: ondrel2DataTypes,
    recordParser: ondrel2RecordParser,
    stores: { VelocityDataV3: 1024, CurrentProfileDataV7: 1024, SpectrumDataV3: 1024, StringData: 1024 },
    refreshPeriodMs: 500,
  },
}

export class Ondrel2Instrument extends liveOrvex(ondrel2) {
  /** The highest pressure that the built-in sensor can measure. */
  async getDepthRating(): Promise<number> {
    // The argument names the one value wanted from the sensor's information, and the reply carries
    // it under the same name.
    const reply = await this.executeCommand(this.protocol.getPressureSensorInfo({ maxPressure: true }))
    return (reply as { maxPressure: number }).maxPressure
  }
}

export class VirtualOndrel2Instrument extends virtualOrvex(ondrel2) {}

// The method is declared in this subclass, so the guard lists of the base class don't name it.
guardOperations(Ondrel2Instrument, [requireConnected], ['getDepthRating'])
