// @vitest-environment happy-dom
import { IDBFactory } from 'fake-indexeddb'
import { File } from 'node:buffer'
import { Lang } from 'quasar'
import english from 'quasar/lang/en-US'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { confirmDialog } from '@/components/confirm-dialog'
import { features } from '@/shell/features'
import { mendUnfinishedWork } from '@/shell/boot/unfinished-work'
import { refuse } from '../../../../simulator/firmware/board-upgrade'
import { makeImage, toHexText, type SampleImage } from '../../../../simulator/firmware/images'
import { error, nack } from '../../../../simulator/peer/replies'
import { address, connectBench, passUntil, settle, simulate } from '../../test-bench'
import { endUpgrade } from '../reboot'
import { useCompassReset } from './compass-reset'
import { tell } from './tell'
import { useOrvexUpgrade } from './use-orvex-upgrade'

vi.mock('@/components/confirm-dialog')
vi.mock('./tell')
beforeEach(() => {
  vi.resetAllMocks()
  Object.assign(Lang, { props: english })
  vi.stubGlobal('indexedDB', new IDBFactory())
  features.settleCompassReset = instrument => useCompassReset().settle(instrument)
})

const ldr = makeImage('ldr', '10005_10', 3000)
const orx = makeImage('orx', '10005_10', 10_000)
const finishing = ['FORMAT,CODE=4716', 'SETDEFAULT,CONFIG', 'SAVE,CONFIG']
const listNews = () => vi.mocked(tell).mock.calls.map(([, message]) => message.replace('orvexFirmware.', ''))
const resetNews = [expect.stringContaining('has to be recalibrated'), expect.stringContaining('successfully reset')]

async function openTab(...options: Parameters<typeof connectBench>) {
  const bench = await connectBench(...options)
  bench.setUp(mendUnfinishedWork)
  const upgrade = bench.setUp(() => useOrvexUpgrade(bench.getInstrument, key => key))
  const choose = ({ name, buffer }: Pick<SampleImage, 'name' | 'buffer'>) =>
    settle(upgrade.chooseFile(new File([buffer], name) as globalThis.File))
  async function run(image: SampleImage) {
    await choose(image)
    await settle(upgrade.start())
  }
  async function expectUntouched() {
    // A reconnect may still be under way.
    await vi.advanceTimersByTimeAsync(60_000)
    expect(bench.listChanges().filter(command => finishing.includes(command))).toEqual([])
    expect(upgrade.state.step).not.toBe(3)
    expect(listNews()).toEqual([])
  }
  return { ...bench, firmware: bench.simulated.firmware!, upgrade, choose, run, expectUntouched }
}

it('leaves one alone that has got the cable since the connect, after Retry too', async () => {
  const { host, run, upgrade, told, listChanges } = await openTab('serial', 'ondrel2')
  host.instrument = simulate('ondrel2', '', 7)
  await run(ldr)
  expect(upgrade.state.errorCause).toContain('Another instrument')
  await settle(upgrade.retry())
  expect(told.at(-1)).toMatch(/^Another instrument/)
  await run(ldr)
  expect(listChanges()).toEqual([])
})

