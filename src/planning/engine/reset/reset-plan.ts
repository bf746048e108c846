import { formatLocalDateTime } from '@/base/dates'
import { LedMode } from '@/instruments/planning-types/enumerations'
import { isPellixModel } from '@/instruments/planning-types/predicates'
import { defaultDeployment } from '../../document/deployment'
import { deepCopy } from '../../document/field'
import { configuredValue, hasAverageSupport, type InstrumentSnapshot } from '../../document/snapshot'
import type { EngineContext } from '../engine-context'
import { setSiteFromAltimeter } from '../wave-geometry'
import { initApplicationContext } from './application'
import { initAverageSettings } from './average'
import { initBatteries } from './batteries'
import { initBurstHrSettings, initBurstSettings } from './burst'
import { initEnvironmentContext } from './environment'
import { initInstrumentContext } from './instrument'
import { initWaveSettings } from './wave-processing'

const halfHourMs = 30 * 60 * 1000

/** Rebuilds the plan from the defaults and from what the instrument is set to. Later rules read what earlier ones set. */
export function resetPlan(context: EngineContext, isVirtual: boolean): void {
  restoreDefaults(context)
  initInstrumentContext(context, isVirtual)
  initApplicationContext(context)
  initEnvironmentContext(context)
  initAverageSettings(context)
  initBurstSettings(context, isVirtual)
  setSiteFromAltimeter(context)
  initBurstHrSettings(context)
  initWaveSettings(context)
  initDeploymentDefaults(context)
  initLength(context)
}

function restoreDefaults({ document }: EngineContext) {
  const defaults = deepCopy(defaultDeployment)
  document.context.instrument = defaults.context.instrument
  document.context.application = defaults.context.application
  document.settings = defaults.settings
  document.performance = defaults.performance
  // They were chosen for the start that was planned, whose time ends here too.
  document.name = defaults.name
  document.startNow = defaults.startNow
  document.syncClock = defaults.syncClock
  // The environment keeps its values, but not the choices that the instrument before this one took away.
  for (const name of ['orientation', 'mounting', 'geography'] as const) {
    document.context.environment[name].options = defaults.context.environment[name].options
  }
}

function initDeploymentDefaults({ document, snapshot }: EngineContext) {
  // A longer name would make a file name that the instrument refuses.
  document.name.value = (configuredName(snapshot) ?? document.name.value).slice(0, document.name.length)
  document.serialOutput.value = Boolean(configuredValue(snapshot, 'plan', 'serialOutputEnabled'))
  document.comments.value = ''
  document.customCommands.value = ''
  document.led.value = LedMode.ON24H
  document.time.value = formatLocalDateTime(new Date((Math.floor(Date.now() / halfHourMs) + 1) * halfHourMs))
}

/** A file that was named by a plan has the whole name behind its numbers: A001234006_Bay_2.odl. */
function configuredName(snapshot: InstrumentSnapshot): string | undefined {
  const filename = String(configuredValue(snapshot, 'plan', 'filename') ?? '')
  const planned = /^A\d{9,}_(.+)\.\w+$/.exec(filename)?.[1]
  if (planned || !hasAverageSupport(snapshot)) return planned
  return filename.split('.')[0].split('_').at(-1) || 'data'
}

function initLength(context: EngineContext) {
  const { instrument, length } = context.document.context
  length.value = isPellixModel(instrument) ? 1 : 30
  initBatteries(context)
}
