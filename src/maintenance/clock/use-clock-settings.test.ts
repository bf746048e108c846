// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest'
import { connectBench, passUntil, settle } from '../test-bench'
import { useClockSettings } from './use-clock-settings'

afterEach(() => void vi.unstubAllEnvs())

async function openTab(zone: string, family: string, instrumentTime: string, isAdvanced = false) {
  vi.stubEnv('TZ', zone)
  vi.useFakeTimers({ now: new Date('2026-07-01T10:00:00Z') })
  const bench = await connectBench('serial', family)
  bench.app.showAdvanced = isAdvanced
  bench.simulated.clock.set(new Date(`${instrumentTime}Z`))
  const clock = bench.setUp(() => useClockSettings(bench.getInstrument))
  await passUntil(() => !clock.isBusy.value)
  await vi.advanceTimersByTimeAsync(150)
  return { ...bench, ...clock }
}

it.each([
  ['Europe/Oslo', 'ondrel2', '2024-03-31 23:30:00', '2024-04-01 01:30:00'],
  ['Europe/Oslo', 'veyra', '2026-01-15 12:00:00', '2026-01-15 13:00:00'],
  ['Europe/Oslo', 'welm2', '2026-10-25 01:30:00', '2026-10-25 02:30:00'],
  ['Asia/Kathmandu', 'pellix2', '2026-12-31 20:00:00', '2027-01-01 01:45:00'],
  ['America/St_Johns', 'ondrel', '2026-02-17 01:00:00', '2026-02-16 21:30:00'],
])('in %s a %s at %s UTC shows %s, and saving that does not move it', async (zone, family, utc, local) => {
  const { timeText, utcText, isChanged, save, simulated, told } = await openTab(zone, family, utc)
  expect([timeText.value, utcText.value, isChanged.value]).toEqual([local, utc, false])
  simulated.clock.set(new Date(0))
  await settle(save())
  expect([simulated.clock.text(), told]).toEqual([utc, [`Instrument clock set to ${utc} (UTC)`]])
})

it('takes the clock as local time in advanced mode, until that is left', async () => {
  const tab = await openTab('Asia/Kathmandu', 'ondrel2', '2026-01-15 12:00:00', true)
  expect(tab.timeText.value).toBe('2026-01-15 12:00:00')
  tab.timeText.value = '2026-01-16 08:15'
  await settle(tab.save())
  expect(tab.listChanges()[0]).toMatch(/^SETCLOCKSTR,TIME="2026-01-16 08:15:00",OFFSET="\+05:45",TZ="Asia\/Kat/)
  expect(tab.isChanged.value).toBe(false)
  tab.app.showAdvanced = false
  await vi.advanceTimersByTimeAsync(0)
  expect([tab.app.useUTC, tab.isChanged.value]).toEqual([true, true])
})

it('reads a clock on local time anew when UTC is cleared, but keeps what was typed', async () => {
  const tab = await openTab('Europe/Oslo', 'ondrel2', '2026-07-01 12:00:02')
  expect(tab.timeText.value).toBe('2026-07-01 14:00:02')
  tab.app.useUTC = false
  await passUntil(() => tab.timeText.value.startsWith('2026-07-01 12:00:0'))
  expect(tab.computerTimeWhenRead.value).toMatch('2026-07-01 12:00:0')
  tab.timeText.value = '2026-07-02 08:00'
  tab.app.useUTC = true
  await vi.advanceTimersByTimeAsync(5000)
  expect([tab.timeText.value, tab.computerTimeWhenRead.value]).toEqual(['2026-07-02 08:00', ''])
})

it('sets the time of the computer to the second, also when the instrument has to be woken', async () => {
  const { usesComputerTime, save, simulated } = await openTab('Europe/Oslo', 'ondrel2', '2020-01-01 00:00:00')
  usesComputerTime.value = true
  await vi.advanceTimersByTimeAsync(120_000)
  vi.setSystemTime(new Date('2026-07-01T12:00:00.400Z'))
  await settle(save())
  expect(Date.now() - simulated.clock.now().getTime()).toBeLessThan(1000)
  expect(usesComputerTime.value).toBe(false)
})

it('sends nothing that is no time', async () => {
  const { timeText, save, told, listChanges } = await openTab('Europe/Oslo', 'ondrel2', '2026-01-01 00:00:00')
  for (const text of ['', 'garbage', '2026-02-31 10:00:00']) {
    timeText.value = text
    await settle(save())
  }
  expect([told, listChanges()]).toEqual([Array(3).fill('Failed to set clock'), []])
})
