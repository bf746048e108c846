// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { confirmDialog } from '@/components/confirm-dialog'
import type { Conduct } from '../../../simulator/peer/peer'
import { error } from '../../../simulator/peer/replies'
import { connectBench, settle } from '../test-bench'
import { useReset, type ResetName } from './use-reset'

vi.mock('@/components/confirm-dialog')

const format = 'FORMAT,CODE=4716'
const defaults = ['SETDEFAULT,CONFIG', 'SAVE,CONFIG']
const clearLog = 'CLEARLOG,NAME="DEPLOYMENT"'

it.each<[ResetName, string, Record<string, Conduct>, string[], string]>([
  ['clearLogs', 'welm2', {}, [clearLog], 'Deployment log cleared'],
  ['setDefaults', 'welm2', {}, defaults, 'Set instrument defaults complete'],
  ['formatRecorder', 'welm2', { FORMAT: { silent: true } }, [format], 'Failed to format recorder'],
  ['factoryReset', 'ondrel2', {}, [format, ...defaults, clearLog], 'Reset instrument complete'],
  [
    'factoryReset',
    'pellix2',
    {},
    [format, 'LOADDEFAULT,CONFIG', 'SAVE,CONFIG', 'DELETELOG'],
    'Reset instrument complete',
  ],
  [
    'factoryReset',
    'ondrel2',
    { SETDEFAULT: { refusal: error() } },
    [format, defaults[0]],
    'Failed to reset instrument',
  ],
])('%s of a %s with the faults %j runs once, and only when agreed to', async (name, family, faults, commands, news) => {
  const { host, told, getInstrument, listChanges } = await connectBench('serial', family)
  host.conduct = command => faults[command.split(',')[0]]
  const { busy, run } = useReset(getInstrument, key => key)
  vi.mocked(confirmDialog).mockResolvedValue(false)
  await settle(run(name))
  expect([host.received, busy.size]).toEqual([[], 0])

  vi.mocked(confirmDialog).mockResolvedValue(true)
  await settle(Promise.all([run(name), run(name)]))
  expect([listChanges(), told, busy.size]).toEqual([commands, [news], 0])
})