describe('the file', () => {
  it('is dropped when the user declines a downgrade', async () => {
    const { upgrade, choose, app } = await openTab('serial', 'ondrel2')
    await choose(makeImage('ldr', '10005_8', 100))
    expect(vi.mocked(confirmDialog).mock.calls[0][1]).toBe('orvexFirmware.firmwareFileHas')
    expect([upgrade.image, app.firmwarePageState.fwFile, upgrade.state.showFileInfo]).toEqual([
      undefined,
      undefined,
      false,
    ])
  })

  it('waits for its own instrument, and is not offered to another', async () => {
    const { choose, app, connection, connect, setUp, getInstrument } = await openTab('serial', 'ondrel2')
    await choose(ldr)
    const openAgain = () => {
      setUp(() => useOrvexUpgrade(getInstrument, key => key))
      return app.firmwarePageState.fwFileName
    }
    expect(openAgain()).toBe(ldr.name)
    await settle(connection.disconnect())
    await connect()
    expect(openAgain()).toBeUndefined()
  })

  it('does not start when it is damaged, empty or no bundle at all', async () => {
    const { upgrade, choose, app, told, host } = await openTab('serial', 'welm2')
    const damaged = Buffer.concat([orx.buffer, Buffer.of(0)])
    const withoutProgram = Buffer.from(orx.buffer).fill(0, 16, 20)
    for (const buffer of [damaged, withoutProgram]) {
      await choose({ ...orx, buffer })
      await settle(upgrade.start())
      expect([upgrade.state.showFileInfo, upgrade.fwIsGood, app.isUpdatingFw]).toEqual([true, false, false])
      upgrade.reset()
    }
    await choose({ ...orx, buffer: Buffer.from('short') })
    expect([told, upgrade.state.showFileInfo, host.received]).toEqual([['Failed to load orx file'], false, []])
  })
})

it.each([
  ['a saved error page', Buffer.from('<html>Not found</html>')],
  ['a cut image', ldr.buffer.subarray(0, 1000)],
])('keeps %s from the network board', async (_, buffer) => {
  const { upgrade, firmware, run, expectUntouched } = await openTab('network', 'ondrel2')
  await run({ ...ldr, buffer })
  expect([upgrade.state.showFileInfo, upgrade.fwIsGood, firmware.installed]).toEqual([true, false, undefined])
  await expectUntouched()
})

it.each([
  ['whole', ldr.buffer, false],
  ['whole, with a SUB character', `${ldr.buffer}\x1a`, false],
  ['cut behind a line', ldr.buffer.subarray(0, ldr.buffer.indexOf('\n', 1000) + 1), true],
  ['cut in the second of two joined ones', ldr.buffer + toHexText(0x40000, Uint8Array.of(1)), true],
])('accepts an image that is %s, and warns if it has no end', async (_, content, mayBeCut) => {
  const { upgrade, choose } = await openTab('serial', 'ondrel2')
  await choose({ ...ldr, buffer: Buffer.from(content) })
  expect([upgrade.fwIsGood, upgrade.mayBeCut]).toEqual([true, mayBeCut])
})

it('tells nothing of an instrument that the user disconnects during Retry', async () => {
  const { firmware, host, run, upgrade, connection, told } = await openTab('serial', 'ondrel2')
  firmware.bootloader.conduct = () => ''
  await run(ldr)
  host.conduct = () => ({ silent: true })
  const retried = upgrade.retry()
  await passUntil(() => host.received.at(-1) === 'INQ')
  await settle(connection.disconnect())
  await settle(retried)
  expect(told.join()).not.toContain('does not answer')
})

