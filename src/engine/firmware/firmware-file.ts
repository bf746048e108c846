import SparkMD5 from 'spark-md5'
import { toHex } from '@/base/bytes'

export type FirmwareFileType = 'ldr' | 'orx'

export interface FirmwareVersion {
  major: number
  minor: number
}

export interface FirmwareFile {
  type: FirmwareFileType
  /** The bytes to upload. */
  data: Uint8Array<ArrayBuffer>
  /** Of a container and its parts: whether the stored digest fits. A file with false must not be uploaded. */
  fileOk?: boolean
  /** Hexadecimal digest to show. */
  checksum: string
  /** Firmware of the instrument's signal processor, read from the file name, as is the next. */
  bbpVersion?: FirmwareVersion
  /** Firmware of the network board. */
  secVersion?: FirmwareVersion
  message?: string
}

interface OrxFirmware {
  /** The whole container, for the network board. */
  orxFile: FirmwareFile
  /** The signal processor's image in it, for the bootloader. */
  ldrFile: FirmwareFile
}

export async function parseFwFile(file: Blob, fileName: string, type: 'ldr'): Promise<FirmwareFile>
export async function parseFwFile(file: Blob, fileName: string, type: 'orx'): Promise<OrxFirmware>
export async function parseFwFile(file: Blob, fileName: string, type: string): Promise<FirmwareFile | OrxFirmware>
export async function parseFwFile(file: Blob, fileName: string, type: string) {
  if (type === 'ldr') return parseLdrFile(file, fileName)
  if (type === 'orx') return parseOrxFile(file, fileName)
  throw new Error('Unknown file type')
}

/** An image of the signal processor's firmware, as Intel HEX text. */
export async function parseLdrFile(file: Blob, fileName: string): Promise<FirmwareFile> {
  const data = new Uint8Array(await file.arrayBuffer())
  return {
    type: 'ldr',
    data,
    checksum: await sha1HexUpper(data),
    // The leading ".*" finds the last such place in the name.
    bbpVersion: versionFromFileName(/.*v(\d+)_(\d+)\.ldr/i.exec(fileName)),
  }
}

/** What the application needs of a container's header. */
interface OrxHeader {
  headerLength: number
  /** Where the signal processor's image begins in the file. */
  imageStart: number
  imageLength: number
  /** MD5 of everything behind the header. */
  checksum: string
}

export async function parseOrxFile(file: Blob, fileName: string): Promise<OrxFirmware> {
  const data = new Uint8Array(await file.arrayBuffer())
  const { headerLength, imageStart, imageLength, checksum } = readOrxHeader(data)
  const common = {
    fileOk: checksum === SparkMD5.ArrayBuffer.hash(data.slice(headerLength).buffer),
    checksum,
    bbpVersion: versionFromFileName(/v(\d+)_(\d+)\.orx$/i.exec(fileName)),
  }
  return {
    orxFile: {
      type: 'orx',
      data,
      ...common,
      secVersion: versionFromFileName(/v(\d+)_(\d+)_BBP/i.exec(fileName)),
    },
    ldrFile: {
      type: 'ldr',
      data: data.slice(imageStart, imageStart + imageLength),
      ...common,
      message: 'Only BBP firmware selected from the ORX file.',
    },
  }
}

function readOrxHeader(data: Uint8Array<ArrayBuffer>): OrxHeader {
  const view = new DataView(data.buffer)
  const headerLength = view.getUint16(2, true)
  return {
    headerLength,
    imageStart: headerLength + view.getUint32(12, true),
    imageLength: view.getUint32(16, true),
    checksum: toHexText(data.subarray(20, 36)),
  }
}

export function versionFromFileName(match: RegExpMatchArray | null): FirmwareVersion | undefined {
  if (!match) return undefined
  const [major, minor] = [Number(match[1]), Number(match[2])]
  return Number.isNaN(major) || Number.isNaN(minor) ? undefined : { major, minor }
}

export async function sha1HexUpper(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  return toHexText(new Uint8Array(await crypto.subtle.digest('SHA-1', bytes))).toUpperCase()
}

function toHexText(bytes: Uint8Array): string {
  return Array.from(bytes, byte => toHex(byte, { lowerCase: true })).join('')
}
