// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { confirmDialog } from '@/shell/confirm-dialog'
import { error } from '../../../../simulator/peer/replies'
import { address, connectBench, settle, simulate } from '../../test-bench'
import { UpdateImageClient } from './update-image-client'
import { useImageUpdate } from './use-image-update'

vi.mock('@/shell/confirm-dialog')

type Bench = Awaited<ReturnType<typeof connectBench>>
const finishing = ['FORMAT,CODE=4716', 'LOADDEFAULT,CONFIG', 'SAVE,CONFIG']

/** `install` stands for the update server, and says whether it succeeded. */
async function update(install: (bench: Bench) => unknown, clickedAddress = address) {
  const bench = await connectBench('network', 'pellix2')
  Object.assign(bench.connection, { hostName: 'buoy.local', hostNameAddress: clickedAddress })
  vi.mocked(confirmDialog).mockResolvedValue(true)
  vi.spyOn(UpdateImageClient.prototype, 'update').mockImplementation(async () => install(bench) !== false)
  const page = bench.setUp(() => useImageUpdate(key => key))
  page.chooseImage(new File(['image'], 'a.swu'))
  await settle(page.update())
  // A reconnect may still be under way.
  await vi.advanceTimersByTimeAsync(60_000)
  expect([bench.app.isUpdatingFw, page.state.isBusy]).toEqual([false, false])
  return { ...bench, ...page }
}

const refusing = (keyword: string) => (bench: Bench) => {
  bench.host.conduct = command => (command.startsWith(keyword) ? { refusal: error() } : undefined)
}

it.each<[string, (bench: Bench) => unknown, string[], string, boolean]>([
  ['succeeds', () => true, finishing, 'Update successful!', true],
  ['ends with a reboot of its own', ({ host }) => host.pull(), finishing, 'Update successful!', true],
  ['fails', () => false, [], 'Update failed.', true],
  ['fails with its link', ({ host }) => Boolean(host.pull()), [], 'Update failed.', false],
  ['is never seen again', ({ host }) => host.refusedHosts.add(address), [], 'not found after its reboot', false],
  ['meets another instrument', ({ host }) => (host.instrument = simulate('pellix2', '', 9)), [], 'not found', false],
  ['cannot format', refusing('FORMAT'), finishing.slice(0, 1), 'Format recorder failed: ', true],
  ['cannot save', refusing('SAVE'), finishing, 'Failed to finish firmware update: ', true],
])('an update that %s', async (_, install, commands, status, isConnected) => {
  const { state, listChanges, instruments } = await update(install)
  expect(listChanges()).toEqual(commands)
  expect(state.status).toContain(status)
  expect(instruments.isConnectedInstrument).toBe(isConnected)
})

it('leaves the connected instrument alone when the name is that of a row clicked earlier', async () => {
  const { form, state, host } = await update(() => true, '10.0.0.9')
  expect(vi.mocked(confirmDialog).mock.lastCall?.[1]).toBe('orvexFirmware.upgradingDifferentInstrument')
  expect([form.hostName, state.status, host.received]).toEqual([address, 'Update successful!', []])
})