describe('a compass that the old firmware calibrated, when something fails', () => {
  const old = 'GETHW FW=10002 FWMINOR=8\nUSER HX=12 HZ=-3'
  const reset = ['SETUSER,HX=0,HY=0,HZ=0', 'SAVE,USER']

  const withoutFormat = (command: string) => (command.includes('FORMAT') ? { silent: true } : undefined)

  it('is reset at once after a reboot', async () => {
    const { upgrade, host, run, listChanges } = await openTab('network', 'ondrel2', old)
    host.conduct = withoutFormat
    await run(ldr)
    await passUntil(() => listNews().length === 2)
    expect([upgrade.state.step, listChanges().slice(1), listNews()]).toEqual([2, reset, resetNews])
  })

  it('stays in one that gets the cable while the user reads what will be done', async () => {
    const { host, run, connection, connect, told, listChanges } = await openTab('serial', 'ondrel2', old)
    const upgraded = host.instrument
    vi.mocked(tell).mockImplementationOnce(async () => void (host.instrument = simulate('ondrel2', 'USER HX=5', 7)))
    await run(ldr)
    expect([listChanges().at(-1), told.join()]).toEqual(['SAVE,CONFIG', expect.stringContaining('Another instrument')])
    host.instrument = upgraded
    await settle(connection.disconnect())
    await connect()
    await passUntil(() => listChanges().at(-1) === 'SAVE,USER')
  })

  it('is reset at Retry', async () => {
    const { upgrade, host, run, listChanges } = await openTab('serial', 'ondrel2', old)
    host.conduct = withoutFormat
    await run(ldr)
    expect(listNews()).toEqual([])
    await settle(upgrade.retry())
    await passUntil(() => listNews().length === 2)
    expect([listChanges().slice(-2), listNews()]).toEqual([reset, resetNews])
  })

  it.each([
    ['is reset', '', reset],
    ['stays when it was calibrated anew', 'SETUSER,HX=5,HZ=-3', []],
  ])('%s at the next connect, if the instrument was silent at Retry', async (_, since, changes) => {
    const { upgrade, host, run, connect, connection, simulated, listChanges, told } = await openTab(
      'serial',
      'ondrel2',
      old,
    )
    host.conduct = withoutFormat
    await run(ldr)
    host.conduct = () => ({ silent: true })
    await settle(upgrade.retry())
    expect([connection.isConnectedDevice, told.join()]).toEqual([false, expect.stringContaining('connect again')])

    host.conduct = () => undefined
    if (since) simulated.answer(since, false)
    host.received.length = 0
    await connect()
    await vi.advanceTimersByTimeAsync(10_000)
    expect(listChanges()).toEqual(changes)
    expect(listNews()).toHaveLength(changes.length)
  })

  it('is reset when the new firmware does not tell its offsets', async () => {
    const { host, run, listChanges } = await openTab('serial', 'ondrel2', old)
    host.conduct = command => (command === 'GETUSER' ? { silent: true } : undefined)
    await run(ldr)
    expect(listChanges().slice(-2)).toEqual(reset)
    expect(listNews().slice(0, 2)).toEqual(resetNews)
  })

  it('stays while the old firmware does', async () => {
    const { upgrade, firmware, run, listChanges } = await openTab('network', 'ondrel2', old)
    firmware.install = () => {}
    await run(ldr)
    await settle(upgrade.retry())
    expect([listChanges(), listNews()]).toEqual([[], []])
  })

  it('stays in another instrument that answers after the reboot', async () => {
    const { upgrade, upgrades, host, instruments, connection, choose, listChanges } = await openTab(
      'network',
      'ondrel2',
      old,
    )
    upgrades.block = () => void instruments.setInstrument(undefined)
    await choose(ldr)
    const done = upgrade.start()
    await passUntil(() => connection.isReconnecting)
    host.instrument = simulate('ondrel2', 'USER HX=5', 999)
    await settle(done)
    expect([instruments.instrument?.serialNumber, listChanges(), listNews()]).toEqual([999, [], []])
  })
})

