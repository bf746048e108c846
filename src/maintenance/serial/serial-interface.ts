import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useConnectionStore } from '@/instruments/stores/connection-store'

export const serialInterfaces = ['RS-232', 'RS-422']

const findDigits = (text: string) => /^(?:RS-)?(232|422)$/.exec(text)?.[1] as '232' | '422' | undefined

/** One of `serialInterfaces`, "Unknown" for another answer, and the empty text for none. */
export async function readSerialInterface(instrument: OrvexInstrument): Promise<string> {
  if (!instrument.isConnected.value) return ''
  try {
    const reply = await instrument.executeCommand(instrument.protocol.getInstrument({ serialProtocol: true }))
    const { serialProtocol } = (reply ?? {}) as { serialProtocol?: string }
    if (serialProtocol === undefined) return ''
    const digits = findDigits(String(serialProtocol))
    if (!digits) return 'Unknown'
    useConnectionStore().setSerialPortType(digits)
    return `RS-${digits}`
  } catch (failure) {
    reportFailure(failure, LogMap.COMMAND_ERROR, 'Failed to get serial protocol')
    return ''
  }
}

/** Disconnects whatever became of the change: after a failure nobody knows on which interface the instrument listens. */
export async function setInterfaceAndDisconnect(instrument: OrvexInstrument, selection: string): Promise<void> {
  const connectionStore = useConnectionStore()
  const digits = findDigits(selection)
  try {
    if (digits && instrument.isConnected.value) {
      await writeInterface(instrument, digits)
      connectionStore.setSerialPortType(digits)
      // The next connect saves it.
      connectionStore.isChangingSerialProtocol = true
    }
  } catch (failure) {
    reportFailure(failure, LogMap.COMMAND_ERROR, 'Failed to set serial protocol')
  }
  try {
    await connectionStore.disconnect()
  } catch (failure) {
    reportFailure(failure, LogMap.INSTRUMENT_DISCONNECT_FAILED, 'Error when disconnecting instrument')
  }
}

async function writeInterface(instrument: OrvexInstrument, digits: string): Promise<void> {
  if (instrument.type === 'pellix2') {
    // Not its `setSerialProtocol`, which would send 422 for 232 and call that a success.
    await instrument.executeCommand(instrument.protocol.setInstrument({ serialProtocol: digits }))
    return
  }
  // Unlike a command, a plain line wakes nobody.
  if (instrument.needWakeUp) await instrument.wakeUp()
  const { success } = await instrument.device.writeTextWaitAck(`SETINST,RS=${digits}\r\n`)
  if (!success) throw new Error(`The instrument refused SETINST,RS=${digits}`)
}
