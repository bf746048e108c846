import { compareVersions } from '@/base/versions'
import {
  parseLdrFile,
  parseOrxFile,
  type FirmwareFile,
  type FirmwareFileType,
  type FirmwareVersion,
} from '@/engine/firmware/firmware-file'
import { endsWithEndRecord, holdsProgram } from '@/engine/firmware/intel-hex'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'

/** -1 for what the instrument does not tell. */
export function readRunningVersion({ fwVersion }: OrvexInstrument): FirmwareVersion {
  return { major: fwVersion?.dsp ?? -1, minor: fwVersion?.dspMinor ?? -1 }
}

/** As in the names of firmware files; nothing when the instrument does not tell it. */
export function describeRunningVersion(instrument: OrvexInstrument): string | undefined {
  const { major, minor } = readRunningVersion(instrument)
  if (major === -1) return undefined
  return minor === -1 ? String(major) : `${major}_${minor}`
}

/** Below 0 when `a` is older; no number when one of them is not known. */
export function compareFirmware(a: FirmwareVersion, b: FirmwareVersion): number {
  return compareVersions(`${a.major}.${a.minor}`, `${b.major}.${b.minor}`)
}

export function findFileKind({ type, config, fwFileType }: OrvexInstrument): FirmwareFileType {
  const { headFrequency } = (config.value.boardConfig ?? {}) as { headFrequency?: number }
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

/** Only the unchanged version is a failure: the offered one is no more than the name of a file. */
export function assertUpgraded(instrument: OrvexInstrument, replaced: FirmwareVersion, offered?: FirmwareVersion) {
  const isReplaced = (version: FirmwareVersion) => compareFirmware(version, replaced) === 0
  if (!offered || isReplaced(offered) || !isReplaced(readRunningVersion(instrument))) return
  const wanted = `${offered.major}_${offered.minor}`
  throw new Error(`The instrument still reports firmware ${describeRunningVersion(instrument)}, not ${wanted}`)
}

/** The key of what to ask the user; nothing for a file that is newer than the running firmware. */
export function findVersionQuestion(running: FirmwareVersion, offered?: FirmwareVersion): string | undefined {
  if (!offered) return 'orvexFirmware.couldNotParse'
  if (running.major === -1 || running.minor === -1) return 'orvexFirmware.connectedInstrumentVersionUnknown'
  const order = compareFirmware(running, offered)
  if (order < 0) return undefined
  return order > 0 ? 'orvexFirmware.firmwareFileHas' : 'orvexFirmware.firmwareFileVersion'
}
