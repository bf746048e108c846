import { afterEach, expect, test, vi } from 'vitest'
import { settings } from '@/base/settings'
import type { LiveInstrument } from '@/instruments/objects/class-lookup'
import { checkFirmware, planFirmwareCheck } from './firmware-check'

const t = (key: string) => key.split('.').at(-1)!
const plan = (type: string, fwVersion?: object) => planFirmwareCheck({ type, fwVersion } as LiveInstrument)

vi.mock('@/base/settings', async load => {
  const { settings } = await load<typeof import('@/base/settings')>()
  return { settings: { ...settings, updateListUrl: 'http://updates.test/' } }
})

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

function publish(updates: string | undefined) {
  const list = `<updates><firmware><instrument name="Ondrel" family="ondrel2">${updates}</instrument></firmware></updates>`
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  vi.stubGlobal('fetch', async () => {
    if (updates === undefined) throw new Error('No network')
    return new Response(list)
  })
}

test('the lookup needs a family with updates and a version', () => {
  expect(plan('ondrel2', { dsp: 32210, fpga: 315 })).toEqual({
    name: 'Ondrel',
    running: { dsp: 32210, dspMinor: -1, fpga: 315, bootLoader: -1 },
  })
  expect(plan('pellix2', { str: '1.2.3' })).toEqual({ name: 'Pellix', running: { str: '1.2.3' } })
  const unknown = [plan('ondrel2'), plan('welm2', { dspMinor: 3 }), plan('pellix2', {}), plan('veyra', { dsp: 1 })]
  expect(unknown).toEqual([undefined, undefined, undefined, undefined])
})

test('an installation without an update list says so on demand, and takes it for no failure', async () => {
  vi.spyOn(settings as { updateListUrl: string }, 'updateListUrl', 'get').mockReturnValue('')
  publish(undefined)
  const check = plan('ondrel2', { dsp: 32210 })!
  expect(await checkFirmware(check, false, t)).toBeUndefined()
  expect(await checkFirmware(check, true, t)).toMatchObject({ message: 'noUpdateList' })
  expect(console.error).not.toHaveBeenCalled()
})

test('newer firmware is always told, its absence only on demand, and a failed check is no absence', async () => {
  const check = plan('ondrel2', { dsp: 32210, dspMinor: 4 })!
  const newer = { isFirmware: true, isLatest: false, version: 'Version: 30099_1', url: 'http://fw.test/a' }
  const older = '<update variant="3" bbpVersion="2210" bbpMinorVersion="4" />'

  publish('<update variant="3" bbpVersion="2210" bbpMinorVersion="5" url="http://fw.test/a" />')
  expect(await checkFirmware(check, false, t)).toMatchObject({ ...newer, version: 'Version: 32210_5' })
  publish('<update variant="3" bbpVersion="99" bbpMinorVersion="1" url="http://fw.test/a" />')
  expect(await checkFirmware({ ...check, running: { dsp: 3098 } }, false, t)).toMatchObject(newer)
  publish(older)
  expect(await checkFirmware(check, false, t)).toBeUndefined()
  expect(await checkFirmware(check, true, t)).toMatchObject({ isLatest: true, message: 'firmwareIsUpToDate' })
  publish(undefined)
  expect(await checkFirmware(check, false, t)).toBeUndefined()
  expect(await checkFirmware(check, true, t)).toMatchObject({ isLatest: true, message: 'firmwareNotChecked' })

  publish(older)
  const answer = fetch
  const loginPage = async () => new Response('<html><body>Log in</body></html>')
  const comingBack = vi.fn(answer).mockRejectedValueOnce(new Error('No network'))
  for (const network of [loginPage, comingBack]) {
    vi.stubGlobal('fetch', network)
    expect(await checkFirmware(check, true, t)).toMatchObject({ message: 'firmwareNotChecked' })
  }
})
