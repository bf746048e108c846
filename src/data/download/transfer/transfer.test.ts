// @vitest-environment happy-dom
import { randomBytes } from 'node:crypto'
import { unzipSync } from 'fflate'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { ref, watch } from 'vue'
import { sleep } from '@/base/timing'
import { skipWaiting } from '@/engine/link/test-channel'
import { error } from '../../../../simulator/peer/replies'
import { groupRecorderFiles } from '../recorder-files'
import { connectRecorder, listed } from '../test-recorder'
import { downloadDatasetZip } from './dataset-zip'
import { chooseDownloadTarget, chooseSavePath, openDownloadWriter } from './download-target'
import { downloadFileRange } from './serial-download'

/**
 * Vitest lifts `vi.mock` above the imports, so what its factories hand out has to be made in
 * `vi.hoisted`, or it would not exist yet.
 */
const confirmDialog = vi.hoisted(() => vi.fn())
vi.mock('@/components/confirm-dialog', () => ({ confirmDialog }))
/**
 * The request sizes expected below, 854 bytes for a full chunk, go with this rate.
 */
const connection = vi.hoisted(() => ({ baudRate: 9600, onNetworkConnection: false }))
vi.mock('@/instruments/stores/connection-store', () => ({ useConnectionStore: () => connection }))

/**
 * The odd length makes the last request uneven, and random content lets a lost, doubled or
 * misplaced chunk show in the comparison.
 */
const bytes = randomBytes(2001)
const file = listed('A.odl', bytes.length)
const transfer = { progress: ref(0), isCanceled: ref(false) }
// All tests share the one transfer, so a cancel left standing by one would end the next one's
// download at its start.
beforeEach(() => void (transfer.isCanceled.value = false))

async function start() {
  const recorder = await connectRecorder({ 'A.odl': bytes, 'A.cfg': bytes.subarray(0, 5) })
  return { ...recorder, download: () => downloadFileRange(file, 0, bytes.length, transfer, recorder.target) }
}

/**
 * Options that a caller passes are replaced whole by the short timeout, while a command without
 * options goes through as it is. `execute` has to be bound before the spy is set, or the mock
 * would call itself.
 */
async function startImpatient(timeout = 600) {
  skipWaiting()
  const recorder = await start()
  const execute = recorder.instrument.executeCommand.bind(recorder.instrument)
  const impatience = vi.spyOn(recorder.instrument, 'executeCommand')
  impatience.mockImplementation((request, options) => execute(request, options && { timeout }))
  return { ...recorder, impatience }
}

test('asks for even numbers of bytes that suit the rate', async () => {
  const { download, saved, getRequests } = await start()
  await download()
  // 2001 is 854 + 854 + 293, and the odd rest is asked for as 294. That reaches one byte past the
  // end of the file, yet the saved copy must have 2001.
  expect(getRequests()).toEqual(
    ['SA=0,LEN=854', 'SA=854,LEN=854', 'SA=1708,LEN=294'].map(range => `DOWNLOAD,FN="A.odl",${range},CRC=0,CKS=1`),
  )
  expect(saved.get('A.odl')).toEqual(bytes)
  expect(transfer.progress.value).toBe(2001)
})

test('a part has its place in its name, and not the byte that made its request even', async () => {
  const { target, saved } = await start()
  await downloadFileRange(file, 100, 51, transfer, target)
  expect(saved.get('A.100-51.odl')).toEqual(bytes.subarray(100, 151))
  // 2000 + 2 is 2002, one more than the file has: such a range is refused, not cut short.
  await expect(downloadFileRange(file, 2000, 2, transfer, target)).rejects.toThrow('Length is larger than file size')
})

test('short replies and four bad ones in a row leave no hole', async () => {
  const { download, saved, simulated, orders } = await start()
  // A request for 854 bytes now gets 333 at most, so the next one must start where the received
  // bytes end, not where the requested ones would have.
  simulated.recorder.longestReply = 333
  // The first request goes well and the next four fail, one short of the five at which a download
  // gives up. After that `shift` gives undefined and the replies are normal again.
  const troubles = [{}, { damageAt: 50 }, { refusal: error() }, { refusal: '0\r\n46476\r\nOK\r\n' }, { damageAt: 9 }]
  orders.conduct = command => (command.startsWith('DOWNLOAD') ? troubles.shift() : undefined)
  await download()
  expect(saved.get('A.odl')).toEqual(bytes)
})

// In the first row 900 ms outlast the timeout of 600, so the request is repeated while its first
// answer is still on the way. In the second, 400 ms would be in time, and it is the noise that
// spoils the attempt. Either way one range can be answered twice, and a surplus answer taken for
// the next chunk would put the same bytes into the file again.
test.each([
  ['a late reply', [{ delayMs: 900 }, { delayMs: 200 }]],
  ['a reply that noise came before', [{ stray: true, delayMs: 400 }, { delayMs: 200 }]],
])('after %s, that to the repeated request is not taken for the next chunk', async (_, troubles) => {
  const { download, saved, orders, peer } = await startImpatient()
  orders.conduct = () => {
    const trouble = troubles.shift()
    if (trouble && 'stray' in trouble) peer.send('?\r\n')
    return trouble
  }
  await download()
  expect(saved.get('A.odl')).toEqual(bytes)
})

