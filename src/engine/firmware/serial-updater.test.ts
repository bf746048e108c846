import { Duplex } from 'node:stream'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { settings } from '@/base/settings'
import { pellix2Family } from '@/commands/families'
import { createProtocol } from '@/engine/protocol/protocol'
import { endRecord, toHexText } from '../../../simulator/firmware/images'
import { createOrvexInstrument } from '../../../simulator/instrument/orvex'
import { findModel } from '../../../simulator/models'
import { createPeer } from '../../../simulator/peer/peer'
import { createSerialFwUpdater } from './serial-updater'
import { connectInstrument, createMemoryChannel, createUpdate, pass } from './test-instrument'

beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const image = Uint8Array.from({ length: 2021 }, (_, i) => (i * 7) & 0xff)
const small = image.subarray(0, 20)

async function prepare(text: string) {
  const instrument = createOrvexInstrument(findModel('veyra'))
  const { bootloader } = instrument.firmware!
  const line = createMemoryChannel(bytes => void farEnd.push(bytes))
  const farEnd = new Duplex({
    read() {},
    write(bytes, _, done) {
      line.send(bytes)
      done()
    },
  })
  const { received } = createPeer(farEnd, {
    ...instrument.form,
    answer: (command, _, isNmea) => instrument.answer(command, isNmea),
    replied: instrument.replied,
  })
  const listCommands = () => received.filter(command => command !== '@@@@@@' && command !== settings.breakString)
  const connected = await connectInstrument(line.channel)
  const update = createUpdate(new TextEncoder().encode(text))
  const run = () => pass(createSerialFwUpdater(connected).updateOrvexFw(update))
  return { line, farEnd, instrument, bootloader, listCommands, connected, update, run }
}

async function expectFreeLock({ device }: Awaited<ReturnType<typeof connectInstrument>>) {
  const writer = device.getMainWriter()
  writer.releaseLock(await writer.acquireLock())
}

it('brings the image to its addresses and the instrument back with defaults', async () => {
  // Two blocks, the second at an odd address and of odd length; an end record between them and a SUB character behind.
  const text = `${toHexText(0x20000, image)}${endRecord}${toHexText(0x30001, small.subarray(0, 19))}${endRecord}\x1a`
  const { bootloader, listCommands, connected, update, run } = await prepare(text)
  await expect(run()).resolves.toBe(true)

  expect(bootloader.packets.map(({ address, data }) => [address, data.length])).toEqual([
    [0x20000, 1010],
    [0x20000 + 1010, 1010],
    [0x20000 + 2020, 2],
    [0x30000, 20],
  ])
  expect(bootloader.packets[2].data).toEqual(Uint8Array.of(image[2020], 0xff))
  expect(bootloader.packets[3].data).toEqual(Uint8Array.of(0xff, ...small.subarray(0, 19)))
  expect(listCommands()).toEqual([
    `INVALIDATE FIRMWARE,CODE=${settings.confirmCode}`,
    'INQ',
    'WF',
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
  const { instrument, listCommands, connected, run } = await prepare(toHexText(0, small))
  instrument.enter('bootloader')
  connected.eState.value = 'Bootloader'
  await expect(run()).resolves.toBe(true)
  expect(listCommands().slice(0, 2)).toEqual(['INQ', 'WF'])
})

describe('acknowledges', () => {
  it('may be late, cut or followed by more, and nine rejections are borne', async () => {
    const { line, bootloader, run } = await prepare(toHexText(0, image))
    bootloader.conduct = packet => {
      if (packet <= 9) return packet === 3 ? '\x15\x15noise behind it' : '\x06\x15'
      if (packet !== 10) return undefined
      setTimeout(() => line.send(Uint8Array.of(6)), 3000)
      setTimeout(() => line.send(Uint8Array.of(6)), 4000)
      return ''
    }
    await expect(run()).resolves.toBe(true)
    // The peer counts the late one as not accepted.
    expect(bootloader.packets.map(({ address }) => address)).toEqual([1010, 2020])
  })

  it.each([
    ['rejected ten times', '\x06\x15', 'Did not get ACK, got 0x06:15'],
    ['lost', '', 'Error: Timed out in 10000 ms.'],
  ])('end the update when %s', async (_, answer, message) => {
    const { bootloader, connected, update, run } = await prepare(toHexText(0, small))
    bootloader.conduct = () => answer
    await expect(run()).rejects.toThrow(message)
    expect(bootloader.packets).toEqual([])
    expect(update.updateFlags.value).toMatchObject({ fwMode: true, uploadingDone: false })
    await expectFreeLock(connected)
  })

  it('end the update when the line ends', async () => {
    const { line, bootloader, run } = await prepare(toHexText(0, small))
    bootloader.conduct = () => {
      setTimeout(line.end, 100)
      return '\x06'
    }
    await expect(run()).rejects.toThrow('Firmware response ended before both ACK bytes arrived')
  })
})

it('keeps recordings and settings when it was aborted', async () => {
  const { bootloader, listCommands, update, run } = await prepare(toHexText(0, image))
  bootloader.conduct = () => {
    update.abort.value = true
    return undefined
  }
  await expect(run()).rejects.toThrow('The firmware update was aborted')
  expect(bootloader.packets).toHaveLength(1)
  expect(listCommands().at(-1)).toBe('INQ')
  expect(update.updateFlags.value).toMatchObject({ verifiedFw: true, formatted: false })
})

it('finishes the packet that has begun when it is aborted', async () => {
  const { farEnd, bootloader, update, run } = await prepare(toHexText(0, image))
  farEnd.on('data', (piece: Buffer) => void (update.abort.value ||= piece.length === 256))
  bootloader.isImageValid = false
  await expect(run()).rejects.toThrow('The firmware update was aborted')
  expect(bootloader.packets.map(({ data }) => data.length)).toEqual([1010])
})

it('gives up on a bootloader that goes on refusing unasked', async () => {
  const { line, bootloader, connected, run } = await prepare(toHexText(0, small))
  bootloader.conduct = packet => {
    if (packet === 1) setInterval(() => line.send(Uint8Array.of(0x15, 0x15)), 1000)
    return '\x15\x15'
  }
  await expect(run()).rejects.toThrow('Did not get ACK, got 0x15:15')
  await expectFreeLock(connected)
})

it('says at which step the instrument is not where it should be', async () => {
  const refusing = await prepare(toHexText(0, small))
  refusing.bootloader.isImageValid = false
  await expect(refusing.run()).rejects.toThrow('Could not verify result from VALIDATE')

  const staying = await prepare(toHexText(0, small))
  staying.connected.eState.value = 'Bootloader'
  await expect(staying.run()).rejects.toThrow('Instrument is not in firmware mode (is 2)')

  const pellix = await prepare(toHexText(0, small))
  pellix.connected.protocol = createProtocol(pellix2Family)
  await expect(pellix.run()).rejects.toThrow('invalidateFirmware is not defined in protocol')
  expect(pellix.listCommands()).toEqual([])
})

it('leaves the instrument alone when the file is damaged', async () => {
  const text = toHexText(0, small)
  const damaged = [text.replace(/07/, '08'), text.slice(0, -10), endRecord, text + text]
  for (const content of damaged) {
    const { listCommands, run } = await prepare(content)
    await expect(run()).rejects.toThrow(/image/)
    expect(listCommands()).toEqual([])
  }
  const { listCommands, update, run } = await prepare(text)
  update.file.fileOk = false
  await expect(run()).rejects.toThrow('This firmware package is invalid and cannot be uploaded')
  expect(listCommands()).toEqual([])
})
