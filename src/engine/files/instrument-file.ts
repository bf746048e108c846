import { crc32, crc32OfJson } from '@/base/checksums'
import { isPlainRecord } from '@/base/objects'
import type { ParameterLimit } from '@/commands/types'
import { isPassword } from '@/engine/masking'

export type PlatformFamily = 'ORVEX' | 'TESSEL'

/** What the instrument reported: command to its parameters' limits; false stands for what is not available. */
export type LimitsTable = Record<string, false | Record<string, ParameterLimit | false>>

/** Settings group to the values last written or read. */
export type InstrumentConfig = Record<string, unknown>
export type HardwareDescription = Record<string, unknown>

/** An instrument saved for planning without it. The checksum covers the members in the order of the file. */
export interface InstrumentFile {
  version: 1
  checksum: number
  creationTime: string
  id: string
  serialNumber: number
  headId?: string
  family: PlatformFamily
  /** Family id. */
  type: string
  limits?: LimitsTable
  config?: InstrumentConfig
  hardware?: HardwareDescription
  plan?: unknown
}

/** The text of an instrument file, without passwords. */
export function writeInstrumentFile(content: Omit<InstrumentFile, 'version' | 'checksum' | 'creationTime'>): string {
  const { id, serialNumber, headId, family, type, limits, config, hardware, plan } = content
  const creationTime = new Date().toISOString()
  const document = { version: 1, creationTime, id, serialNumber, headId, family, type, limits, config, hardware, plan }
  const text = JSON.stringify(document, (name, value) => (isPassword(name, value) ? undefined : value))
  // The checksum is that of the text without it, and stands behind the version.
  return text.replace('"version":1,', `"version":1,"checksum":${crc32(text)},`)
}

/** True for the content of an intact instrument file; fails otherwise. */
export function verifyInstrumentFile(content: unknown): true {
  const required = ['creationTime', 'id', 'family', 'version', 'checksum']
  if (!isPlainRecord(content) || !required.every(name => Object.hasOwn(content, name)))
    throw new Error('Incorrect data')
  if (content.version !== 1) throw new Error('File has incorrect version')
  const { checksum, ...rest } = content
  if (crc32OfJson(rest) !== checksum) throw new Error('File has incorrect checksum')
  return true
}
