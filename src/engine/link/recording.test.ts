/*
 * Records from a device whose data channel is fed by a simulated peer, and checks what lands in
 * the file, whether it is closed and which RECORDER events are told. A fresh device and line are
 * set up for each test. Tests send a text, wait until the device has counted its bytes and only
 * then go on, so that the order of sending, starting and ending is certain.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDevice, type Device } from './device'
import type { RecorderSink } from './recorder'
import { connectPeer, type TestConnection } from './test-channel'

let device: Device
let line: TestConnection
let events: boolean[]

beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  device = createDevice()
  line = await connectPeer({ answer: () => undefined }, { withData: true })
  await device.setConnection(line.connection)
  device.start()
  events = []
  device.addEventListener('RECORDER', recording => events.push(recording))
})

afterEach(async () => {
  await device.disconnect()
  await line.close()
  vi.restoreAllMocks()
})

/**
 * A file in memory. The given write runs first and can delay or fail a chunk; one that gets
 * through after closing throws, so a file closed too early is noticed.
 */
function createFile(write: RecorderSink['write'] = async () => {}) {
  const file = {
    text: '',
    closed: false,
    async write(bytes: Uint8Array<ArrayBuffer>) {
      await write(bytes)
      if (file.closed) throw new Error('closed')
      file.text += new TextDecoder().decode(bytes)
    },
    async close() {
      file.closed = true
    },
  }
  return file
}

const send = (text: string) => line.dataPeer!.send(text)
/** Everything sent so far has reached the device. */
async function arrive(total: number) {
  await vi.waitFor(() => expect(device.connectionStats?.bytesRead.dataReader).toBe(total))
}

test('ended and started again at once, each file gets its own bytes once', async () => {
  const slowDisk = () => new Promise(resolve => setTimeout(resolve, 20))
  const [first, second] = [createFile(slowDisk), createFile()]
  device.setRecorder(first, false)
  expect(() => device.setRecorder(second)).toThrow('Is already recording')
  send('a')
  await arrive(1)
  send('b')
  await arrive(2)
  // Not awaited: "b" may still wait behind the slow write of "a" when the second recording starts.
  // The first must finish both without touching the second.
  const ended = device.endRecorder()
  device.setRecorder(second, false)
  send('c')
  await ended
  await arrive(3)
  expect(device.isRecording).toBe(true)
  await device.endRecorder()
  await expect(device.endRecorder()).rejects.toThrow('Is not recording')
  expect([first, second]).toMatchObject([
    { text: 'ab', closed: true },
    { text: 'c', closed: true },
  ])
  // There is no false between the two starts: when the first file settles, the second recording is
  // already on.
  expect(events).toEqual([true, true, false])
})

test('a disk that fails ends the recording for all to see, and the next one works', async () => {
  const full = createFile(() => Promise.reject(new Error('disk full')))
  device.setRecorder(full, false)
  send('a')
  // The failed write alone ends the recording, without a call to endRecorder.
  await vi.waitFor(() => expect(events).toEqual([true, false]))
  expect(device.isRecording).toBe(false)
  expect(full.closed).toBe(true)

  const next = createFile()
  device.setRecorder(next, false)
  send('b')
  await arrive(2)
  await device.endRecorder()
  expect(next.text).toBe('b')
})

test('who ends a recording learns that its file could not be closed', async () => {
  const file = createFile()
  // The copied write still works on the original file; only close is replaced.
  device.setRecorder({ ...file, close: () => Promise.reject(new Error('disk gone')) })
  await expect(device.endRecorder()).rejects.toThrow('disk gone')
  // The end is told before the failure reaches the caller.
  expect(events).toEqual([true, false])
})

test('a listener that fails does not make a saved recording look lost', async () => {
  device.addEventListener('RECORDER', () => Promise.reject(new Error('page gone')))
  const file = createFile()
  device.setRecorder(file)
  await device.endRecorder()
  expect(file.closed).toBe(true)
})

test('a link that breaks leaves a closed file with all that came, and ends even if the file cannot be closed', async () => {
  const file = createFile()
  device.setRecorder(file, false)
  send('abc')
  await arrive(3)
  // Breaks the link from the far side, without ending the recording first.
  line.dataPeer!.die()
  await vi.waitFor(() => expect(device.isConnected).toBe(false))
  expect(file).toMatchObject({ text: 'abc', closed: true })

  // The dead line is closed here because afterEach closes only the one that the variable holds by
  // then.
  await line.close()
  line = await connectPeer({ answer: () => undefined })
  await device.setConnection(line.connection)
  device.setRecorder({ ...file, close: () => Promise.reject(new Error('disk gone')) })
  // Must complete although closing the file fails.
  await device.disconnect()
  expect([device.isConnected, device.isRecording]).toEqual([false, false])
})

test('chunks pass only while the instrument runs, unless asked otherwise', async () => {
  const file = createFile()
  // Without the false that other tests pass, chunks count only while isRunning is set.
  device.setRecorder(file)
  send('a')
  // Without this wait "a" could arrive after the flag is set and be written too.
  await arrive(1)
  device.state.isRunning.value = true
  send('b')
  await arrive(2)
  await device.endRecorder()
  expect(file.text).toBe('b')
})
