/*
 * Checks which texts pass as a host, and how clicks on listed instruments and typed hosts decide
 * the address and type handed to connect. Each test gives createInstrumentChoice a bare store
 * whose connect is a mock. Timers are faked because a second click counts only while the timer of
 * the first one runs.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { InstrumentIdentity } from '@/host/protocol'
import { createInstrumentChoice, isHost, type HostChoice } from './network-host'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const pellix = { ipAddress: 0xc0a80114, instrumentType: 'pellix2', dataName: 'tavrel-500123' } as InstrumentIdentity
const ondrel = { ipAddress: 0xc0a80115, instrumentType: 'ondrel2', dataName: 'mast' } as InstrumentIdentity

it('takes addresses and names, and nothing else', () => {
  const hosts = ['192.168.1.20', 'my-instrument.local', '300.1.1.1', 'a']
  const others = ['', undefined, '-a.local', 'a-.local', 'a..b', 'a.', ' a', 'a b', 'a_b']
  expect(hosts.filter(isHost)).toEqual(hosts)
  expect(others.filter(isHost)).toEqual([])
})

it('connects with the second click on the same row, if it comes soon', async () => {
  const connect = vi.fn(async () => undefined)
  const store: HostChoice = { connect }
  const choice = createInstrumentChoice(store)
  await choice.selectDiscovered(pellix)
  expect(store).toMatchObject({ networkHostName: '192.168.1.20', hostName: 'tavrel-500123.local' })
  expect(store.hostNameAddress).toBe('192.168.1.20')
  // The timer of the first row still runs here, but the address differs, so this is a first click
  // again.
  await choice.selectDiscovered(ondrel)
  // One millisecond past the 500 of the double click, so the next click starts a new pair.
  vi.advanceTimersByTime(501)
  await choice.selectDiscovered(ondrel)
  expect(connect).not.toHaveBeenCalled()
  await choice.selectDiscovered(ondrel)
  expect(connect).toHaveBeenCalledExactlyOnceWith('network', 'ondrel2')
})

it('takes the type of the clicked row, whatever host was typed since', async () => {
  const connect = vi.fn(async () => undefined)
  const store: HostChoice = { connect }
  const choice = createInstrumentChoice(store)
  await choice.selectDiscovered(pellix)
  store.networkHostName = 'typed.local'
  await choice.connectToHost()
  expect(connect).toHaveBeenCalledWith('network', 'pellix2')
})

it('takes who has a Pellix2’s default name for one, whatever row was clicked', async () => {
  const connect = vi.fn(async () => undefined)
  const store: HostChoice = { connect }
  const choice = createInstrumentChoice(store)
  await choice.selectDiscovered(ondrel)
  // The name is tested before the selected row, and without regard to case.
  store.networkHostName = 'Tavrel-500123.local'
  await choice.connectToHost()
  expect(connect).toHaveBeenCalledWith('network', 'pellix2')
})

it('takes the typed address of a listed instrument for a click on its row', async () => {
  const connect = vi.fn(async () => undefined)
  const store: HostChoice = { connect }
  const choice = createInstrumentChoice(store, () => [ondrel, pellix])
  await choice.selectDiscovered(ondrel)
  // The selected row ends in 21, so the search goes on into the list and chooses the one with 20,
  // which also rewrites hostName.
  store.networkHostName = '192.168.1.20'
  await choice.connectToHost()
  expect(connect).toHaveBeenCalledExactlyOnceWith('network', 'pellix2')
  expect(store.hostName).toBe('tavrel-500123.local')
})

it('knows the type of the instrument that was chosen before the form was away', async () => {
  const connect = vi.fn(async () => undefined)
  const store: HostChoice = { connect }
  await createInstrumentChoice(store).selectDiscovered(pellix)
  // A new choice has nothing selected; the type comes from the module's lastChosen, whose address
  // still equals the host in the store.
  await createInstrumentChoice(store).connectToHost()
  store.networkHostName = 'typed.local'
  await createInstrumentChoice(store).connectToHost()
  expect(connect.mock.calls).toEqual([
    ['network', 'pellix2'],
    ['network', undefined],
  ])
})