test.each([
  ['a damaged byte count', { damageAt: 0 }],
  ['a line of noise', { noise: '?\r\n' }],
])('a slow instrument loses one attempt by %s', async (_, glitch) => {
  skipWaiting()
  const { download, saved, orders, getRequests } = await start()
  // At 300 bytes a second a chunk of 854 takes almost three seconds, so much of a spoiled reply is
  // still to come when its first bytes prove bad. A repeat sent too early could be spoiled by that
  // rest. The glitch meets a single request; spreading `false` adds nothing.
  orders.conduct = () => ({ bytesPerSecond: 300, ...(getRequests().length === 1 && glitch) })
  await download()
  expect(saved.get('A.odl')).toEqual(bytes)
  // Three chunks and one repeat.
  expect(getRequests()).toHaveLength(4)
})

test.each([
  ['Retried 5 times', undefined, 90_000],
  ['Download canceled by user', 3000, 4000],
])('stray bytes in place of a reply end with "%s"', async (message, cancelAtMs, withinMs) => {
  skipWaiting()
  const { download, peer } = await start()
  peer.babble('\0', 2000)
  if (cancelAtMs) setTimeout(() => (transfer.isCanceled.value = true), cancelAtMs)
  // `sleep` resolves, so a download that outlasts the limit fails the test instead of hanging it.
  // A cancel at 3 s has one second to take effect.
  await expect(Promise.race([download(), sleep(withinMs)])).rejects.toThrow(message)
})

test('the reply to a cancelled request gets into no later download', async () => {
  skipWaiting()
  const { download, target, saved, orders } = await start()
  // The delayed reply is as long as the first chunk of the next download but starts two bytes
  // later, so a mix-up would show in the content and not in the length.
  orders.conduct = command => (command.includes('SA=2,') ? { delayMs: 12_000 } : undefined)
  setTimeout(() => (transfer.isCanceled.value = true), 1000)
  await expect(downloadFileRange(file, 2, 854, transfer, target)).rejects.toThrow('canceled')
  transfer.isCanceled.value = false
  await download()
  expect(saved.get('A.odl')).toEqual(bytes)
})

test('replies that come after their file was given up get into no other', async () => {
  const { download, target, saved, simulated, orders, impatience } = await startImpatient(50)
  // As long as a full chunk of the first file, so that length alone cannot tell a late reply from
  // the right one.
  const other = randomBytes(854)
  simulated.recorder.append('B.odl', other)
  let goOn!: () => void
  const stall = new Promise<void>(resolve => (goOn = resolve))
  const { answer } = simulated
  // Holds back the first answer until `goOn` is called. `answer` was taken before the spy replaced
  // it, so the held call still reaches the real one.
  vi.spyOn(simulated, 'answer').mockImplementationOnce((...given) => stall.then(() => answer(...given)) as never)
  await expect(download()).rejects.toThrow('Retried 5 times')
  impatience.mockRestore()
  // The first file's held answer is let go just when the second file's request is waiting for its
  // own. The normal timeout is back by then.
  orders.conduct = () => void goOn()
  await downloadFileRange(listed('B.odl', 854), 0, 854, transfer, target)
  expect(saved.get('B.odl')).toEqual(other)
})

test("fails with the fifth bad reply; a browser's folder keeps what came, but not in place of an earlier download", async () => {
  const { download, saved, orders, getRequests } = await start()
  orders.conduct = command => (command.includes('SA=854') ? { refusal: error() } : undefined)
  await expect(download()).rejects.toThrow('Failed to read data. Retried 5 times.')
  // One request for the first chunk and five for the second.
  expect(getRequests()).toHaveLength(6)
  expect(saved.get('A.odl')).toEqual(bytes.subarray(0, 854))

  saved.set('A.odl', bytes)
  await expect(download()).rejects.toThrow()
  expect(saved.get('A.odl')).toEqual(bytes)
})

test('a cancel ends the file before its next chunk', async () => {
  const { download, getRequests } = await start()
  // The synchronous watcher sets the cancel as soon as the first chunk is counted, before another
  // request can go out. It has to be stopped afterwards, since the shared progress would go on
  // cancelling later downloads.
  const stop = watch(transfer.progress, now => (transfer.isCanceled.value = now > 0), { flush: 'sync' })
  await expect(download().finally(stop)).rejects.toThrow('Download canceled by user')
  expect(getRequests()).toHaveLength(1)
})

