// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { confirmDialog } from '@/components/confirm-dialog'
import { error } from '../../../../simulator/peer/replies'
import { address, connectBench, passUntil, settle, simulate } from '../../test-bench'
import { endUpgrade } from '../reboot'
import { UpdateImageClient } from './update-image-client'
import { useImageUpdate } from './use-image-update'

vi.mock('@/components/confirm-dialog')

type Bench = Awaited<ReturnType<typeof connectBench>>
const finishing = ['FORMAT,CODE=4716', 'LOADDEFAULT,CONFIG', 'SAVE,CONFIG']

/** `install` stands for the update server, and says whether it succeeded; `answer` for the user in the reconnect dialog. */
async function update(
  install: (bench: Bench) => unknown,
  { clickedAddress = address, typedHost = '', answer = endUpgrade as (bench: Bench) => Promise<unknown> } = {},
) {
  const bench = await connectBench('network', 'pellix2')
  Object.assign(bench.connection, { hostName: 'buoy.local', hostNameAddress: clickedAddress })
  vi.mocked(confirmDialog).mockResolvedValue(true)
  vi.spyOn(UpdateImageClient.prototype, 'update').mockImplementation(async () => install(bench) !== false)
  const page = bench.setUp(() => useImageUpdate(key => key))
  if (typedHost) page.form.hostName = typedHost
  page.chooseImage(new File(['image'], 'a.swu'))
  let isDone = false
  const done = page.update().then(() => (isDone = true))
  await passUntil(() => isDone || (page.state.isAwaitingReboot && bench.connection.firmwareReconnectFailed))
  if (!isDone) await settle(Promise.all([answer(bench), done]))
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

it('finishes when the user reconnects to an instrument whose reboot took longer', async () => {
  function answer({ host, connection }: Bench) {
    host.refusedHosts.clear()
    return connection.reconnectFirmwareAt(address)
  }
  const { state, listChanges } = await update(({ host }) => host.refusedHosts.add(address), { answer })
  expect([listChanges(), state.status]).toEqual([finishing, 'Update successful!'])
})

it('finishes an update by the address of the link, whatever name is known', async () => {
  const { listChanges } = await update(() => true, { typedHost: address })
  expect(vi.mocked(confirmDialog).mock.lastCall?.[1]).toBe('orvexFirmware.downloadedAllRecordedDataFiles')
  expect(listChanges()).toEqual(finishing)
})

it('advises to use the address where the name leads nowhere', async () => {
  const { state } = await update(() => {
    const on = (event: string, listener: (failure: Error) => void) =>
      event === 'error' && setTimeout(() => listener(new Error('getaddrinfo ENOTFOUND buoy.local')))
    const getSocket = () => ({ on, connect() {}, disconnect() {} })
    Object.assign(window.socketBridge!, { udpSocket: { getSocket } })
    return false
  })
  expect(state.status).toMatch(/^Update failed\. The name buoy\.local is not known .* use the IP address\.$/)
})

it('leaves the connected instrument alone when the name is that of a row clicked earlier', async () => {
  const { state, host, told } = await update(() => true, { clickedAddress: '10.0.0.9', typedHost: 'buoy.local' })
  expect(vi.mocked(confirmDialog).mock.lastCall?.[1]).toBe('orvexFirmware.upgradingDifferentInstrument')
  expect([state.status, host.received]).toEqual(['Update successful!', []])
  // It may be the connected one after all, whose reboot takes the page away.
  expect(told).toEqual(['Update successful!'])
})
