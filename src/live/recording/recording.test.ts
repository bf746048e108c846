/*
 * Runs recordings from a simulated link to files held in memory, on fake time. Bytes put on the
 * link travel through the device into the recorder, while records added to the instrument's data
 * store drive the count towards a limit; the two paths meet only in the recorder. The disk is a
 * map from path to contents plus a set of open paths, so tests can compare what was written and
 * see whether a file was left open. The setup before each test rebuilds all of this shared state.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDevice } from '@/engine/link/device'
import { collectNotifications } from '@/instruments/logging/test-notifications'
import { Ondrel2Instrument } from '@/instruments/objects/families/ondrel2'
import { encodeStringRecord } from '@/records/orvex/string-data'
import type { RecordingOptions } from './data-recorder'
import { endRecording, startRecording } from './recording'
import { createPathFileHandle, nameSplitFile } from './recording-file'

let instrument: Ondrel2Instrument
let line: ReadableStreamDefaultController<Uint8Array>
let files: Map<string, string>
let open: Set<string>
/**
 * The path that refuses to open, and the exact text of a chunk that refuses to be written.
 */
let failsAt: { open?: string; write?: string }

const split: RecordingOptions = { limit: { mode: 'samples', value: 2 }, onLimit: 'createNewFile' }
/**
 * Also lets promises settle between timers, which the recorder's queue of writes needs.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const start = (options?: RecordingOptions, path = '/d/x.odl') =>
  startRecording(instrument, createPathFileHandle(path), options)
const asText = (bytes: Uint8Array) => Buffer.from(bytes).toString('latin1')

/** One record for each letter, with a tenth of a second after each. */
async function send(letters: string, className = 'CurrentProfileDataV7') {
  // The bytes go ahead of their record, and the wait outlasts both the disk's 10 ms and the 50 ms
  // period of the sample counter. So a letter is written and counted before the next one comes,
  // and a limit of 2 splits "abc" into "ab" and "c".
  for (const letter of letters) {
    line.enqueue(Buffer.from(letter))
    instrument.data.addData({ className, id: 0, isValid: true, toObject: () => ({ string: `text ${letter}` }) })
    await pass(100)
  }
}

beforeEach(async () => {
  // Comes before the device and the recorder set up their timers, so that they run on fake time
  // too.
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  files = new Map()
  open = new Set()
  failsAt = {}
  // A slow disk, whose handles are the paths.
  const disk = () => new Promise(resolve => setTimeout(resolve, 10))
  vi.stubGlobal('window', {
    fileWriterBridge: {
      async open(path: string) {
        if (path === failsAt.open) throw new Error('No permission')
        files.set(path, '')
        open.add(path)
        return path
      },
      async write(path: string, bytes: Uint8Array) {
        await disk()
        // A write to a closed path fails as well, so one that comes after its file's close shows
        // up as a failed recording.
        if (asText(bytes) === failsAt.write || !open.has(path)) throw new Error('No space left')
        files.set(path, files.get(path) + asText(bytes))
      },
      close: async (path: string) => void open.delete(path),
      exists: async (path: string) => files.has(path),
    },
  })
  const device = createDevice()
  const readable = new ReadableStream<Uint8Array>({ start: controller => void (line = controller) })
  const commandConnection = { readable, writable: new WritableStream(), setDisconnectListener: () => undefined }
  await device.setConnection({ type: 'UART', commandConnection, disconnectAll: async () => undefined })
  device.start()
  instrument = new Ondrel2Instrument(device, 'Generic')
  instrument.data.start()
  // Ending the recording with the stream depends on a change from true to false, so the stream has
  // to be on beforehand.
  instrument.isStreaming.value = true
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a series holds every byte once, and its later files begin with the first text of the stream', async () => {
  const told = collectNotifications()
  await start({ ...split, includeHeader: true })
  await send('S', 'StringData')
  // The pause lets the text of S reach the recorder before T comes; only the first text is
  // retained. Neither counts as a sample, so the first file takes S and T on top of its two
  // records.
  await pass(500)
  await send('T', 'StringData')
  await pass(500)
  await send('abcde')
  await endRecording(instrument)
  const header = asText(encodeStringRecord('text S', 0x30))
  expect([...files]).toEqual([
    ['/d/x.odl', 'STab'],
    ['/d/x_001.odl', `${header}cd`],
    ['/d/x_002.odl', `${header}e`],
  ])
  expect(open.size).toBe(0)
  expect(told.slice(-3)).toEqual([
    'Recording file closed: x_001.odl',
    'Recording file created: x_002.odl',
    'Recording file closed: x_002.odl',
  ])
})

test('a series passes the files of an earlier one by', async () => {
  files.set('/d/x_001.odl', 'earlier')
  await start(split)
  await send('abc')
  expect(Object.fromEntries(files)).toEqual({ '/d/x.odl': 'ab', '/d/x_001.odl': 'earlier', '/d/x_002.odl': 'c' })
})

