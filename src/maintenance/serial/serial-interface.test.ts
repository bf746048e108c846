// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { error } from '../../../simulator/peer/replies'
import { connectBench, settle } from '../test-bench'
import { readSerialInterface, setInterfaceAndDisconnect } from './serial-interface'

it('changes the interface of an instrument that has fallen asleep, and the next connect saves it', async () => {
  const { getInstrument, connection, host, connect, listChanges } = await connectBench(
    'serial',
    'ondrel2',
    'INST RS="232"',
  )
  expect(await settle(readSerialInterface(getInstrument()))).toBe('RS-232')
  await vi.advanceTimersByTimeAsync(120_000)
  await settle(setInterfaceAndDisconnect(getInstrument(), 'RS-422'))
  expect(host.received.at(-1)).toBe('SETINST,RS=422')
  expect(connection).toMatchObject({ serialPortType: 422, isChangingSerialProtocol: true, isConnectedDevice: false })
  await connect()
  expect(listChanges()).toEqual(['SETINST,RS=422', 'SAVE,INST'])
})

it.each([
  ['ondrel2', 'RS-232', ['SETINST,RS=232'], ['Failed to set serial protocol']],
  ['pellix2', 'RS-232', [], ['Failed to set serial protocol']],
  ['ondrel2', 'Unknown', [], []],
])(
  'disconnects a %s that does not change to %s, and expects no new converter',
  async (family, choice, commands, news) => {
    const { getInstrument, connection, host, told, listChanges } = await connectBench('serial', family)
    host.conduct = () => ({ refusal: error() })
    await settle(setInterfaceAndDisconnect(getInstrument(), choice))
    expect([listChanges(), told]).toEqual([commands, news])
    expect(connection).toMatchObject({ serialPortType: 422, isChangingSerialProtocol: false, isConnectedDevice: false })
  },
)
