import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { checkFirmwareUpdate, checkSoftwareUpdate } from './update-check'

vi.mock('@/base/settings', () => ({ settings: { updateListUrl: 'http://updates.test/updates.xml' } }))

const serve = (xml: string) => vi.stubGlobal('fetch', async () => new Response(xml))
const serveSoftware = (entries: string) => serve(`<updates><software>${entries}</software></updates>`)
const serveFirmware = (entries: string) => serve(`<updates><firmware>${entries}</firmware></updates>`)

beforeEach(() => {
  for (const name of ['log', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => undefined)
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const latest = 'You are running the latest version of the Quorvane software (v2.0.0)'
const failed = 'Failed to check for updates.\n'

test.each([
  ['<update name="Quorvane" version="2.0.0"/>', { isLatest: true, message: latest }],
  ['<update name="Quorvane" version="2.0.0-beta.1"/>', { isLatest: true, message: latest }],
  [
    '<update><name>Other</name></update><update name="Quorvane"><version>2.10.0</version><url>http://x</url></update>',
    {
      isLatest: false,
      message:
        'A new version of the Quorvane software is available.\n\nVersion: 2.10.0\n\nInfo: No additional information provided',
      info: undefined,
      url: 'http://x',
      version: '2.10.0',
    },
  ],
  ['<update name="Other"/>', { message: `${failed}Failed to check for updates. Product 'Quorvane' not found.` }],
  [
    '<update name="Quorvane" version="2.10"/>',
    { message: `${failed}Invalid version. Must be a string. Got type "number".` },
  ],
])('the software list %s', async (entries, result) => {
  serveSoftware(entries)
  expect(await checkSoftwareUpdate('2.0.0')).toEqual(result)
})

test('a network that never answers ends the check in time', async () => {
  const timeout = vi.spyOn(AbortSignal, 'timeout').mockReturnValue(AbortSignal.abort(new Error('too late')))
  vi.stubGlobal('fetch', (_url: string, { signal }: RequestInit) => Promise.reject(signal?.reason))
  const message = `${failed}Failed to check for updates. Invalid update data received.`
  expect(await checkSoftwareUpdate('2.0.0')).toEqual({ message })
  expect(timeout.mock.lastCall?.[0]).toBeLessThanOrEqual(10_000)
  expect(await checkFirmwareUpdate('Ondrel', { dsp: 1, dspMinor: 0 })).toBeUndefined()
})

const update = (variant: number, version: number, minor: number) =>
  `<update variant="${variant}" bbpVersion="${version}" bbpMinorVersion="${minor}"/>`
const entry = (updates: string, family = 'ondrel2') =>
  `<instrument name="Ondrel" family="${family}">${updates}</instrument>`

test.each([
  ['a newer minor version', entry(update(1, 900, 0) + update(2, 166, 4)), 20_166, [2, 166, 4]],
  ['the same version', entry(update(1, 900, 0) + update(2, 166, 3)), 20_166, undefined],
  ['a newer version', entry(update(1, 900, 0) + update(2, 167, 0)), 20_166, [2, 167, 0]],
  ['a version of four digits', entry(update(1, 9000, 0) + update(3, 2210, 3)), 32_210, undefined],
  ['a single update of another variant', entry(update(1, 167, 0)), 20_166, [1, 167, 0]],
  ['two entries', entry(update(2, 170, 0)) + entry(update(2, 168, 0)), 20_166, [2, 168, 0]],
  ['a family that is not considered', entry(update(2, 170, 0), 'veyra'), 20_166, undefined],
  ['an update without a variant', entry('<update bbpVersion="900"/>' + update(2, 170, 0)), 20_166, undefined],
])('firmware by numbers: %s', async (_case, entries, dsp, expected) => {
  serveFirmware(entries)
  const found = await checkFirmwareUpdate('Ondrel', { dsp, dspMinor: 3, fpga: 1, bootLoader: 1 })
  expect(found && [found.variant, found.bbpVersion, found.bbpMinorVersion]).toEqual(expected)
})

test('firmware by text', async () => {
  serveFirmware(
    '<instrument name="Pellix" family="pellix2"><update version="1.3.0"/><update version="9.0.0"/></instrument>',
  )
  expect(await checkFirmwareUpdate('Pellix', { str: '1.2.3' })).toEqual({ version: '1.3.0' })
  expect(await checkFirmwareUpdate('Pellix', { str: '1.3.0' })).toBeUndefined()
  expect(await checkFirmwareUpdate('Pellix', { str: 'unknown' })).toBeUndefined()
})
