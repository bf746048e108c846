import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createNetworkBoard, type BoardReply, type BoardRequest } from '../../../simulator/firmware/network-board'
import { createSecProtocol } from './network-board'
import { connectInstrument, createMemoryChannel, createUpdate, pass } from './test-instrument'

beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ['log', 'error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

async function connectBoard(answer: (request: BoardRequest) => BoardReply | undefined) {
  const line = createMemoryChannel(bytes => board.receive(bytes))
  const board = createNetworkBoard({ send: line.send, answer })
  const instrument = await connectInstrument(createMemoryChannel(() => {}).channel, line.channel)
  return { line, board, instrument, client: createSecProtocol(instrument) }
}

const latin = (text: string) => new Uint8Array(Buffer.from(text, 'latin1'))

describe('records', () => {
  it('are read whole, however their frame is cut', async () => {
    const info = Buffer.alloc(2048)
    info.writeUInt16LE(3, 0)
    info.write('0042', 12)
    info.write('Veyra', 124)
    // Zeros alone come in the last piece: the checksum of what came before fits already.
    const { client } = await connectBoard(() => ({ payload: info, cuts: [4, 11, 1400] }))
    const record = await pass(client.getBoardInfo())
    expect(record).toMatchObject({ version: 3, serialNumber: '0042', instrumentType: 'Veyra', valid: 0 })
    expect(record.expansion).toHaveLength(1840)
  })

  it('come back to the board as they were, texts cut in bytes', async () => {
    const stored = Buffer.from(Array.from({ length: 2048 }, (_, i) => ((i * 13) % 96) + 32))
    const { client, board } = await connectBoard(({ code }) => (code === 'GN' ? { payload: stored } : { status: 7 }))
    const config = await pass(client.getNetworkConfig())
    expect(config.ipv4Addr).toBe(stored.readUInt32LE(392))
    await expect(pass(client.setNetworkConfig(config))).resolves.toBe(true)
    expect(board.requests.at(-1)).toEqual({ code: 'SN', payload: stored })

    await pass(client.setNetworkConfig({ ...config, hostName: 'ø'.repeat(100), timeZone: 'UTC' }))
    const sent = board.requests.at(-1)!.payload
    expect(sent.subarray(260, 390)).toEqual(Buffer.concat([Buffer.from('ø'.repeat(64)), stored.subarray(388, 390)]))
    expect(sent.subarray(420, 452).toString()).toBe('UTC'.padEnd(32, '\0'))
  })

  it.each<[string, BoardReply | undefined, string]>([
    ['an error', { status: 0x1515, payload: latin('busy') }, 'SEC Error: busy'],
    ['neither success nor error', { status: 1 }, 'Invalid data object received'],
    ['too little', { payload: latin('short') }, 'Invalid data object received'],
    ['nothing', undefined, 'Invalid SEC response'],
  ])('are refused when the board answers %s, and the next request works', async (_, reply, message) => {
    let next: BoardReply | undefined = reply
    const { client } = await connectBoard(() => next)
    await expect(pass(client.getPtpStatus())).rejects.toThrow(message)
    next = { payload: new Uint8Array(new Float32Array([0, 1.5, 2, 3, 4, 5]).buffer) }
    await expect(pass(client.getPtpStatus())).resolves.toMatchObject({ oneWayDelay: 1.5, drift: 5 })
  })

  it('are given up when stray bytes keep coming in their place', async () => {
    const { client, line } = await connectBoard(() => void setInterval(() => line.send(latin('???')), 2000))
    const start = Date.now()
    await expect(pass(client.getBoardInfo())).rejects.toThrow('Invalid SEC response')
    expect(Date.now() - start).toBeLessThan(15_000)
  })
})

describe('upgrade', () => {
  const image = Uint8Array.from({ length: 8193 }, (_, i) => i & 0xff)

  function toStatus(bbpMessage: string, secProgress = 0) {
    const status = Buffer.alloc(136)
    status.writeUInt16LE(40, 0)
    status.write(bbpMessage, 4)
    status.writeUInt16LE(secProgress, 68)
    return { payload: status }
  }
  const stepOf = ({ payload }: BoardRequest) => payload.readUInt16LE(0)

  it('sends block by block, waits for the installation and restarts the board', async () => {
    let polls = 0
    const { client, board, instrument } = await connectBoard(request => {
      if (request.code === 'PR') return undefined
      return stepOf(request) === 4 ? toStatus(++polls < 3 ? 'Installing' : 'TAVREL AS') : {}
    })
    const update = createUpdate(image, { type: 'orx', fileOk: true })
    await expect(pass(client.updateSecFw(update))).resolves.toBe(true)
    const upgrades = board.requests.filter(({ code }) => code === 'UG').map(({ payload }) => payload)
    expect(upgrades.map(payload => payload.subarray(0, 4).toString('hex') + ` ${payload.length}`)).toEqual([
      '01000000 8196',
      '03000100 5',
      '02000000 4',
      ...Array(3).fill('0400 2'),
    ])
    expect(upgrades[1][4]).toBe(image[8192])
    expect(board.requests.at(-1)?.code).toBe('PR')
    expect(update.updateFlags.value).toMatchObject({ uploadingDone: true, verifiedFw: true, restarted: true })
    expect(update.progress.value).toBe(1)
    const writer = instrument.device.getMainWriter()
    writer.releaseLock(await writer.acquireLock())
  })

  it('restarts the board also when it never says that it is done', async () => {
    const { client, board } = await connectBoard(request =>
      request.code === 'UG' && stepOf(request) === 4 ? toStatus('', 80) : {},
    )
    await expect(pass(client.updateSecFw(createUpdate(image)), 500)).resolves.toBe(true)
    expect(board.requests.filter(({ payload }) => payload.length === 2)).toHaveLength(1500)
    expect(board.requests.at(-1)?.code).toBe('PR')
  })

  it.each([
    ['while it sends', 1, ['0100', '0200'], false],
    ['while the board installs', 4, ['0100', '0300', '0200', '0400'], true],
  ])('never restarts the board when aborted %s', async (_, abortAt, steps, uploadingDone) => {
    const update = createUpdate(image)
    const { client, board } = await connectBoard(request => {
      if (stepOf(request) === abortAt) update.abort.value = true
      return stepOf(request) === 4 ? toStatus('Installing') : {}
    })
    await expect(pass(client.updateSecFw(update))).rejects.toThrow('The firmware update was aborted')
    expect(board.requests.map(({ payload }) => payload.toString('hex', 0, 2))).toEqual(steps)
    expect(update.updateFlags.value).toMatchObject({ uploadingDone, verifiedFw: false, restarted: false })
  })

  it('stops at a lost block and keeps a damaged package away from the board', async () => {
    const { client, board } = await connectBoard(request => (stepOf(request) === 3 ? undefined : {}))
    await expect(pass(client.updateSecFw(createUpdate(image)))).rejects.toThrow('Invalid SEC response')
    expect(board.requests).toHaveLength(2)
    await expect(pass(client.updateSecFw(createUpdate(image, { fileOk: false })))).rejects.toThrow('package is invalid')
    expect(board.requests).toHaveLength(2)
  })
})

it('needs a network link', async () => {
  const instrument = await connectInstrument(createMemoryChannel(() => {}).channel)
  expect(() => createSecProtocol(instrument)).toThrow('network connection required')
  await instrument.device.disconnect()
  expect(() => createSecProtocol(instrument)).toThrow('device is not connected')
})
