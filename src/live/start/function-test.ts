import type { Ref } from 'vue'
import type { Protocol } from '@/engine/protocol/protocol'
import type { CommandRequest } from '@/engine/protocol/types'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { hasOpenLink, type Instrument, type LiveInstrument } from '@/instruments/objects/class-lookup'
import { explainFailure } from '@/instruments/objects/explain-failure'
import { useOwedSettings } from '@/instruments/running-work/owed-settings'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { profilerTypes } from '../records/profilers'
import { readInitialInstrumentConfig, type InitialInstrumentConfig } from './initial-config'

const typesWithFunctionTest = [...profilerTypes, 'pellix2']
const wholeConfiguration = { allConfiguration: true }
const intervalFailure = 'Could not set measurement interval: '

/**
 * The commands that put an instrument into the standard test configuration, and back. A command that fails is reported
 * and the others are still sent; only the file name decides whether to go on.
 */
export function useFunctionTestConfig(instrument: Instrument | undefined) {
  if (!instrument) throw new Error('No instrument found to set params on')
  if (instrument.isVirtual) throw new Error('Not possible with virtual instrument')
  const protocol = getInstrumentProtocol(instrument)
  // It is tested as it is set up: it has no intervals, and nothing of it needs saving.
  const isPellix = instrument.type === 'pellix2'

  let isAllTaken = true
  const run = async (build: () => CommandRequest, failureText: string) => {
    const isTaken = await runFunctionTestCommand(instrument, build, failureText)
    isAllTaken &&= isTaken
    return isTaken
  }
  const setPlan = (values: object, failureText: string) => run(() => protocol.setPlan(values), failureText)
  const setAverage = (averageInterval?: number, numPings?: number) =>
    run(() => protocol.setAvg({ averageInterval, numPings }), intervalFailure)
  const setEnableSerialOutput = (enable: boolean) =>
    setPlan({ serialOutputEnabled: enable }, 'Could not set serial output: ')
  const setEnableSpectrum = (enable: boolean) =>
    run(() => protocol.setSpectrumSettings({ enable }), 'Could not disable spectrum: ')

  /** False when the test can't be started. */
  async function setFunctionTestConfig(initial: InitialInstrumentConfig | undefined, isAltered: Ref<boolean>) {
    if (!initial) return false
    if (!isPellix) await run(() => protocol.setDefault(wholeConfiguration), 'Could not set defaults: ')
    // Or the test's data would end up in the recorder.
    if (!(await setPlan({ filename: '' }, 'Could not clear data filename: '))) return false
    isAltered.value = true
    if (isPellix) return true
    if (hasAverage(initial)) await setAverage(1, 1)
    if (initial.measurementInterval !== undefined) await setPlan({ profileInterval: 1 }, intervalFailure)
    return true
  }

  /** What `initial` doesn't hold keeps the factory default that the test gave it. False when a command was not taken. */
  async function resetToInitialConfig(initial: InitialInstrumentConfig | undefined, isAltered: Ref<boolean>) {
    if (!initial || !isAltered.value) return true
    isAllTaken = true
    const { filename, measurementInterval } = initial
    if (!isPellix) {
      if (measurementInterval !== undefined) await setPlan({ profileInterval: measurementInterval }, intervalFailure)
      if (hasAverage(initial)) await setAverage(initial.averageInterval, initial.numberOfPings)
      if (!initial.isSerialOutputEnabled) await setEnableSerialOutput(false)
      await setEnableSpectrum(initial.isSpectrumEnabled)
    }
    // Saved without its file name, the instrument would record nothing when it is deployed.
    if (filename !== undefined && !(await setPlan({ filename }, 'Could not restore data filename: '))) return false
    if (!isPellix) await run(() => protocol.saveSettings(wholeConfiguration), 'Could not save settings: ')
    isAltered.value = false
    return isAllTaken
  }

  return { setEnableSerialOutput, setEnableSpectrum, setFunctionTestConfig, resetToInitialConfig }
}

/** The settings from before a function test that is not undone yet. */
export const findOwedConfig = (instrument: Instrument) =>
  useOwedSettings().find<InitialInstrumentConfig>(instrument, 'functionTest')

/** Any plan has a file name. The link may have gone halfway through the test's start or its undoing. */
export function isSetForTest(instrument: LiveInstrument): boolean {
  const { filename, measurementInterval = 1, averageInterval } = readInitialInstrumentConfig(instrument)
  const isIntervalBack = measurementInterval === findOwedConfig(instrument)?.measurementInterval
  return filename === '' && (measurementInterval === 1 || averageInterval === 1 || isIntervalBack)
}

/** After a function test: the instrument object doesn't know what its defaults changed, and plans are made of that. */
export async function rereadSettings(instrument: LiveInstrument): Promise<void> {
  if (instrument.type === 'pellix2' || !hasOpenLink(instrument)) return
  try {
    await useInstrumentStore().updateInstrument()
  } catch (failure) {
    reportFailure(failure, LogMap.INSTRUMENT_UPDATE_FAILED, 'Updating instrument failed')
  }
}

function getInstrumentProtocol(instrument: Instrument): Protocol {
  if (!typesWithFunctionTest.includes(instrument.type)) throw new Error('Protocol not found')
  return instrument.protocol
}

async function runFunctionTestCommand(instrument: LiveInstrument, build: () => CommandRequest, failureText: string) {
  try {
    await instrument.executeCommand(build())
    return true
  } catch (failure) {
    const message = failureText + (await explainFailure(instrument, failure))
    // The end of the link is told once, not by every command that is left.
    reportFailure(failure, LogMap.COMMAND_ERROR, message, hasOpenLink(instrument))
    return false
  }
}

function hasAverage({ averageInterval, numberOfPings }: InitialInstrumentConfig): boolean {
  return averageInterval !== undefined || numberOfPings !== undefined
}
