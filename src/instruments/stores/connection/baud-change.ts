import { sleep } from '@/base/timing'
import type { Device } from '@/engine/link/device'
import { isBreakSkipped, type LinkState } from './link-state'
import { reportConnectFailure } from './report-connect-failure'

export const saveInstrumentText = 'SAVE,INST\r\n'

const untilSwitchedMs = 500
const untilReopenedMs = 2000
const untilSavedMs = 2000

/**
 * Has the instrument switch to another rate, and ends the link, which has the old one. False when the instrument refuses
 * the rate: the user is told, and the link stays.
 */
export async function requestBaudRate(
  device: Device,
  state: LinkState,
  baudRate: number,
  signal: AbortSignal,
): Promise<boolean> {
  device.start()
  // One that has fallen asleep would not hear the command.
  const isUnheard = !isBreakSkipped(state) && (await device.sendBreak()).devicePlatform === 'unknown'
  signal.throwIfAborted()
  if (isUnheard) throw new Error('Unknown instrument type')
  // As text: the instruments know more rates than their command dictionary lists.
  const reply = await device.writeTextWaitAck(`SETINST,BR=${baudRate}\r\n`).catch(failure => {
    // The reply may already come at the new rate.
    console.warn('No reply to the new baud rate:', failure)
    return undefined
  })
  signal.throwIfAborted()
  state.isChangingBaudRate.value = false
  if (reply && !reply.success) {
    reportConnectFailure(
      new Error(`The instrument refused the baud rate ${baudRate}. One that is deployed must be stopped first.`),
    )
    device.pause()
    return false
  }

  // From here on the next connect, too, has to use the new rate.
  state.isBaudRateChanged.value = true
  state.isAutoBaud.value = false
  state.baudRate.value = baudRate
  await sleep(untilSwitchedMs)
  await device.disconnect()
  await sleep(untilReopenedMs)
  signal.throwIfAborted()
  return true
}

/** At the new rate. */
export async function saveBaudRate(device: Device, signal: AbortSignal) {
  // The reply has to be read off the line, or it would be taken for that to the next command.
  device.start()
  await device.writeText(saveInstrumentText)
  await sleep(untilSavedMs)
  signal.throwIfAborted()
  device.pause()
}
