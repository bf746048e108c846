// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { downloadMessages } from '@/i18n/data/download-messages'
import { createTranslator } from '@/i18n/translator'
import { error } from '../../../../simulator/peer/replies'
import { useDownloadDataStore } from '../download-data-store'
import { confirmEraseRecorder } from '../erase-recorder'
import { groupRecorderFiles, listDownloadItems } from '../recorder-files'
import { connectRecorder, listed } from '../test-recorder'
import { useBulkDownload } from './use-bulk-download'
import { useFileSelection } from './use-file-selection'

const confirmDialog = vi.hoisted(() => vi.fn(async (..._: unknown[]) => true))
vi.mock('@/components/confirm-dialog', () => ({ confirmDialog }))
const t = createTranslator(downloadMessages, 'en')

const recorded = { 'A.odl': Buffer.alloc(9), 'B.odl': Buffer.alloc(30_000), C: Buffer.alloc(1) }

async function openPage(files: Record<string, Uint8Array> = recorded) {
  const recorder = await connectRecorder(files)
  const picker = vi.fn(async () => recorder.target.directory)
  Object.assign(window, { showDirectoryPicker: picker })
  const store = useDownloadDataStore()
  await store.readFiles()
  const page = effectScope()
  const bulk = page.run(() => useBulkDownload(t))!
  return { ...recorder, store, page, bulk, picker, download: () => bulk.downloadSelectedRows(store.fileList) }
}

test('a file that fails stops no other, and a cancelled picker leaves the message', async () => {
  const { store, download, orders, saved, picker } = await openPage()
  orders.conduct = command => (command.includes('B.odl') ? { refusal: error() } : undefined)
  await download()
  picker.mockRejectedValueOnce(new DOMException('Cancelled', 'AbortError'))
  await download()
  expect([...saved.keys()]).toEqual(['A.odl', 'C'])
  expect(store.downloadMessages).toEqual({
    message: 'Downloaded 2 of 3 files; 1 failed.',
    details: ['B.odl: Failed to read data. Retried 5 times.'],
    color: 'warning',
  })

  orders.conduct = () => ({ refusal: error() })
  await download()
  expect(store.downloadMessages.color).toBe('negative')
})

test('files and archives in the folder are replaced only after one question that names them', async () => {
  const { store, bulk, download, saved, getRequests } = await openPage()
  for (const name of ['A.odl', 'C', 'B.zip']) saved.set(name, Buffer.from('earlier'))
  confirmDialog.mockClear().mockResolvedValueOnce(false).mockResolvedValueOnce(false)
  await bulk.downloadSelectedRows(store.fileGroupList)
  await download()
  expect([getRequests(), store.downloadMessages.message]).toEqual([[], 'Download canceled after 0 of 3 files.'])
  const named = confirmDialog.mock.calls.map(([, message]) => String(message).split('\n').slice(2))
  expect(named).toEqual([['B.zip'], ['A.odl', 'C']])

  await download()
  expect(saved.get('A.odl')).toEqual(Buffer.alloc(9))
})

test('a name that is too long for the serial line is told before any byte of its dataset', async () => {
  const { store, bulk, getRequests } = await openPage()
  const files = ['S100123A001_Fjord2025.orvex', 'S100123A001_Fjord2025_avgd.orvex'].map(name => listed(name, 9))
  await bulk.downloadSelectedRows([...groupRecorderFiles(files, 'orvex'), files[1]])
  const told = expect.stringContaining('can be fetched only over the network')
  expect([getRequests(), store.downloadMessages.details]).toEqual([[], [told, told]])
})

test('a lost link is the reason given for all that is missing', async () => {
  const { store, download, orders } = await openPage()
  orders.conduct = command => (command.includes('B.odl') ? { dieAfter: 20 } : undefined)
  await download()
  expect(store.downloadMessages.details).toEqual(['B.odl: The connection was lost', 'C: The connection was lost'])
})

test('leaving the page ends the download, and the user is told', async () => {
  const { download, orders, page, notices, getRequests } = await openPage()
  orders.conduct = command => void (command.includes('B.odl') && page.stop())
  await download()
  expect(getRequests()).toHaveLength(2)
  expect(notices).toEqual(['Download canceled after 1 of 3 files.'])
})

test('a failed listing and a refused erase are told, and change nothing', async () => {
  const { store, orders, notices } = await openPage()
  orders.conduct = command => (/^(ERASE|LISTFILES)/.test(command) ? { refusal: error() } : undefined)
  const isErasing = ref(false)
  await store.readFiles()
  await confirmEraseRecorder(t, isErasing)
  expect(notices).toEqual(['Failed to read files', expect.stringMatching(/^Error when erasing recorder: No error/)])
  expect([store.fileList.length, store.isReadingFiles, isErasing.value]).toEqual([3, false, false])
})

test('an erase names the hidden files that were not downloaded', async () => {
  const names = ['A.odl', 'A_avgd.odl', 'B.odl', 'B_avgd.odl', 'C.odl']
  const { store, bulk } = await openPage(Object.fromEntries(names.map(name => [name, Buffer.alloc(9)])))
  async function ask() {
    confirmDialog.mockResolvedValueOnce(false)
    await confirmEraseRecorder(t, ref(false))
    return String(confirmDialog.mock.lastCall?.[1]).split('\n\n')[1]
  }
  expect(await ask()).toBe('2 files with burst data are hidden and were not downloaded.')
  await bulk.downloadSelectedRows(listDownloadItems(store.fileGroupList.slice(0, 1), true))
  await store.readFiles()
  expect(await ask()).toBe('1 file with burst data is hidden and was not downloaded.')
  store.isRawDataIncluded = true
  expect(await ask()).toBe(undefined)
})

test('all rows are selected at first and after a reset, but not those that come later', async () => {
  const rows = ref([] as ReturnType<typeof listed>[])
  const key = ref(0)
  const { selectedFilenames, allSelected } = useFileSelection(rows, key)
  const show = async (...names: string[]) => {
    rows.value = names.map(name => listed(name))
    await nextTick()
    return [selectedFilenames.value.join(''), allSelected.value]
  }
  expect(allSelected.value).toBe(false)
  expect(await show('a', 'b')).toEqual(['ab', true])
  expect(await show('b', 'c')).toEqual(['b', null])
  key.value++
  expect(await show('b', 'c')).toEqual(['bc', true])
})