describe('over the serial line', () => {
  it('begins in the bootloader although the instrument was out of reach at Retry', async () => {
    const { firmware, upgrade, host, run, connect } = await openTab('serial', 'ondrel2')
    firmware.bootloader.conduct = () => ''
    await run(ldr)
    host.conduct = () => ({ silent: true })
    await settle(upgrade.retry())

    host.conduct = () => undefined
    firmware.bootloader.conduct = () => undefined
    await connect()
    await run(ldr)
    expect([firmware.installed, upgrade.state.step]).toEqual([ldr.program, 3])
  })

  it('frees the page also when the instrument was let go meanwhile', async () => {
    const { firmware, instruments, app, run } = await openTab('serial', 'ondrel2')
    firmware.bootloader.conduct = () => void instruments.setInstrument(undefined)
    await run(ldr)
    expect([firmware.installed, app.isUpdatingFw]).toEqual([ldr.program, false])
  })

  it('sends the program of a bundle, and resets a compass that the old firmware calibrated', async () => {
    const tab = await openTab('serial', 'welm2', 'GETHW FW=9001 FWMINOR=6\nUSER HX=12 HZ=-3')
    await tab.run(orx)
    expect(tab.firmware.installed).toEqual(orx.program)
    expect(tab.listChanges().slice(1)).toEqual([...finishing, 'SETUSER,HX=0,HY=0,HZ=0', 'SAVE,USER'])
    expect(listNews()).toEqual([...resetNews, 'instrumentWasSuccessfullyUpgraded'])
    expect([tab.upgrade.state.step, tab.app.isUpdatingFw, tab.instruments.fwVersion?.dspMinor]).toEqual([3, false, 10])
    // Or the old plan would stay.
    expect(tab.instruments.settingsRevision).toBeGreaterThan(0)
  })

  it.each([
    ['is newer', 'v10005_10.ldr', 2],
    ['is the same', 'v10005_9.ldr', 3],
    ['is not told', 'image.ldr', 3],
  ])('judges an unchanged version by the name of the file, whose version %s', async (_, name, step) => {
    const { upgrade, run } = await openTab('serial', 'ondrel2')
    vi.mocked(confirmDialog).mockResolvedValue(true)
    await run({ ...makeImage('ldr', '10005_9', 100), name })
    expect(upgrade.state.step).toBe(step)
  })

  it('begins in the bootloader after a refused packet', async () => {
    const { firmware, upgrade, app, run, expectUntouched } = await openTab('serial', 'ondrel2')
    firmware.bootloader.conduct = packet => (packet > 1 ? nack() : undefined)
    await run(ldr)
    expect([upgrade.state.programmingError, app.isUpdatingFw]).toEqual([
      'Got an error while uploading firmware.',
      false,
    ])
    await expectUntouched()

    firmware.bootloader.conduct = () => undefined
    await settle(upgrade.retry())
    await run(ldr)
    expect([firmware.installed, upgrade.state.step]).toEqual([ldr.program, 3])
  })

  it('tells of a pulled cable, and leaves the next link to the user', async () => {
    const { firmware, host, app, told, run, connect, expectUntouched } = await openTab('serial', 'ondrel2')
    firmware.bootloader.conduct = packet => (packet === 2 ? void host.pull() : undefined)
    await run(ldr)
    expect(app.isUpdatingFw).toBe(false)
    expect(told.join()).toContain('The connection to the instrument was lost')
    await connect()
    await expectUntouched()
    expect(host.openings).toHaveLength(2)
  })
})

