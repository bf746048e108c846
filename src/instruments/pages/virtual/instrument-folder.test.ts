/*
 * Tests the walk through folders and the judging of instrument files without a real file picker.
 * Small factories build handles with the methods that the code under test calls, and a stubbed
 * `window` hands out the top folder. The judging starts from a file that comes with the
 * application and changes it in one respect at a time, so that each refusal has a single cause.
 */
import { readFile } from 'node:fs/promises'
import { afterEach, expect, it, vi } from 'vitest'
import { crc32OfJson } from '@/base/checksums'
import { previewInstrumentFile } from './instrument-file-preview'
import { useInstrumentFolder, type FolderEntry, type ListedFile, type PickedFolder } from './instrument-folder'

const shipped = (name: string) =>
  readFile(new URL(`../../../../public/virtual/${name}.tavrel`, import.meta.url), 'utf8')

const createFile = (name: string, content: string | Uint8Array<ArrayBuffer> = ''): ListedFile => ({
  kind: 'file',
  name,
  queryPermission: async () => 'granted',
  getFile: async () => new Blob([content]),
  createWritable: () => Promise.reject(new Error('Only read')),
})

/**
 * The content is yielded in the order given, so a test can show that sorting is the work of the
 * listing.
 */
const createFolder = (name: string, ...content: (PickedFolder | ListedFile)[]): PickedFolder => ({
  kind: 'directory',
  name,
  requestPermission: async () => 'granted',
  async *values() {
    yield* content
  },
})

afterEach(() => vi.unstubAllGlobals())

it('leads down into folders and back up one at a time', async () => {
  const inner = createFolder('inner', createFile('c.tavrel'))
  const middle = createFolder('middle', inner)
  // Out of order on purpose, and with one name in capitals: the ending is compared exactly, so
  // `x.TAVREL` must not be listed.
  const top = createFolder('top', createFile('b.tavrel'), createFile('x.TAVREL'), middle, createFile('a.tavrel'))
  // The first call picks the folder; each later one rejects, as the platform's picker does when
  // the user cancels.
  vi.stubGlobal('window', { showDirectoryPicker: vi.fn().mockResolvedValueOnce(top).mockRejectedValue(new Error()) })

  const { entries, chooseFolder, openFolder } = useInstrumentFolder(async () => undefined)
  const names = () => entries.value.map(({ name }) => name)
  const open = (name: string) =>
    openFolder(entries.value.find(entry => entry.name === name) as FolderEntry & { type: 'directory' })

  await chooseFolder()
  expect(names()).toEqual(['middle', 'a.tavrel', 'b.tavrel'])
  await open('middle')
  await open('inner')
  expect(names()).toEqual(['..', 'c.tavrel'])
  // From `inner` with `top` and `middle` above it, this leads to `middle` and leaves `top` on the
  // stack, so ".." is still offered. The next step up empties the stack and ".." goes.
  await open('..')
  expect(names()).toEqual(['..', 'inner'])
  await open('..')
  // Cancelled: nothing changes.
  await chooseFolder()
  expect(names()).toEqual(['middle', 'a.tavrel', 'b.tavrel'])
})

it('judges a file by its content and by the instrument that it is for', async () => {
  const welm = await shipped('Welm2/Welm600')
  // Works out the checksum anew over the changed content, without the old checksum in it.
  // Otherwise each change would be refused as incorrect data before the check that the test is
  // after.
  const changed = (changes: object) => {
    const { checksum: _, ...content } = { ...JSON.parse(welm), ...changes }
    return JSON.stringify({ ...content, checksum: crc32OfJson(content) })
  }
  const judge = (content: string | Uint8Array<ArrayBuffer>, id?: string) =>
    previewInstrumentFile(createFile('a.tavrel', content), {
      current: id ? { id } : undefined,
      isDesktop: true,
      // Returns the key itself, so the expected messages don't depend on a language.
      t: key => key,
    })
  const refused = (reason: string, icon?: string) => ({ error: true, message: `loadInstrumentDialog.${reason}`, icon })

  const accepted = { error: false, name: 'Welm600', limits: true, hardware: true, config: true, plan: false }
  expect(await judge(welm)).toMatchObject(accepted)
  expect(await judge(welm, 'Welm600')).toMatchObject(accepted)
  // The icon shows the file's own instrument, and has no leading slash because `isDesktop` is
  // true.
  expect(await judge(welm, 'Welm400')).toEqual(refused('thisConfigIsNot', 'instruments/png/Welm2600.png'))
  expect(await judge(changed({ id: 'Welm700' }))).toEqual(refused('missingMeta'))
  expect(await judge(changed({ id: 'Sonar' }))).toEqual(refused('unknownId'))
  // The checksum is right here, so it is the version that is refused.
  expect(await judge(changed({ version: 2 }))).toEqual(refused('incorrectFileData'))
  // Changed in the text without a new checksum, though it is still valid JSON.
  expect(await judge(welm.replace('200623', '200624'))).toEqual(refused('incorrectFileData'))
  // JSON allows blanks at the end, so the padding changes the size alone: the limit itself passes,
  // one byte more does not.
  expect(await judge(welm.padEnd(1_048_576))).toMatchObject(accepted)
  expect(await judge(welm.padEnd(1_048_577))).toEqual(refused('fileTooLarge'))
})
