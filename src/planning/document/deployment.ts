import { LedMode } from '@/instruments/planning-types/enumerations'
import { makeDefaultContext } from './default-context'
import { makeDefaultPerformance } from './default-performance'
import { makeDefaultSettings } from './default-settings'
import { fieldsUnder } from './field-notation'

export type SoftwareMode = 'user' | 'advanced' | 'developer'

export const planningSteps = ['hardware', 'application', 'environment', 'measurements', 'telemetry', 'deploy'] as const
export type PlanningStep = (typeof planningSteps)[number]

/** The result of the inductive modem's line check. */
export interface InductiveModemImpedance {
  OpenTestStatus: string
  OpenTestZ: number
  ClosedTestStatus: string
  ClosedTestZ: number
}

/** When, where and by what the plan was saved. The only part of the document with plain values. */
interface DeploymentInfo {
  /** The self-hash in a deployment file; empty everywhere else. */
  hash: string
  time: string
  timeLocal: string
  timeZone: string
  /** In minutes, positive west of Greenwich. */
  timeZoneOffset: number
  swVersion: string
  swMode: SoftwareMode
  connectionType: string
  inductiveModemImpedance: InductiveModemImpedance
}

/** The plan being edited. The order of its members is the order in deployment files, and feeds their hash. */
export type Deployment = ReturnType<typeof makeDefaultDeployment>

export type InstrumentGroup = Deployment['context']['instrument']
export type ApplicationGroup = Deployment['context']['application']
export type AverageSettings = Deployment['settings']['average']
export type BurstSettings = Deployment['settings']['burst']
export type BurstHrSettings = Deployment['settings']['burstHR']
export type WaveProcessingSettings = Deployment['settings']['waveProcessing']
export type EchosounderSettings = Deployment['settings']['echosounder']
export type PerformanceSection = Deployment['performance']

/** Where every plan starts. Nobody changes it: take a `deepCopy`. */
export const defaultDeployment: Deployment = makeDefaultDeployment(new Date())

/** The members of `info` that tell a moment. */
export function describeMoment(now: Date) {
  return {
    time: now.toISOString(),
    timeLocal: now.toLocaleString('en-GB'),
    timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    timeZoneOffset: now.getTimezoneOffset(),
  }
}

const ledWords: Partial<Record<string, string>> = { [LedMode.ON]: 'ON', [LedMode.ON24H]: 'ON24H' }

/** The planned "LED status" as the instrument is told it. */
export const ledWordOf = ({ led }: Deployment): string => ledWords[led.value] ?? 'OFF'

function makeDefaultDeployment(now: Date) {
  const { field, popup, checkbox, select } = fieldsUnder('')
  const info: DeploymentInfo = {
    hash: '',
    ...describeMoment(now),
    swVersion: '',
    swMode: 'user',
    connectionType: 'UART',
    inductiveModemImpedance: { OpenTestStatus: 'UNKNOWN', OpenTestZ: 0, ClosedTestStatus: 'UNKNOWN', ClosedTestZ: 0 },
  }
  return {
    info,
    context: makeDefaultContext(),
    settings: makeDefaultSettings(),
    name: popup('name', 'Untitled', { length: 11, mask: 'NNNNNNNNNNN' }),
    comments: popup('comments', '', { length: 512 }),
    /** Instrument commands, one per line. */
    customCommands: popup('customCommands', ''),
    led: select('led', LedMode.OFF, Object.values(LedMode)),
    syncClock: checkbox('syncClock', true, { tooltip: 'tooltips.syncClock' }),
    useUTC: checkbox('useUTC', true, { tooltip: 'tooltips.useUTC' }),
    startNow: checkbox('startNow', true, { tooltip: 'tooltips.startNow' }),
    /** The planned start; local "YYYY-MM-DD HH:mm:ss" once the engine has set it. */
    time: field('timeLocal', now.toLocaleString(), { control: 'date' }),
    serialOutput: checkbox('serialOutput', false, { tooltip: 'tooltips.serialOutput' }),
    performance: makeDefaultPerformance(),
  }
}
