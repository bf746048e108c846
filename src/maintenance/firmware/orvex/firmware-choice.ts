import { compareFirmwareVersions, type FirmwareVersionNumbers } from '@/base/versions'
import {
  parseLdrFile,
  parseOrxFile,
  type FirmwareFile,
  type FirmwareFileType,
  type FirmwareVersion,
} from '@/engine/firmware/firmware-file'
import { endsWithEndRecord, holdsProgram } from '@/engine/firmware/intel-hex'
import type { Translate } from '@/i18n/messages'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'

/** Nothing when the instrument does not tell it. */
export function readRunningVersion({ fwVersion }: OrvexInstrument): FirmwareVersionNumbers | undefined {
  const { dsp = -1, dspMinor = -1 } = fwVersion ?? {}
  return dsp === -1 || dspMinor === -1 ? undefined : { dsp, dspMinor }
}

/** As in the names of firmware files. */
export function describeRunningVersion(instrument: OrvexInstrument): string | undefined {
  const running = readRunningVersion(instrument)
  return running && `${running.dsp}_${running.dspMinor}`
}

const numbersOf = ({ major, minor }: FirmwareVersion): FirmwareVersionNumbers => ({ dsp: major, dspMinor: minor })

export function findFileKind({ type, id, config, fwFileType }: OrvexInstrument): FirmwareFileType {
  // In its bootloader the instrument tells only its name.
  const { headFrequency = id.endsWith('1 MHz') ? 1000 : undefined } = (config.value.boardConfig ?? {}) as {
    headFrequency?: number
  }
  return type === 'horizontalProfiler2D' && headFrequency === 1000 ? 'ldr' : fwFileType
}

/** What will be sent: of a bundle the bootloader takes only the signal processor's image. */
export async function readImage(file: File, kind: FirmwareFileType, isNetworkLink: boolean): Promise<FirmwareFile> {
  if (kind === 'ldr') return parseLdrFile(file, file.name)
  const { orxFile, ldrFile } = await parseOrxFile(file, file.name)
  return isNetworkLink ? orxFile : ldrFile
}

/** A bundle has its digest. An image by itself has only its records' checksums, and the network board takes it unread. */
export function isImageGood({ type, data, fileOk }: FirmwareFile): boolean {
  return data.length > 0 && fileOk !== false && (type === 'orx' || holdsProgram(data))
}

/** Worth a warning, no more: whole images without an end record may exist. A bundle's digest vouches for its own. */
export function mayImageBeCut({ data, fileOk }: FirmwareFile): boolean {
  return !fileOk && !endsWithEndRecord(data)
}

/** Of versions only the unchanged one is a failure: the offered one is no more than the name of a file. */
export function assertUpgraded(
  instrument: OrvexInstrument,
  t: Translate,
  replaced?: FirmwareVersionNumbers,
  offered?: FirmwareVersion,
): void {
  if (instrument.readiness.value === 'bootloader') throw new Error(t('orvexFirmware.firmwareNotValid'))
  const running = readRunningVersion(instrument)
  if (!running || !replaced || !offered) return
  const isReplaced = (version: FirmwareVersionNumbers) => compareFirmwareVersions(version, replaced) === 0
  if (isReplaced(numbersOf(offered)) || !isReplaced(running)) return
  const wanted = `${offered.major}_${offered.minor}`
  throw new Error(`The instrument still reports firmware ${describeRunningVersion(instrument)}, not ${wanted}`)
}

/** The key of what to ask the user; nothing for a file that is newer than the running firmware. */
export function findVersionQuestion(running?: FirmwareVersionNumbers, offered?: FirmwareVersion): string | undefined {
  if (!offered) return 'orvexFirmware.couldNotParse'
  if (!running) return 'orvexFirmware.connectedInstrumentVersionUnknown'
  const order = compareFirmwareVersions(running, numbersOf(offered))
  if (order < 0) return undefined
  return order > 0 ? 'orvexFirmware.firmwareFileHas' : 'orvexFirmware.firmwareFileVersion'
}
