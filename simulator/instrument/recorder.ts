import { Refusal } from './refusal'

export interface Recorder {
  readonly names: string[]
  capacity: number
  /** The most bytes that it answers a download with, however many were asked for. */
  longestReply: number
  used(): number
  read(name: string): Buffer
  append(name: string, bytes: Uint8Array): void
  erase(name?: string): void
  /** A download's binary part with the lines around it, one character for each byte. */
  download(name: string, options: { start: number; length: number; check: 'crc' | 'cks' | 'none' }): string
  listLong(): string[]
}

interface RecordedFile {
  parts: Uint8Array[]
  size: number
  modified: Date
}

/** Long measurements go on without their file then, to spare the computer's memory. */
const largestFile = 50e6

const months = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']
const pad = (value: number) => String(value).padStart(2, '0')

/** The memory card of an instrument. `recorded` gives what is on it at first, when somebody asks. */
export function createRecorder(getTime: () => Date, recorded: () => [string, Buffer][] = () => []): Recorder {
  let present: Map<string, RecordedFile> | undefined
  const files = () => {
    if (present) return present
    present = new Map()
    for (const [name, bytes] of recorded()) append(name, bytes)
    return present
  }
  const find = (name: string) => {
    const file = files().get(name)
    if (!file) throw new Refusal(`No such file: ${name}`)
    return file
  }
  function append(name: string, bytes: Uint8Array) {
    const file = files().get(name) ?? { parts: [], size: 0, modified: getTime() }
    files().set(name, file)
    if (file.size + bytes.length > largestFile) return
    file.parts.push(bytes)
    file.size += bytes.length
    file.modified = getTime()
  }
  const recorder: Recorder = {
    capacity: 16e9,
    longestReply: Infinity,
    get names() {
      return [...files().keys()]
    },
    used: () => [...files().values()].reduce((sum, { size }) => sum + size, 0),
    append,
    read(name) {
      const file = find(name)
      const bytes = Buffer.concat(file.parts)
      file.parts = [bytes]
      return bytes
    },
    erase: name => void (name === undefined ? files().clear() : files().delete(name)),
    listLong: () =>
      [...files()].map(([name, { size, modified }]) => {
        const day = `${months[modified.getUTCMonth()]} ${pad(modified.getUTCDate())}`
        const time = `${pad(modified.getUTCHours())}:${pad(modified.getUTCMinutes())}`
        return `-rw-rw-rw- 1 user ${size} ${day} ${time} ${modified.getUTCFullYear()} ${name}`
      }),
    download(name, { start, length, check }) {
      const part = recorder.read(name).subarray(start, start + Math.min(length, recorder.longestReply))
      const sum = check === 'none' ? '' : `${check === 'crc' ? crc16(part) : sumWords(part)}\r\n`
      return `${part.length}\r\n${part.toString('latin1')}${sum}OK\r\n`
    },
  }
  return recorder
}

/** The checksum of records and downloads: the sum of little-endian words; an odd last byte counts as a high byte. */
export function sumWords(bytes: Uint8Array): number {
  let sum = 0xb58c
  for (let index = 0; index + 1 < bytes.length; index += 2) sum += bytes[index] + 256 * bytes[index + 1]
  if (bytes.length % 2) sum += 256 * bytes[bytes.length - 1]
  return sum % 65536
}

function crc16(bytes: Uint8Array) {
  let register = 0
  for (const byte of bytes) {
    register ^= byte << 8
    for (let bit = 0; bit < 8; bit++) register = (register & 0x8000 ? (register << 1) ^ 0x1021 : register << 1) & 0xffff
  }
  return register
}
