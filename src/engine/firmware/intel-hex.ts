import { concatBytes, toHex, trimChar } from '@/base/bytes'

/** Data without a gap, from an absolute address on. */
export interface HexBlock {
  address: number
  data: Uint8Array
}

const recordTypes = { data: 0, end: 1, segmentAddress: 2, segmentStart: 3, linearAddress: 4, linearStart: 5 }

/**
 * The blocks of an Intel HEX text by ascending address. End records don't end the reading: images that were joined
 * from several have them in the middle. Fails on the first damaged record.
 */
export function parseIntelHex(text: string): HexBlock[] {
  const pieces: HexBlock[] = []
  let base = 0
  splitLines(text).forEach((line, index) => {
    if (line === '') return
    const record = parseRecord(line)
    if (!record) throw new Error(`Line ${index + 1} of the firmware image is damaged`)
    const { type, offset, data } = record
    if (type === recordTypes.data) pieces.push({ address: base + offset, data })
    else if (type === recordTypes.segmentAddress) base = readWord(data) * 16
    else if (type === recordTypes.linearAddress) base = readWord(data) * 0x10000
  })
  return joinPieces(pieces)
}

/** Whether the bytes are an undamaged Intel HEX text with something to write. */
export function holdsProgram(bytes: Uint8Array): boolean {
  try {
    return parseIntelHex(new TextDecoder().decode(bytes)).length > 0
  } catch {
    return false
  }
}

/** A text that was cut behind a line has no damaged record: only the missing end tells of it. */
export function endsWithEndRecord(bytes: Uint8Array): boolean {
  const lastLine = splitLines(new TextDecoder().decode(bytes)).findLast(line => line !== '')
  return parseRecord(lastLine ?? '')?.type === recordTypes.end
}

function splitLines(text: string): string[] {
  // Some tools end their files with a SUB character.
  return trimChar(text, '\x1a')
    .split(/\r\n|\r|\n/)
    .map(line => line.trim())
}

function parseRecord(line: string) {
  if (!/^:([0-9A-Fa-f]{2}){5,}$/.test(line)) return undefined
  const bytes = Uint8Array.from({ length: (line.length - 1) / 2 }, (_, i) =>
    parseInt(line.slice(1 + i * 2, 3 + i * 2), 16),
  )
  const [length, high, low, type] = bytes
  const sum = bytes.reduce((total, byte) => total + byte, 0)
  const addressLength = type === recordTypes.segmentAddress || type === recordTypes.linearAddress ? 2 : length
  if (bytes.length !== length + 5 || sum % 256 !== 0 || type > 5 || length !== addressLength) return undefined
  return { type, offset: high * 256 + low, data: bytes.subarray(4, -1) }
}

function readWord(bytes: Uint8Array): number {
  return bytes[0] * 256 + bytes[1]
}

function joinPieces(pieces: HexBlock[]): HexBlock[] {
  const runs: { address: number; end: number; parts: Uint8Array[] }[] = []
  for (const { address, data } of pieces.sort((a, b) => a.address - b.address)) {
    const run = runs.at(-1)
    if (run && address < run.end) {
      throw new Error(`The firmware image has two values for address ${toHex(address, { addPrefix: true })}`)
    }
    if (run && address === run.end) {
      run.parts.push(data)
      run.end += data.length
    } else if (data.length > 0) {
      runs.push({ address, end: address + data.length, parts: [data] })
    }
  }
  return runs.map(({ address, parts }) => ({ address, data: concatBytes(parts) }))
}
