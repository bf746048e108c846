import { concatBytes } from '@/base/bytes'
import { sleep } from '@/base/timing'
import { underLock } from '@/engine/link/streams/locked-writer'
import {
  requireIntactFile,
  requireProtocol,
  throwIfAborted,
  type FirmwareUpdate,
  type UpdatableInstrument,
} from './firmware-update'
import { SecCommand, sendSecCommand, type SecCommandOptions } from './network-board-frames'
import {
  boardInfoFields,
  networkConfigFields,
  ptpStatusFields,
  upgradeStatusFields,
  type BoardInfo,
  type NetworkConfig,
  type PtpStatus,
} from './network-board-records'
import { decodeRecord, encodeRecord, type RecordFields } from './record-fields'

enum SecUpgradeStep {
  MetaStart = 1,
  MetaEnd = 2,
  MetaBuff = 3,
  MetaStatus = 4,
}

const blockLength = 8192
/** Block numbers are 16 bits wide. */
const blocksLimit = 0x10000
const statusPollsLimit = 1500
const statusIntervalMs = 1000
const statusLimitMs = 6000
/** The signal processor's sign-on text: its new firmware runs. */
const installedWord = 'TAVREL'

/** Talks to the network board of an instrument that is connected over the network. */
export function createSecProtocol(instrument: UpdatableInstrument) {
  requireProtocol(instrument)
  const { device } = instrument
  if (device.connectionType !== 'NETWORK') throw new Error('network connection required')

  const send = (command: SecCommand, payload?: Uint8Array, options?: SecCommandOptions) =>
    sendSecCommand(device, command, payload, options)

  async function readRecord<Content>(
    fields: RecordFields<Content>,
    ...request: Parameters<typeof send>
  ): Promise<Content> {
    const payload = await send(...request)
    const content = payload && decodeRecord(fields, payload)
    if (!content) throw new Error('Invalid data object received')
    return content
  }

  async function uploadSecImage({ file, progress, abort }: FirmwareUpdate): Promise<void> {
    const { data } = file
    console.log(`Uploading ${data.length} bytes to the network board`)
    for (let block = 0; block * blockLength < data.length && !abort.value; block++) {
      const end = Math.min((block + 1) * blockLength, data.length)
      const step = block === 0 ? SecUpgradeStep.MetaStart : SecUpgradeStep.MetaBuff
      await send(SecCommand.Upgrade, buildUpgradePayload(step, block, data.subarray(block * blockLength, end)))
      progress.value = end / data.length
    }
    progress.value = 1
    await send(SecCommand.Upgrade, buildUpgradePayload(SecUpgradeStep.MetaEnd, 0))
  }

  const getUpgradeStatus = () =>
    readRecord(upgradeStatusFields, SecCommand.Upgrade, buildUpgradePayload(SecUpgradeStep.MetaStatus), {
      timeout: statusLimitMs,
    })

  /** Ends also when the board never says that it is done: not every one does. */
  async function waitForUpgrade({ progress, abort }: FirmwareUpdate): Promise<void> {
    console.log('Waiting for the network board to install the firmware')
    for (let poll = 0; poll < statusPollsLimit && !abort.value; poll++) {
      await sleep(statusIntervalMs)
      const { bbpMessage, bbpProgress, secProgress } = await getUpgradeStatus()
      progress.value = (secProgress > 0 ? secProgress : bbpProgress) / 100
      if (!bbpMessage.includes(installedWord)) continue
      progress.value = 1
      return
    }
  }

  async function resetFw(): Promise<true> {
    await send(SecCommand.Reset, undefined, { ack: false })
    return true
  }

  return {
    getBoardInfo: (): Promise<BoardInfo> => readRecord(boardInfoFields, SecCommand.GetBoardInfo),
    getPtpStatus: (): Promise<PtpStatus> => readRecord(ptpStatusFields, SecCommand.GetPtpStatus),
    getNetworkConfig: (): Promise<NetworkConfig> => readRecord(networkConfigFields, SecCommand.GetNetworkCfg),
    async setNetworkConfig(config: NetworkConfig): Promise<true> {
      await send(SecCommand.SetNetworkCfg, encodeRecord(networkConfigFields, config))
      return true
    },
    resetFw,

    /** Uploads a whole container, waits until the board has installed it everywhere and restarts the board. */
    async updateSecFw(update: FirmwareUpdate): Promise<true> {
      const flags = update.updateFlags.value
      flags.started = true
      requireIntactFile(update.file)
      if (update.file.data.length > blocksLimit * blockLength) throw new Error('The firmware package is too large')
      // Nothing else may reach the instrument meanwhile, although the frames take the board's own channel.
      await underLock(device.getMainWriter(), undefined, async () => {
        flags.fwMode = true
        try {
          await uploadSecImage(update)
          throwIfAborted(update.abort)
          flags.uploadingDone = true
          await waitForUpgrade(update)
          // The board may be in the middle of its installation: a reset would leave it with half a firmware.
          throwIfAborted(update.abort)
        } catch (failure) {
          console.error('The firmware update of the network board failed', failure)
          throw failure
        }
        flags.verifiedFw = true
        await resetFw()
        flags.restarted = true
      })
      return true
    },
  }
}

/** The step and the block's number, where there is one, as little-endian words in front of the block. */
function buildUpgradePayload(step: SecUpgradeStep, blockNumber?: number, bytes = new Uint8Array(0)): Uint8Array {
  const words = blockNumber === undefined ? [step] : [step, blockNumber]
  return concatBytes([new Uint8Array(words.flatMap(word => [word & 0xff, word >> 8])), bytes])
}
