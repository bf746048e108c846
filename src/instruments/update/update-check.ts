import { XMLParser } from 'fast-xml-parser'
import isNewerVersion from 'semver/functions/gt'
import { settings } from '@/base/settings'
import { compareFirmwareVersions } from '@/base/versions'
import { supportedTypes } from '@/instruments/objects/class-lookup'
import type { FirmwareVersions } from '@/instruments/objects/connected-instrument'

/** An element that stands once is a record, several are a list. */
type OneOrMore<Entry> = Entry | Entry[]

interface SoftwareUpdate {
  name: string
  version: string
  info?: string
  url?: string
}

/** Texts that look like numbers arrive as numbers. */
export interface AvailableFirmware {
  variant?: string | number
  bbpVersion?: string | number
  bbpMinorVersion?: string | number
  version?: string
  url?: string
  info?: string
}

interface InstrumentUpdates {
  name: string
  family: string
  update?: OneOrMore<AvailableFirmware>
}

export interface UpdateList {
  updates?: {
    software?: { update?: OneOrMore<SoftwareUpdate> }
    firmware?: { instrument?: OneOrMore<InstrumentUpdates> }
  }
}

export interface SoftwareUpdateResult {
  /** Absent when the check failed. */
  isLatest?: boolean
  /** The sentence to show. */
  message: string
  info?: string
  url?: string
  version?: string
}

/** What an instrument runs: numbers, or the text `str` where it tells its version as text. */
export type FirmwareVersionQuery = Pick<FirmwareVersions, 'dsp' | 'dspMinor' | 'fpga' | 'bootLoader' | 'str'>

/** A network that swallows the request must not keep the caller waiting. */
const requestLimitMs = 10_000

const parser = new XMLParser({
  ignoreAttributes: false,
  attributeNamePrefix: '',
  allowBooleanAttributes: true,
  parseAttributeValue: true,
  parseTagValue: true,
  trimValues: true,
})

/** The list of available versions, or nothing when it can't be had. */
export async function fetchUpdatesXml(): Promise<UpdateList | undefined> {
  try {
    const url: string = settings.updateListUrl
    if (!url) throw new Error('No address of the update list is set')
    const response = await fetch(url, {
      headers: { 'Cache-Control': 'no-cache', Pragma: 'no-cache', Expires: '0' },
      signal: AbortSignal.timeout(requestLimitMs),
    })
    if (!response.ok) throw new Error(`The update list answered with status ${response.status}`)
    const list = parser.parse(await response.text()) as UpdateList
    console.log('updates.xml: ', list)
    return list
  } catch (failure) {
    logFailure(failure)
    return undefined
  }
}

/** Whether there is a newer version of this software. Never fails: a failure becomes a message. */
export async function checkSoftwareUpdate(
  runningVersion: string,
  productName = 'Quorvane',
  displayName = 'Quorvane',
): Promise<SoftwareUpdateResult> {
  try {
    const software = (await fetchUpdatesXml())?.updates?.software
    if (!software) throw new Error('Failed to check for updates. Invalid update data received.')
    console.log('Software updates: ', software)
    const update = toList(software.update).find(({ name }) => name === productName)
    if (!update) throw new Error(`Failed to check for updates. Product '${productName}' not found.`)
    console.log('Software: ', update)
    const { info, url, version } = update
    if (!isNewerVersion(version, runningVersion)) {
      const message = `You are running the latest version of the ${displayName} software (v${runningVersion})`
      return { isLatest: true, message }
    }
    const message = [
      `A new version of the ${displayName} software is available.`,
      `Version: ${version}`,
      `Info: ${info || 'No additional information provided'}`,
    ].join('\n\n')
    return { isLatest: false, message, info, url, version }
  } catch (failure) {
    logFailure(failure)
    return { message: `Failed to check for updates.\n${(failure as Error).message}` }
  }
}

/** The newer firmware for an instrument; nothing when there is none or the check failed. */
export async function checkFirmwareUpdate(
  instrumentName: string,
  running: FirmwareVersionQuery,
  list = fetchUpdatesXml(),
): Promise<AvailableFirmware | undefined> {
  try {
    const firmware = (await list)?.updates?.firmware
    if (!firmware) throw new Error('The update list names no firmware')
    const entries = toList(firmware.instrument).filter(
      ({ name, family }) => supportedTypes.includes(family) && name === instrumentName,
    )
    if (running.dsp !== undefined) return findNewerDsp(entries, running.dsp, running.dspMinor ?? 0)
    const [update] = toList(entries[0]?.update)
    return update && isNewerVersion(update.version ?? '', running.str ?? '') ? update : undefined
  } catch (failure) {
    logFailure(failure)
    return undefined
  }
}

/** `dsp` holds the variant in its first digit and the version in the rest: three digits of it, or four. */
function findNewerDsp(entries: InstrumentUpdates[], dsp: number, dspMinor: number): AvailableFirmware | undefined {
  const variant = String(dsp)[0]
  const version = dsp % (dsp >= 10_000 ? 10_000 : 1000)
  const picks = entries.map(({ update }) => {
    if (!Array.isArray(update)) return update
    return update.find(candidate => {
      if (candidate.variant === undefined) throw new Error('The update list holds firmware without a variant')
      return String(candidate.variant) === variant
    })
  })
  return picks.findLast(pick => {
    const offered = { dsp: Number(pick?.bbpVersion), dspMinor: Number(pick?.bbpMinorVersion) }
    return compareFirmwareVersions(offered, { dsp: version, dspMinor }) > 0
  })
}

function toList<Entry>(entries: OneOrMore<Entry> | undefined): Entry[] {
  if (entries === undefined) return []
  return Array.isArray(entries) ? entries : [entries]
}

function logFailure(failure: unknown): void {
  console.error('Error downloading the file:', failure)
}
