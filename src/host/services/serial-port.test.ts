/*
 * Runs the serial port and chooser services against a linked pair of ports, made anew for each
 * test. The service opens `pair.port`, while the test holds the other end, `pair.instrument`, as a
 * plain file and plays the device: what one end writes, the other reads. `pair.pull()` takes the
 * adapter away, in one test as the event under examination and after each test as cleanup.
 */
import { open, type FileHandle } from 'node:fs/promises'
import { SerialPort } from 'serialport'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { SerialPortEntry } from '@/host/protocol'
import { runService } from '@/host/services/test-service'
import { createSerialChooserService } from '@/host/services/serial-chooser'
import { createSerialService } from '@/host/services/serial-port'
import { createSerialPair, type SerialPair } from '../../../e2e/helpers/serial-pair'

let pair: SerialPair
let instrument: FileHandle
beforeEach(async () => {
  pair = await createSerialPair()
  instrument = await open(pair.instrument, 'r+')
})
// This also runs after a failed test, so the stubbed list of ports never reaches the next one.
afterEach(async () => {
  vi.unstubAllEnvs()
  await instrument.close().catch(() => {})
  await pair.pull()
})

it('carries all byte values both ways at an uncommon rate', async () => {
  // Values wrap at 256, so 2000 bytes pass through all of them seven times and end at 207.
  const bytes = Uint8Array.from({ length: 2000 }, (_, index) => index)
  const port = runService(createSerialService)
  await port.call('open', pair.port, { baudRate: 1250000 })
  await instrument.write(bytes)
  expect([...(await port.waitForBytes('data', bytes.length))]).toEqual([...bytes])
  await port.call('write', bytes.subarray(0, 256))
  // The buffer has room for more than the 256 bytes, so surplus bytes would show in the
  // comparison.
  const { buffer, bytesRead } = await instrument.read(Buffer.alloc(1000))
  expect([...buffer.subarray(0, bytesRead)]).toEqual([...bytes.subarray(0, 256)])
  await port.dispose()
})

it('tells a busy port from one that is not there, and frees it on close', async () => {
  const [first, second] = [runService(createSerialService), runService(createSerialService)]
  await first.call('open', pair.port, { baudRate: 115200 })
  // The service refuses this one itself, because it already has a port. The next refusal comes
  // from the system and is turned into the text on which pages try again; a missing file keeps its
  // own message.
  await expect(first.call('open', pair.port, { baudRate: 115200 })).rejects.toThrow('The port is already open')
  await expect(second.call('open', pair.port, { baudRate: 115200 })).rejects.toThrow('Failed to open serial port')
  await expect(second.call('open', '/dev/none', { baudRate: 115200 })).rejects.toThrow(/No such file/)
  await first.call('close')
  await second.call('open', pair.port, { baudRate: 115200 })
  // A page that goes away while its port opens must not keep it.
  await second.dispose()
  // Not awaited, so that `dispose` meets an opening under way. It has to wait for that and then
  // close, or the next `open` finds the port busy.
  void first.call('open', pair.port, { baudRate: 9600 })
  await first.dispose()
  await second.call('open', pair.port, { baudRate: 115200 })
  await second.dispose()
})

it('takes a break on a port without modem lines as done, but no other failure', async () => {
  const port = runService(createSerialService)
  // The service creates its port inside `open`, so only the prototype can be watched. The spy
  // keeps a reference to the one signals object that the service changes, so each check must come
  // before the next `setSignals`.
  const set = vi.spyOn(SerialPort.prototype, 'set')
  await port.call('open', pair.port, { baudRate: 9600 })
  expect(set.mock.lastCall?.[0]).toEqual({ brk: false, dtr: true, rts: true })
  await port.call('setSignals', { break: true })
  expect(set.mock.lastCall?.[0]).toEqual({ brk: true, dtr: true, rts: true })
  await port.call('setSignals', { break: false })
  // This text lacks "Inappropriate ioctl", the one failure that the service swallows.
  set.mockImplementationOnce((_, done) => done?.(new Error('Input/output error, cannot set')))
  await expect(port.call('setSignals', { break: true })).rejects.toThrow('Input/output error')
  set.mockRestore()
  await port.dispose()
})

it('reports a pulled adapter once', async () => {
  const port = runService(createSerialService)
  await port.call('open', pair.port, { baudRate: 115200 })
  await pair.pull()
  await port.waitForEvent('removed')
  await expect(port.call('write', new Uint8Array(1))).rejects.toThrow('The port is not open')
  // Longer than the service's removal check of 1000 ms, so a timer left running would report a
  // second time.
  await new Promise(resolve => setTimeout(resolve, 1100))
  expect(port.events.filter(([name]) => name === 'removed')).toHaveLength(1)
})

it('lets the page choose from the list that it was sent', async () => {
  vi.stubEnv('QUORVANE_SERIAL_PORTS', ` ${pair.port}, /dev/other`)
  const chooser = runService(createSerialChooserService)
  const lists = () => chooser.events.filter(([name]) => name === 'uart-list')

  const superseded = chooser.call('requestPort')
  // The service stores the request in the same step that sends the list, so after this event the
  // second request has one to cancel.
  await chooser.waitForEvent('uart-list')
  const chosen = chooser.call('requestPort')
  expect(await superseded).toBeUndefined()
  expect(lists()).toHaveLength(2)
  const [, ports] = lists()[1] as [string, SerialPortEntry[]]
  expect(ports).toContainEqual({ portId: pair.port, portName: pair.port })
  await chooser.call('select', pair.port)
  expect(await chosen).toMatchObject({ portId: pair.port })

  for (const answer of ['', '/dev/not-in-the-list']) {
    const cancelled = chooser.call('requestPort')
    await expect
      .poll(() => chooser.call('select', answer).then(() => Promise.race([cancelled, 'pending'])))
      .toBeUndefined()
  }
})

it('goes on with a long write while bytes come in now and then', async () => {
  const port = runService(createSerialService)
  await port.call('open', pair.port, { baudRate: 115200 })
  const size = 256 * 1024
  const written = port.call('write', new Uint8Array(size))
  // At least 64 reads are needed, so at least four bytes go the other way. They are sent only
  // after reads: if the write stalls, no further byte comes to wake it, and the test runs out of
  // time.
  for (let received = 0, reads = 1; received < size; reads++) {
    received += (await instrument.read(Buffer.alloc(4096))).bytesRead
    if (reads % 16 === 0) await instrument.write('.')
    await new Promise(resolve => setTimeout(resolve, 3))
  }
  await written
  await port.dispose()
})
