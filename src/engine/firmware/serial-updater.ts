import { OrvexInstrumentState } from '@/base/instrument-states'
import { settings } from '@/base/settings'
import { sleep } from '@/base/timing'
import { underLock } from '@/engine/link/streams/locked-writer'
import { findProtocolFunction } from '@/engine/protocol/protocol'
import { uploadHexImage } from './bootloader-upload'
import {
  requireIntactFile,
  requireProtocol,
  throwIfAborted,
  type FirmwareUpdate,
  type UpdatableInstrument,
} from './firmware-update'
import { parseIntelHex } from './intel-hex'

const { breakString, confirmCode } = settings
const commandLimitMs = 2000
const afterBreakMs = 2000

/** Replaces the firmware of an instrument's signal processor over the serial command link. */
export function createSerialFwUpdater(instrument: UpdatableInstrument) {
  const protocol = requireProtocol(instrument)
  const { device } = instrument

  /**
   * Leaves the instrument with the new firmware, a formatted recorder and default settings. After a failure it may
   * wait in its bootloader, from where another update can start.
   */
  async function updateOrvexFw({ file, progress, abort, updateFlags }: FirmwareUpdate): Promise<true> {
    const flags = updateFlags.value
    flags.started = true
    // A damaged image has to show before the running firmware is given up.
    requireIntactFile(file)
    const blocks = parseIntelHex(new TextDecoder().decode(file.data))
    if (blocks.length === 0) throw new Error('The firmware image holds no data')

    await underLock(device.getMainWriter(), undefined, async lockId => {
      const steps = createSteps(lockId)
      if (instrument.eState.value === OrvexInstrumentState[OrvexInstrumentState.Bootloader]) {
        await steps.wakeBootloader()
      } else {
        await steps.sendBreak()
        await steps.execute('invalidateFirmware', confirmCode)
        await sleep(1000)
        await steps.sendBreak()
      }
      const state = await steps.inquireState()
      if (state !== OrvexInstrumentState.Bootloader) throw new Error(`Instrument is not in firmware mode (is ${state})`)

      await sleep(100)
      await steps.execute('wfMode')
      flags.fwMode = true
      await sleep(100)
      const writer = device.getMainWriter()
      const link = { replies: device.getMainReadStream(), write: (bytes: Uint8Array) => writer.write(bytes, lockId) }
      await uploadHexImage(link, blocks, { progress, abort })
      flags.uploadingDone = true
      await sleep(200)
      await steps.execute('eeMode')
      await sleep(1000)

      await steps.validate().catch(failure => {
        // Half an image does not pass; the abort is the reason.
        throwIfAborted(abort)
        throw failure
      })
      await sleep(2000)
      await steps.wakeBootloader()
      if ((await steps.inquireState()) !== OrvexInstrumentState.Command) {
        throw new Error('Instrument is not in command state')
      }
      flags.verifiedFw = true

      // After an abort the old image may have passed: its recordings and settings must stay.
      throwIfAborted(abort)
      await steps.execute('format', confirmCode, 20_000)
      flags.formatted = true
      const everything = { allConfiguration: true }
      await steps.execute(findProtocolFunction(protocol, 'setDefault') ? 'setDefault' : 'loadDefault', everything)
      flags.loadedDefault = true
      await sleep(10)
      flags.loadedScript = true
      await steps.execute('saveSettings', everything)
      await steps.sendBreak()
      flags.savedConfig = true
      await sleep(10)
      flags.done = true
    })
    return true
  }

  /** What the update says to the instrument, all of it under its one lock. */
  function createSteps(lockId: number) {
    async function execute(name: string, argument?: unknown, timeout = commandLimitMs) {
      return device.executeCommand(buildRequest(name, argument), { timeout, existingLockId: lockId })
    }
    return {
      execute,
      inquireState: () => execute('inquireState', undefined, 10_000),
      async sendBreak() {
        await device.sendBreak(false, lockId)
        await sleep(afterBreakMs)
      },
      /** Whether it answered shows in the state that is asked for next. */
      async wakeBootloader() {
        await device.writeText(breakString, lockId)
        await sleep(300)
        try {
          const { textResponse } = await device.writeTextWaitAck(`${breakString}\r\n`, lockId, 4000)
          if (!textResponse.includes('\x06\x06')) console.warn('The bootloader did not acknowledge its wake-up')
        } catch (failure) {
          console.warn('The bootloader did not answer its wake-up', failure)
        }
      },
      async validate() {
        const reply = await device.writeTextWaitAck('VALIDATE\r\n', lockId).catch(failure => {
          console.warn('No reply to VALIDATE', failure)
          return undefined
        })
        if (!reply?.success) throw new Error('Could not verify result from VALIDATE')
      },
    }
  }

  /** The bootloader knows no NMEA sentences. */
  function buildRequest(name: string, argument: unknown) {
    protocol.setNmea(false)
    const build = findProtocolFunction(protocol, name)
    if (!build) throw new Error(`${name} is not defined in protocol`)
    try {
      return build(argument)
    } finally {
      protocol.setNmea(true)
    }
  }

  return { updateOrvexFw }
}
