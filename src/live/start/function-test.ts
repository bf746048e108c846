import type { CommandRequest } from '@/engine/protocol/types'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { hasOpenLink, type Instrument, type LiveInstrument } from '@/instruments/objects/class-lookup'
import { explainFailure } from '@/instruments/objects/explain-failure'
import { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useOwedSettings, type BorrowedSettings } from '@/instruments/running-work/owed-settings'
import { profilerTypes } from '../records/profilers'

const typesWithFunctionTest = [...profilerTypes, 'pellix2']
const wholeConfiguration = { allConfiguration: true }

const interval = { failureText: 'Could not set measurement interval: ' }
const filename = { group: 'plan', standIn: { filename: '' }, failureText: 'Could not restore data filename: ' }
/** All else that a plan writes, in the order in which it is saved. What a model doesn't have is passed over. */
const plannedGroups = [
  ...['plan', 'externalSensor', 'softwareMetaData', 'inductiveModem', 'avg', 'telemetryAvg', 'avgZCell'],
  ...['burst', 'burstHR', 'telemetryBurst', 'waveProcessing', 'waveTelemetry'],
]
/** In the order in which they are given back. */
const borrowedFromProfiler: readonly BorrowedSettings[] = [
  { group: 'plan', standIn: { profileInterval: 1 }, ...interval },
  { group: 'avg', standIn: { averageInterval: 1, numPings: 1 }, ...interval },
  { group: 'plan', standIn: { serialOutputEnabled: true }, failureText: 'Could not set serial output: ' },
  { group: 'spectrumSettings', standIn: { enable: false }, failureText: 'Could not disable spectrum: ' },
  ...plannedGroups.map(group => ({ group, failureText: 'Could not restore the plan: ' })),
  filename,
]

/**
 * The commands that put an instrument into the standard test configuration, and back. A command that fails is reported
 * and the others are still sent; only the file name decides whether to go on.
 */
export function useFunctionTestConfig(instrument: Instrument | undefined) {
  if (!instrument) throw new Error('No instrument found to set params on')
  if (instrument.isVirtual) throw new Error('Not possible with virtual instrument')
  const live = requireTestable(instrument)
  const { protocol } = live
  const owed = useOwedSettings()
  // It is tested as it is set up: it has no intervals, and nothing of it needs saving.
  const isPellix = live.type === 'pellix2'

  const run = (build: () => CommandRequest, failureText: string) => runFunctionTestCommand(live, build, failureText)
  const setPlan = (values: object, failureText: string) => run(() => protocol.setPlan(values), failureText)

  /** False when the test can't be started. Fails when the settings to be given back can't be read. */
  async function setFunctionTestConfig(): Promise<boolean> {
    await owed.borrow(live, 'functionTest', isPellix ? [filename] : borrowedFromProfiler, { isSaved: !isPellix })
    if (!isPellix) await run(() => protocol.setDefault(wholeConfiguration), 'Could not set defaults: ')
    // Or the test's data would end up in the recorder.
    if (!(await setPlan({ filename: '' }, 'Could not clear data filename: '))) return false
    await markTest(live)
    if (isPellix) return true
    await run(() => protocol.setAvg({ averageInterval: 1, numPings: 1 }), interval.failureText)
    await setPlan({ profileInterval: 1 }, interval.failureText)
    return true
  }

  /** False when a command was not taken: it stays owed. */
  async function resetToInitialConfig(): Promise<boolean> {
    const notTaken = await owed.giveBack(live, 'functionTest')
    for (const { lead, reason, cause } of notTaken) {
      // The end of the link is told once, not by every command that is left.
      reportFailure(cause, LogMap.COMMAND_ERROR, lead + reason, hasOpenLink(live))
    }
    return notTaken.length === 0
  }

  return {
    setEnableSerialOutput: (enable: boolean) =>
      setPlan({ serialOutputEnabled: enable }, 'Could not set serial output: '),
    setEnableSpectrum: (enable: boolean) =>
      run(() => protocol.setSpectrumSettings({ enable }), 'Could not disable spectrum: '),
    setFunctionTestConfig,
    resetToInitialConfig,
  }
}

/** Any plan has a file name. */
export const markTest = (instrument: Instrument) =>
  useOwedSettings().mark(instrument, 'functionTest', { plan: { filename: '' } })

function requireTestable(instrument: LiveInstrument): OrvexInstrument {
  const isTestable = instrument instanceof OrvexInstrument && typesWithFunctionTest.includes(instrument.type)
  if (!isTestable) throw new Error('Protocol not found')
  return instrument
}

async function runFunctionTestCommand(instrument: LiveInstrument, build: () => CommandRequest, failureText: string) {
  try {
    await instrument.executeCommand(build())
    return true
  } catch (failure) {
    const message = failureText + (await explainFailure(instrument, failure))
    reportFailure(failure, LogMap.COMMAND_ERROR, message, hasOpenLink(instrument))
    return false
  }
}
