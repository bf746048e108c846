import { createHash } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { codes } from '../codes'

/** Firmware for simulated instruments only: it says its version and is nonsense otherwise. */
export interface SampleImage {
  name: string
  /** The file. */
  buffer: Buffer
  /** What a bootloader's memory holds after the upload. */
  program: Buffer
}

type ImageKind = 'ldr' | 'orx' | 'swu'

const programAddress = 0x20000
const recordLength = 32
const bundleHeaderLength = 48

/** `version` is like "10005_10", for an update image like "1.3.0"; `size` is that of the program, in bytes. */
export function makeImage(kind: ImageKind, version: string, size = 20_000): SampleImage {
  const program = Buffer.from(Array.from({ length: size }, (_, index) => (index * 31 + (index >> 8)) & 0xff))
  // What would be commands on a line must pass as data.
  program.write(`VERSION ${version}\r\n${codes.breakString}EE\r\n`)
  const hex = Buffer.from(toHexText(programAddress, program) + endRecord)
  const buffer = kind === 'swu' ? program : kind === 'ldr' ? hex : toBundle(hex)
  return { name: `Simulated_v${version}.${kind}`, buffer, program }
}

/** Puts an image of each kind into the folder, and gives their paths. */
export function writeImages(folder: string): string[] {
  mkdirSync(folder, { recursive: true })
  const images = [
    makeImage('ldr', '10005_10', 100_000),
    makeImage('orx', '10005_10', 100_000),
    makeImage('swu', '1.3.0'),
  ]
  return images.map(({ name, buffer }) => {
    writeFileSync(join(folder, name), buffer)
    return join(folder, name)
  })
}

/** The version that one of these images says, in whatever form it came. */
export function readVersion(image: Buffer): string | undefined {
  const text = image.toString('latin1')
  const records = (text.match(/:[0-9A-F]{10,}/g) ?? []).slice(0, 2)
  const decoded = records.map(record => Buffer.from(record.slice(1), 'hex').toString('latin1'))
  return /VERSION ([\d._]+)/.exec(decoded.join('') + text)?.[1]
}

export const endRecord = ':00000001FF\r\n'

/** Intel HEX records for data that stay within 64 KB of their address or begin at a multiple of 32. */
export function toHexText(address: number, data: Uint8Array): string {
  let text = ''
  for (let start = 0; start < data.length; start += recordLength) {
    const at = address + start
    if (start === 0 || at % 0x10000 === 0) text += toHexRecord(4, 0, Uint8Array.of(at >> 24, (at >> 16) & 0xff))
    text += toHexRecord(0, at & 0xffff, data.subarray(start, start + recordLength))
  }
  return text
}

function toHexRecord(type: number, address: number, data: Uint8Array): string {
  const body = [data.length, address >> 8, address & 0xff, type, ...data]
  const checksum = -body.reduce((sum, byte) => sum + byte, 0) & 0xff
  const digits = Buffer.from([...body, checksum]).toString('hex')
  return `:${digits.toUpperCase()}\r\n`
}

/** A header with the digest, the network board's firmware, and the signal processor's. */
function toBundle(hex: Buffer): Buffer {
  const board = Buffer.alloc(4096, 'board ')
  const header = Buffer.alloc(bundleHeaderLength)
  header.writeUInt16LE(bundleHeaderLength, 2)
  header.writeUInt32LE(board.length, 12)
  header.writeUInt32LE(hex.length, 16)
  createHash('md5').update(board).update(hex).digest().copy(header, 20)
  return Buffer.concat([header, board, hex])
}