describe('through the network board', () => {
  it('formats once, after the reboot, and reads the defaults back', async () => {
    const { firmware, upgrade, app, host, choose, listChanges, getInstrument } = await openTab('network', 'welm2')
    host.instrument.answer('SETPLAN,SA=12', false)
    host.instrument.answer('SAVE,CONFIG', false)
    await choose(orx)
    const done = upgrade.start()
    await passUntil(() => upgrade.state.isAwaitingReboot)
    await vi.advanceTimersByTimeAsync(19_000)
    expect([host.received, app.isUpdatingFw]).toEqual([[], true])
    await settle(done)
    expect(firmware.installed).toEqual(orx.buffer)
    expect([listChanges(), upgrade.state.step, app.isUpdatingFw]).toEqual([finishing, 3, false])
    expect(getInstrument().config.value.plan).toMatchObject({ salinity: 35 })
  })

  it.each(['refuses a block', 'goes away and comes back', 'goes away for good'])(
    'erases nothing when it %s',
    async fault => {
      const { upgrades, upgrade, app, host, pull, run, connect, connection, expectUntouched } = await openTab(
        'network',
        'welm2',
      )
      upgrades.block = block => {
        if (block === 0) return undefined
        if (fault === 'refuses a block') return refuse('Flash error')
        void (fault === 'goes away for good' ? pull() : host.pull())
        return 'silent'
      }
      await run(orx)
      await expectUntouched()
      expect([upgrade.state.programmingError, app.isUpdatingFw]).toEqual([
        'Got an error while uploading firmware.',
        true,
      ])
      await settle(upgrade.retry())
      expect([upgrade.state.step, app.isUpdatingFw, connection.firmwareReconnectFailed]).toEqual([1, false, false])

      upgrades.block = () => undefined
      host.refusedHosts.clear()
      if (!connection.isConnectedDevice) await connect()
      await run(orx)
      expect(upgrade.state.step).toBe(3)
    },
  )

  it('does not take another instrument for the upgraded one, and finishes at the address given', async () => {
    const { upgrade, host, simulated, connection, choose, listChanges, expectUntouched } = await openTab(
      'network',
      'welm2',
    )
    await choose(orx)
    const done = upgrade.start()
    await passUntil(() => connection.isReconnecting)
    host.instrument = simulate('welm2', '', 999)
    await passUntil(() => connection.firmwareReconnectFailed)
    await settle(connection.reconnectFirmwareAt(address))
    await expectUntouched()

    host.instrument = simulated
    await settle(connection.reconnectFirmwareAt('10.0.0.6'))
    await settle(done)
    expect([listChanges(), upgrade.state.step]).toEqual([finishing, 3])
  })

  it('does not format another instrument when the upgraded one was let go meanwhile', async () => {
    const { upgrade, upgrades, host, instruments, connection, choose, expectUntouched } = await openTab(
      'network',
      'welm2',
    )
    upgrades.block = () => void instruments.setInstrument(undefined)
    await choose(orx)
    const done = upgrade.start()
    await passUntil(() => connection.isReconnecting)
    host.instrument = simulate('welm2', '', 999)
    await settle(done)
    await expectUntouched()
  })

  it('frees the page when the board ignores its reset', async () => {
    const { upgrade, upgrades, app, run, expectUntouched } = await openTab('network', 'welm2')
    upgrades.reboot = 'ignored'
    await run(orx)
    expect(upgrade.state.errorCause).toContain('The instrument did not restart')
    expect(app.isUpdatingFw).toBe(false)
    await expectUntouched()
  })

  it('erases nothing when the instrument comes back with its old firmware', async () => {
    const { upgrade, firmware, app, run, expectUntouched } = await openTab('network', 'welm2')
    firmware.install = () => {}
    await run(orx)
    expect(upgrade.state.errorCause).toMatch(/still reports firmware \d+_\d+, not 10005_10/)
    expect(app.isUpdatingFw).toBe(false)
    await expectUntouched()
  })

  it('says that the firmware is not valid when the instrument comes back in its bootloader, and takes another', async () => {
    const { upgrade, firmware, run, expectUntouched } = await openTab('network', 'welm2')
    const { install } = firmware
    firmware.install = () => void (firmware.isValid = false)
    await run(orx)
    expect(upgrade.state.errorCause).toContain('firmwareNotValid')
    await expectUntouched()

    firmware.install = install
    await settle(upgrade.retry())
    await run(orx)
    expect([firmware.installed, upgrade.state.step]).toEqual([orx.buffer, 3])
  })

  it('can be given up when the instrument never returns', async () => {
    const { upgrade, upgrades, host, connection, instruments, choose, connect, expectUntouched } = await openTab(
      'network',
      'welm2',
    )
    upgrades.rebootMs = Infinity
    await choose(orx)
    const done = upgrade.start()
    await passUntil(() => connection.firmwareReconnectFailed)
    await settle(Promise.all([endUpgrade(), done]))
    expect(instruments.instrument).toBeUndefined()
    host.refusedHosts.clear()
    await connect()
    await expectUntouched()
  })

  it('stops and frees the page when the format is refused', async () => {
    const { upgrade, host, app, run, listChanges } = await openTab('network', 'welm2')
    host.conduct = command => (command.startsWith('FORMAT') ? { refusal: error() } : undefined)
    await run(orx)
    expect(upgrade.state).toMatchObject({ step: 2, programmingError: 'Failed to finish firmware update.' })
    expect([listChanges(), app.isUpdatingFw]).toEqual([['FORMAT,CODE=4716'], false])
  })
})
