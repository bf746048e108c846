import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { settings } from '@/base/settings'
import { pellix2Family } from '@/commands/families'
import { createProtocol } from '@/engine/protocol/protocol'
import { createSerialFwUpdater } from './serial-updater'
import { createBootloader } from './test-bootloader'
import { connectInstrument, createMemoryChannel, createUpdate, pass } from './test-instrument'

beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const endRecord = ':00000001FF\r\n'

function toHexRecord(type: number, address: number, data: Uint8Array) {
  const body = Buffer.from([data.length, address >> 8, address & 0xff, type, ...data])
  const checksum = -body.reduce((sum, byte) => sum + byte, 0) & 0xff
  return `:${body.toString('hex').toUpperCase()}${checksum.toString(16).toUpperCase().padStart(2, '0')}\r\n`
}

/** Records of 16 bytes at an address that may lie beyond 64 KB. */
function toHexText(address: number, data: Uint8Array) {
  let text = toHexRecord(4, 0, Uint8Array.of(address >> 24, (address >> 16) & 0xff))
  for (let i = 0; i < data.length; i += 16) {
    text += toHexRecord(0, (address + i) & 0xffff, data.subarray(i, i + 16))
  }
  return text
}

const image = Uint8Array.from({ length: 2021 }, (_, i) => (i * 7) & 0xff)
const small = image.subarray(0, 20)

async function prepare(text: string) {
  const line = createMemoryChannel(bytes => instrument.receive(bytes))
  const instrument = createBootloader({ breakString: settings.breakString, send: line.send })
  const connected = await connectInstrument(line.channel)
  const update = createUpdate(new TextEncoder().encode(text))
  const run = () => pass(createSerialFwUpdater(connected).updateOrvexFw(update))
  return { line, instrument, connected, update, run }
}

async function expectFreeLock({ device }: Awaited<ReturnType<typeof connectInstrument>>) {
  const writer = device.getMainWriter()
  writer.releaseLock(await writer.acquireLock())
}

it('brings the image to its addresses and the instrument back with defaults', async () => {
  // Two blocks, the second at an odd address and of odd length; an end record between them and a SUB character behind.
  const text = `${toHexText(0x20000, image)}${endRecord}${toHexText(0x30001, small.subarray(0, 19))}${endRecord}\x1a`
  const { instrument, connected, update, run } = await prepare(text)
  await expect(run()).resolves.toBe(true)

  expect(instrument.packets.map(({ address, data }) => [address, data.length])).toEqual([
    [0x20000, 1010],
    [0x20000 + 1010, 1010],
    [0x20000 + 2020, 2],
    [0x30000, 20],
  ])
  expect(instrument.packets[2].data).toEqual(Uint8Array.of(image[2020], 0xff))
  expect(instrument.packets[3].data).toEqual(Uint8Array.of(0xff, ...small.subarray(0, 19)))
  expect(instrument.commands).toEqual([
    `INVALIDATE FIRMWARE,CODE=${settings.confirmCode}`,
    'INQ',
    'WF',
    'EE',
    'VALIDATE',
    'INQ',
    `FORMAT,CODE=${settings.confirmCode}`,
    'SETDEFAULT,CONFIG',
    'SAVE,CONFIG',
  ])
  expect(Object.entries(update.updateFlags.value).filter(([, isSet]) => !isSet)).toEqual([['restarted', false]])
  expect(update.progress.value).toBeGreaterThanOrEqual(1)
  await expectFreeLock(connected)
})

it('does not invalidate anything in the bootloader', async () => {
  const { instrument, connected, run } = await prepare(toHexText(0, small))
  instrument.receive(new TextEncoder().encode('INVALIDATE FIRMWARE\r\n'))
  instrument.commands.length = 0
  connected.eState.value = 'Bootloader'
  await expect(run()).resolves.toBe(true)
  expect(instrument.commands.slice(0, 2)).toEqual(['INQ', 'WF'])
})

describe('acknowledges', () => {
  it('may be late, cut or followed by more, and nine rejections are borne', async () => {
    const { line, instrument, run } = await prepare(toHexText(0, image))
    instrument.conduct = packet => {
      if (packet <= 9) return packet === 3 ? '\x15\x15noise behind it' : '\x06\x15'
      if (packet !== 10) return undefined
      setTimeout(() => line.send(Uint8Array.of(6)), 3000)
      setTimeout(() => line.send(Uint8Array.of(6)), 4000)
      return ''
    }
    await expect(run()).resolves.toBe(true)
    // The peer counts the late one as not accepted.
    expect(instrument.packets.map(({ address }) => address)).toEqual([1010, 2020])
  })

  it.each([
    ['rejected ten times', '\x06\x15', 'Did not get ACK, got 0x06:15'],
    ['lost', '', 'Error: Timed out in 10000 ms.'],
  ])('end the update when %s', async (_, answer, message) => {
    const { instrument, connected, update, run } = await prepare(toHexText(0, small))
    instrument.conduct = () => answer
    await expect(run()).rejects.toThrow(message)
    expect(instrument.packets).toEqual([])
    expect(update.updateFlags.value).toMatchObject({ fwMode: true, uploadingDone: false })
    await expectFreeLock(connected)
  })

  it('end the update when the line ends', async () => {
    const { line, instrument, run } = await prepare(toHexText(0, small))
    instrument.conduct = () => {
      setTimeout(line.end, 100)
      return '\x06'
    }
    await expect(run()).rejects.toThrow('Firmware response ended before both ACK bytes arrived')
  })
})

it('keeps recordings and settings when it was aborted', async () => {
  const { instrument, update, run } = await prepare(toHexText(0, image))
  instrument.conduct = () => {
    update.abort.value = true
    return undefined
  }
  await expect(run()).rejects.toThrow('The firmware update was aborted')
  expect(instrument.packets).toHaveLength(1)
  expect(instrument.commands.at(-1)).toBe('INQ')
  expect(update.updateFlags.value).toMatchObject({ verifiedFw: true, formatted: false })
})

it('says at which step the instrument is not where it should be', async () => {
  const refusing = await prepare(toHexText(0, small))
  refusing.instrument.isImageValid = false
  await expect(refusing.run()).rejects.toThrow('Could not verify result from VALIDATE')

  const staying = await prepare(toHexText(0, small))
  staying.connected.eState.value = 'Bootloader'
  await expect(staying.run()).rejects.toThrow('Instrument is not in firmware mode (is 2)')

  const pellix = await prepare(toHexText(0, small))
  pellix.connected.protocol = createProtocol(pellix2Family)
  await expect(pellix.run()).rejects.toThrow('invalidateFirmware is not defined in protocol')
  expect(pellix.instrument.commands).toEqual([])
})

it('leaves the instrument alone when the file is damaged', async () => {
  const text = toHexText(0, small)
  const damaged = [text.replace(/07/, '08'), text.slice(0, -10), endRecord, text + text]
  for (const content of damaged) {
    const { instrument, run } = await prepare(content)
    await expect(run()).rejects.toThrow(/image/)
    expect(instrument.commands).toEqual([])
  }
  const { update, run, instrument } = await prepare(text)
  update.file.fileOk = false
  await expect(run()).rejects.toThrow('This firmware package is invalid and cannot be uploaded')
  expect(instrument.commands).toEqual([])
})
