import { pad } from '@/base/bytes'
import { settings } from '@/base/settings'
import type { FamilyId } from '@/commands/types'
import type { Translate } from '@/i18n/messages'
import type { LiveInstrument } from '@/instruments/objects/class-lookup'
import {
  checkFirmwareUpdate,
  fetchUpdatesXml,
  type AvailableFirmware,
  type FirmwareVersionQuery,
} from '@/instruments/update/update-check'
import type { UpdateNotice } from '@/instruments/update/update-dialog'

/** Names in the list of available versions. The other families get their firmware by other ways. */
const firmwareUpdateName: Partial<Record<FamilyId, string>> = {
  ondrel2: 'Ondrel',
  pellix2: 'Pellix',
  welm2: 'Welm',
  horizontalProfiler2D: '2DHorizontalProfiler',
}

export interface FirmwareCheck {
  /** Name in the list of available versions. */
  name: string
  running: FirmwareVersionQuery
}

/** What to look up for an instrument; nothing while it has not told its version, and for families without updates. */
export function planFirmwareCheck({ type, fwVersion }: LiveInstrument): FirmwareCheck | undefined {
  const name = firmwareUpdateName[type]
  if (!name || !fwVersion) return undefined
  if (type === 'pellix2') return fwVersion.str ? { name, running: { str: fwVersion.str } } : undefined
  const { dsp = -1, dspMinor = -1, fpga = -1, bootLoader = -1 } = fwVersion
  return dsp === -1 ? undefined : { name, running: { dsp, dspMinor, fpga, bootLoader } }
}

/** What to tell the user: newer firmware always, that there is none only when he asked. */
export async function checkFirmware(
  { name, running }: FirmwareCheck,
  isAsked: boolean,
  t: Translate,
): Promise<UpdateNotice | undefined> {
  const answerIfAsked = (message: string) => (isAsked ? { isFirmware: true, isLatest: true, message } : undefined)
  if (!settings.updateListUrl) return answerIfAsked(t('connectedDevice.connectionStats.noUpdateList'))
  // The page that lends the translator may be gone when the answer comes.
  const upToDate = t('connectedDevice.connectionStats.firmwareIsUpToDate')
  const notChecked = t('connectedDevice.connectionStats.firmwareNotChecked')
  const list = fetchUpdatesXml()
  const update = await checkFirmwareUpdate(name, running, list)
  if (update) {
    const { url, info } = update
    return { isFirmware: true, isLatest: false, message: upToDate, url, info, version: describeVersion(update) }
  }
  // No answer, or the login page of a network, is not the answer that there is nothing newer.
  const isListed = (await list)?.updates?.firmware !== undefined
  return answerIfAsked(isListed ? upToDate : notChecked)
}

function describeVersion({ version, variant, bbpVersion = '', bbpMinorVersion }: AvailableFirmware): string {
  return `Version: ${version || `${variant}${pad(bbpVersion, 4)}_${bbpMinorVersion}`}`
}
