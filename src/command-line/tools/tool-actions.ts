import { commandLineTool, LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { mayLeave } from '@/instruments/running-work/may-leave'
import { useOwedSettings } from '@/instruments/running-work/owed-settings'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { useConnectionStore } from '@/instruments/stores/connection-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { useCommandLineToolStore } from '../command-line-tool-store'
import { wrapTypedLine } from './input-line'

// None of these fails: the user has been told. A line that the instrument refuses or leaves unanswered is no failure
// here, for the transcript shows it.

const replyTimeoutMs = 8000
const changesSettings = /set/i
const changesIdentity = /wbsn/i

/** Sends the input line: through the instrument if one is identified, otherwise as it is. */
export async function executeLine(): Promise<void> {
  const store = useCommandLineToolStore()
  const text = store.command
  // On a network link for the command line alone the user logs in by hand.
  const isSecret = commandLineTool.loginStep.value !== undefined
  if (!isSecret) store.addCommandToHistory()
  if (!store.isEnabled) return
  store.working = true
  store.instrumentNeedsUpdating = changesSettings.test(text)
  store.instrumentNeedsReconnect = changesIdentity.test(text)
  try {
    const isSent = await (useInstrumentStore().family === 'ORVEX' ? sendToInstrument(text) : sendPlain(text, isSecret))
    // The user may have begun the next line while the reply was awaited.
    if (isSent && store.command === text) store.command = ''
  } finally {
    store.working = false
  }
}

export async function runScript(script: string): Promise<void> {
  const store = useCommandLineToolStore()
  const instrument = findScriptRunner()
  if (!script || !instrument) return
  try {
    await useRunningWork().run({ name: 'script', needs: 'instrument' }, async () => {
      await sendLines(instrument, script, useConnectionStore().skipBreak)
      store.instrumentNeedsUpdating = true
      store.instrumentNeedsReconnect = changesIdentity.test(script)
    })
  } catch (failure) {
    reportFailure(failure, LogMap.COMMAND_ERROR, 'Running script failed')
  }
}

/** Reads the instrument anew. */
export async function refreshSettings(): Promise<void> {
  const store = useCommandLineToolStore()
  if (!store.instrumentNeedsUpdating) return
  await useRunningWork().run({ name: 'settings', needs: 'instrument', isBrief: true }, async () => {
    try {
      await useInstrumentStore().updateInstrument()
    } catch (failure) {
      reportFailure(failure, LogMap.INSTRUMENT_UPDATE_FAILED, 'Updating instrument failed')
    }
    store.instrumentNeedsUpdating = false
  })
}

/** Ends the link; the user connects again on the connection page. */
export async function disconnectForReconnect(): Promise<void> {
  const store = useCommandLineToolStore()
  if (!store.instrumentNeedsReconnect || !(await mayLeave('link'))) return
  try {
    await useInstrumentStore().disconnect()
    store.instrumentNeedsReconnect = false
  } catch (failure) {
    reportFailure(failure, LogMap.INSTRUMENT_DISCONNECT_FAILED, 'Failed to disconnect instrument')
  }
  store.instrumentNeedsUpdating = false
}

async function sendToInstrument(text: string): Promise<boolean> {
  const line = useCommandLineToolStore().useNMEA ? wrapTypedLine(text) : text
  const instrument = findScriptRunner()
  if (!line || !instrument) return false
  try {
    await sendLines(instrument, line, true)
    return true
  } catch (failure) {
    const query = instrument.type === 'pellix2' ? 'READERROR' : 'GETERROR'
    reportFailure(failure, LogMap.COMMAND_ERROR, `Executing orvex command failed. Try ${query} to find out why.`)
    return false
  }
}

async function sendLines(instrument: ScriptRunner, text: string, skipWakeUp: boolean): Promise<void> {
  // A way out would otherwise undo a failed test over what was set by hand since.
  const follow = (line: string) => void useOwedSettings().followLine(instrument, line)
  await instrument.runScript(text, skipWakeUp, replyTimeoutMs, follow)
}

async function sendPlain(text: string, masked: boolean): Promise<boolean> {
  try {
    await useConnectionStore().device.writeText(`${text}\r\n`, undefined, { masked })
    return true
  } catch (failure) {
    reportFailure(failure, LogMap.COMMAND_ERROR, 'Executing command failed. Try GETERROR/READERROR to find out why.')
    return false
  }
}

type ScriptRunner = NonNullable<ReturnType<typeof findScriptRunner>>

function findScriptRunner() {
  const { instrument } = useInstrumentStore()
  if (!useCommandLineToolStore().isEnabled || !instrument || instrument.isVirtual) return undefined
  return instrument.family === 'ORVEX' ? instrument : undefined
}
