// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { chooseModeDialogs, useModeSteps } from '@/instruments/pages/connected/mode-steps'
import type { TestHost } from '@/instruments/stores/connection/test-host'
import { connectBench, passUntil, settle } from '@/maintenance/test-bench'
import type { Instrument } from '../simulator/instrument/instrument'
import { streamRecords } from '../simulator/records/stream'

/**
 * Every family over each link that it has, in each state in which it may be found, and where its user ends: with an
 * instrument that is "ready", with one that he was asked about and has "stopped", or at the offer to "upgrade" it. One
 * that measures may be "silent" or "sending" its records. A dash: it has no such state, or not in the simulator.
 */
const table = `
                              ready  asleep  silent   sending  waiting  asking   retrieval  bootloader
ondrel2 serial                ready  ready   stopped  stopped  stopped  stopped  stopped    upgrade
ondrel2 network               ready  ready   stopped  stopped  stopped  stopped  stopped    upgrade
welm2 serial                  ready  ready   stopped  stopped  stopped  stopped  stopped    upgrade
welm2 network                 ready  ready   stopped  stopped  stopped  stopped  stopped    upgrade
horizontalProfiler2D serial   ready  ready   stopped  stopped  stopped  stopped  stopped    upgrade
horizontalProfiler2D network  ready  ready   stopped  stopped  stopped  stopped  stopped    upgrade
pellix2 serial                ready  ready   stopped  stopped  stopped  stopped  stopped    upgrade
pellix2 network               ready  ready   stopped  stopped  stopped  stopped  stopped    upgrade
veyra serial                  ready  ready   stopped  stopped  stopped  stopped  stopped    upgrade
veyra network                 ready  ready   stopped  stopped  stopped  stopped  stopped    upgrade
dvl serial                    ready  ready   -        stopped  stopped  stopped  stopped    upgrade
dvl network                   ready  ready   -        stopped  stopped  stopped  stopped    upgrade
ondrel serial                 ready  -       -        stopped  -        stopped  stopped    -
welm serial                   ready  -       -        stopped  -        stopped  stopped    -
pellix serial                 ready  -       -        stopped  -        stopped  stopped    -
`

const [states, ...rows] = table
  .trim()
  .split('\n')
  .map(line => line.trim().split(/ +/))
const cells = rows.flatMap(([family, link, ...ends]) =>
  ends.map((end, column) => ({ family, link: link as 'serial' | 'network', state: states[column], end })),
)

const give = (command: string) => (instrument: Instrument) => {
  expect(instrument.answer(command, false)).toContain('OK')
  instrument.replied()
}
const bringTo: Record<string, (instrument: Instrument) => void> = {
  ready: instrument => instrument.enter('command'),
  asleep: give('POWERDOWN'),
  silent: instrument => instrument.enter('measuring'),
  sending: instrument => instrument.enter('measuring'),
  waiting: give('DEPLOY,TIME="2099-03-01 04:00:00"'),
  asking: instrument => instrument.enter('confirmation'),
  retrieval: instrument => instrument.enter('retrieval'),
  bootloader: instrument => instrument.enter('bootloader'),
}

/** What its user is asked, what may be sent to it then, its own state, and whether its settings are known. */
const outcomes: Record<string, unknown[]> = {
  ready: ['ready', 'command', true],
  stopped: ['CommandModeDialog', 'ready', 'command', true],
  upgrade: ['BootLoaderModeDialog', 'bootloader', 'bootloader', false],
}

/** So many that they stand between the replies. */
const manyRecords = 'PLAN SO=1 MIAVG=1 BURST=1 MIBURST=3600\nAVG AI=1\nBURST SR=16 NS=50000\nVEL SR=64'

function sendRecords({ instrument }: TestHost, line: { write(bytes: Buffer): unknown }) {
  const { sources, isSending } = instrument.measure()
  if (instrument.state !== 'measuring' || !isSending) return
  const start = instrument.start.getTime()
  const options = { sources, start, delayMs: start - Date.now(), speed: 1 }
  instrument.stateChanged = streamRecords(options, records => void line.write(Buffer.concat(records))).stop
}

test.each(cells.filter(({ end }) => end !== '-'))(
  '$family $link, $state: $end',
  async ({ family, link, state, end }) => {
    const settings = state === 'silent' ? `${manyRecords}\nPLAN SO=0` : manyRecords
    const { connection, instruments, simulated, setUp } = await connectBench(link, family, settings, host => {
      bringTo[state](host.instrument)
      host.attachData = line => sendRecords(host, line)
      // Time for a record to come first.
      host.conduct = () => ({ delayMs: 20 })
    })
    const { isConnectedDevice, confirmModeDetected } = connection
    const asked = chooseModeDialogs({ isConnectedDevice, confirmModeDetected, eState: instruments.eState })
    if (asked.includes('CommandModeDialog')) {
      // Else whatever sends a command would halt it.
      expect(instruments.readiness).not.toBe('ready')
      await settle(setUp(() => useModeSteps({ dialogRef: { value: false }, onDialogOK() {} })).stopDeployment())
      await passUntil(() => instruments.instrument)
    }
    const outcome = [...asked, instruments.readiness, simulated.state, instruments.instrument?.isInitialized]
    expect(outcome).toEqual(outcomes[end])
  },
)
