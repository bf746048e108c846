import { isPlainRecord } from '@/base/objects'
import type { LimitsTable } from '@/engine/files/instrument-file'
import { findProtocolFunction } from '@/engine/protocol/protocol'
import type { Instrument } from '@/instruments/objects/class-lookup'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import type { InstrumentSnapshot } from '../document/snapshot'
import { isCommandReady } from '../saving/instrument-access'

/**
 * One damaged reply during the connect leaves a whole section out of the instrument's settings, and the plan would show
 * defaults of ours in its place. So what is missing is asked for once more, and a plan that needs it is not saved.
 */

interface Sections {
  /** No plan is right without them. */
  essential: string[]
  /** Needed by some plans; not every unit has them. */
  occasional: string[]
}

const average = ['plan', 'avg', 'telemetryAvg']
const waves = ['burst', 'waveProcessing', 'waveTelemetry']

const sectionsByType: Partial<Record<string, Sections>> = {
  ondrel2: {
    essential: [...average, 'externalSensor'],
    occasional: [...waves, 'burstHR', 'avgZCell', 'inductiveModem'],
  },
  welm2: { essential: average, occasional: [...waves, 'telemetryBurst'] },
  veyra: { essential: average, occasional: [] },
  horizontalProfiler2D: { essential: average, occasional: [] },
  pellix2: {
    essential: ['plan', 'burst', 'velocity', 'ahrs', 'sync', 'externalSensorA', 'telemetryVelocity', 'telemetryAhrs'],
    occasional: ['echo'],
  },
}

type Settings = Pick<InstrumentSnapshot, 'type' | 'config' | 'limits'>

/** The sections that a plan reads and the instrument has not told. */
export function listMissingSections({ type, config, limits }: Settings): string[] {
  const { essential = [], occasional = [] } = sectionsByType[type] ?? {}
  return [...essential, ...occasional].filter(name => !holdsAnything(config[name]) || lacksLimits(limits, name))
}

/** Those of the missing sections without which a plan that writes `written` would be made up. */
export function selectNeededSections(
  type: string,
  missing: readonly string[],
  written: readonly string[] = [],
): string[] {
  return missing.filter(name => written.includes(name) || sectionsByType[type]?.essential.includes(name))
}

/** Connecting again doesn't help after a spectrum that was not stopped: no plan can hold the average that it leaves. */
export function describeMissingSections(names: readonly string[]): string {
  return `The instrument has not reported its settings for: ${names.join(', ')}. Connect to it again in command mode. If that doesn't help, press "Set defaults" under Maintenance > Reset.`
}

/** Asks once more for all that is missing. What fails again stays missing. */
export async function rereadMissingSections(instrument: Instrument): Promise<void> {
  if (!isCommandReady(instrument)) return
  const { type, config, limits } = instrument
  const missing = listMissingSections({ type, config: config.value, limits: limits.value })
  // The profiling ranges are limits without settings.
  for (const name of lacksLimits(limits.value, 'misc') ? [...missing, 'misc'] : missing) {
    const limitsName = limitsNameOf(name)
    if (!holdsAnything(limits.value[limitsName])) {
      const reply = await ask(instrument, limitsName, 'Limits')
      if (!reply) continue
      limits.value[limitsName] = reply as LimitsTable[string]
    }
    const reply = await ask(instrument, name)
    if (reply) config.value[name] = reply
  }
}

/** Firmware need not know every query for limits, but without those of the average no setting at all is taken over. */
function lacksLimits(limits: LimitsTable, section: string): boolean {
  const reported = limits[limitsNameOf(section)]
  return reported === undefined ? section === 'avg' : !holdsAnything(reported)
}

/** A reply of which only the OK arrived counts as a success, and tells nothing. */
const holdsAnything = (reply: unknown): reply is object => isPlainRecord(reply) && Object.keys(reply).length > 0

const limitsNameOf = (section: string) => (section === 'avgZCell' ? 'avgZcell' : section)

async function ask(instrument: OrvexInstrument, section: string, suffix = ''): Promise<object | undefined> {
  const query = findProtocolFunction(instrument.protocol, `get${section[0].toUpperCase()}${section.slice(1)}${suffix}`)
  const reply = query && (await instrument.executeCommand(query()).catch(() => undefined))
  return holdsAnything(reply) ? reply : undefined
}