test.each<[RecordingOptions, string[], boolean]>([
  [{}, ['abcdefghijklm'], true],
  [{ ...split, onLimit: 'stopRecording' }, ['ab'], false],
  [{ limit: { mode: 'duration', value: 1 }, onLimit: 'createNewFile' }, ['abcdefghij', 'klm'], true],
])('%j', async (options, contents, isRecording) => {
  await start(options)
  await send('abcdefghijklm')
  expect([...files.values()]).toEqual(contents)
  expect(instrument.device.isRecording).toBe(isRecording)
})

test.each([
  ['a full disk', { write: 'b' }, 'No space left', ['a']],
  ['a next file that does not open', { open: '/d/x_001.odl' }, 'No permission', ['ab']],
])('%s ends the recording, and the user is told once', async (_, failure, message, contents) => {
  const told = collectNotifications()
  // Taken before the start, because the instrument may have timers of its own; the recording must
  // leave none behind.
  const timers = vi.getTimerCount()
  failsAt = failure
  await start(split)
  await send('abcde')
  expect(told.filter(text => !text.startsWith('Recording file'))).toEqual([`The recording has ended: ${message}`])
  expect([...files.values()]).toEqual(contents)
  expect([instrument.device.isRecording, open.size, vi.getTimerCount()]).toEqual([false, 0, timers])
})

test.each([
  ['another page stops the stream', () => void (instrument.isStreaming.value = false)],
  ['the link ends', () => void instrument.device.disconnect()],
])('the file is closed with all that came when %s', async (_, interrupt) => {
  await start({ limit: { mode: 'duration', value: 1 }, onLimit: 'createNewFile' })
  await send('ab')
  // Only 1 ms passes before the interruption, so the disk has not yet answered for "c". The 3
  // seconds afterwards exceed the limit of one second, which must not begin another file.
  line.enqueue(Buffer.from('c'))
  await pass(1)
  interrupt()
  await pass(3000)
  expect([...files]).toEqual([['/d/x.odl', 'abc']])
  expect(open.size).toBe(0)
})

test('chunks that come faster than the disk answers do not pile up', async () => {
  await start()
  for (let i = 0; i < 1000; i++) line.enqueue(Buffer.from(String(i % 10)))
  // One write per chunk would take 10 seconds at 10 ms each; 50 ms suffice only when waiting
  // chunks are joined.
  await pass(50)
  expect(files.get('/d/x.odl')).toBe('0123456789'.repeat(100))
})

test('a disk that hangs ends the recording before anything is dropped unseen', async () => {
  const told = collectNotifications()
  const hanging = { write: () => new Promise(() => undefined), close: async () => undefined }
  await startRecording(instrument, { name: 'x', createWritable: async () => hanging })
  const chunk = new Uint8Array(2 ** 22)
  // Twenty chunks of 4 MiB make 80 MiB, above the 64 MiB that may wait. The unanswered write never
  // lowers the backlog.
  for (let i = 0; i < 20; i++) await pass(1).then(() => line.enqueue(chunk))
  expect(told.at(-1)).toContain('the disk takes no more data')
  expect(instrument.device.isRecording).toBe(false)
})

test('a second start harms neither the running recording nor its file', async () => {
  // Both starts find no recording and open their files; the second is refused only when it hands
  // over its recorder, and must close its own file. Its limit of one second must not end the first
  // recording during the later wait.
  const [, second] = await Promise.allSettled([start(), start({ limit: { mode: 'duration', value: 1 } }, '/d/y.odl')])
  expect(second).toMatchObject({ reason: { message: 'Is already recording' } })
  await send('a')
  // Refused before the file is opened, which would have emptied the one being recorded.
  await expect(start()).rejects.toThrow('Is already recording')
  await pass(2000)
  await send('b')
  expect(files.get('/d/x.odl')).toBe('ab')
  expect([...open]).toEqual(['/d/x.odl'])
})

test('a stream that ends while the file is being chosen is not recorded', async () => {
  // The stream ends while the dialog is open, before the path is returned.
  const showSaveDialog = async () => ((instrument.isStreaming.value = false), { filePath: '/d/x.odl' })
  Object.assign(window, { fileDialogBridge: { showSaveDialog } })
  await expect(startRecording(instrument)).rejects.toThrow('not streaming')
  expect(files.size).toBe(0)
})

test('a duration below a second opens nothing', async () => {
  await expect(start({ limit: { mode: 'duration', value: 0 } })).rejects.toThrow('at least 1 second')
  expect(files.size).toBe(0)
})

test('a split file has the extension of its instrument, whatever the first one has', () => {
  expect(nameSplitFile('run1', 'veyra', 1)).toBe('run1_001.orvex')
  // Only the family's own extension is taken off, and the number is padded to three digits but
  // never cut.
  expect(nameSplitFile('a.odl.plx2', 'pellix2', 1000)).toBe('a.odl_1000.plx2')
})