test('an archive does without a log, but not without a file', async () => {
  const { instrument, target, saved, orders, notices } = await start()
  const [group] = groupRecorderFiles([file, listed('A.cfg', 5)], 'odl')
  orders.conduct = command => (command.includes('A.cfg') ? { refusal: error() } : undefined)
  await expect(downloadDatasetZip(instrument, group, transfer, target)).rejects.toThrow('Retried 5 times')
  expect(saved.size).toBe(0)

  orders.conduct = command => (command.includes('INST4321') ? { refusal: error() } : undefined)
  await downloadDatasetZip(instrument, group, transfer, target)
  const entries = Object.entries(unzipSync(saved.get('A.zip')!)).map(([name, content]) => [name, Buffer.from(content)])
  const logs = '^Generic SN000123 \\d{8}T\\d{6}UTC/'
  // The empty log still gets its entry, whereas the refused one is left out. The folder name holds
  // a time, hence the patterns.
  expect(entries).toEqual([
    ['A.odl', bytes],
    ['A.cfg', bytes.subarray(0, 5)],
    [expect.stringMatching(`${logs}Deployment.log$`), Buffer.alloc(0)],
    [expect.stringMatching(`${logs}System.log$`), expect.toSatisfy(log => String(log).endsWith(' : Power on'))],
  ])
  // 2001 + 5: the logs do not count towards the progress.
  expect(transfer.progress.value).toBe(2006)
  expect(notices).toEqual(['Error while downloading file A.cfg', 'Error while downloading log: INST4321'])
})

test('stray bytes in place of the logs cost an archive no more than those', async () => {
  skipWaiting()
  const { instrument, target, saved, orders, peer, notices } = await start()
  orders.conduct = command => {
    if (command.includes('DEPLOYMENT')) peer.babble('\0', 2000)
    return { silent: command.includes('LOG') }
  }
  const [group] = groupRecorderFiles([file], 'odl')
  // If the time runs out first, the race ends without an error, and the missing `A.zip` fails the
  // test.
  await Promise.race([downloadDatasetZip(instrument, group, transfer, target), sleep(60_000)])
  expect([saved.has('A.zip'), notices.length]).toEqual([true, 3])
})

test.each(['A.odl', 'INST4321'])('a cancel while an archive waits for %s is no error', async name => {
  const { instrument, target, saved, orders, notices } = await start()
  // The assignment does two things: the command for `name` sets the cancel as it arrives, and the
  // same `true` leaves it without a reply.
  orders.conduct = command => ({ silent: (transfer.isCanceled.value = command.includes(name)) })
  const [group] = groupRecorderFiles([file], 'odl')
  await expect(downloadDatasetZip(instrument, group, transfer, target)).rejects.toThrow('canceled')
  expect([saved.size, notices]).toEqual([0, []])
})

test.each([
  [new TypeError('Failed to execute: Name is not allowed.'), true],
  [new DOMException('No', 'NotAllowedError'), true],
  [new TypeError('Something else'), false],
])('a browser folder that answers "%s" is followed by an approval: %s', async (refusal, isAsked) => {
  // Its rejection marks that the approval was reached; a refusal of another kind must come through
  // with its own message.
  const requestFileHandle = vi.fn(() => Promise.reject(new Error('Asked')))
  const target = { directory: { getFileHandle: () => Promise.reject(refusal) }, requestFileHandle }
  await expect(openDownloadWriter(listed('A.cfg', 5), 0, 5, target)).rejects.toThrow(
    isAsked ? 'Asked' : refusal.message,
  )
})

test("a browser's picker opens in the chosen folder, and only once the user has approved the file", async () => {
  const directory = { getFileHandle: () => Promise.reject(new DOMException('No', 'SecurityError')) }
  const showSaveFilePicker = vi.fn(async () => ({ createWritable: async () => ({}) }))
  Object.assign(window, { showDirectoryPicker: async () => directory, showSaveFilePicker })
  const target = await chooseDownloadTarget(key => key)
  // The first answer declines and the second approves, so the single picker call expected below
  // belongs to the second attempt.
  confirmDialog.mockResolvedValueOnce(false).mockResolvedValueOnce(true)
  await expect(openDownloadWriter(file, 0, 2001, target)).rejects.toThrow('File save canceled')
  await openDownloadWriter(file, 0, 2001, target)
  const types = [{ description: 'Data Files', accept: { 'application/text-plain': ['.odl'] } }]
  expect(showSaveFilePicker.mock.calls).toEqual([[{ suggestedName: 'A.odl', types, startIn: directory }]])
})

// A missing extension is added, and one in capitals counts as present.
test.each([
  ['/data/x', '/data/x.odl'],
  ['/data/X.ODL', '/data/X.ODL'],
  [undefined, ''],
])('the save dialog answers %s: the path is "%s"', async (filePath, path) => {
  vi.stubGlobal('fileDialogBridge', { showSaveDialog: async () => ({ canceled: !filePath, filePath }) })
  onTestFinished(() => void vi.unstubAllGlobals())
  expect(await chooseSavePath(file)).toBe(path)
})
