// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { confirmDialog } from '@/components/confirm-dialog'
import { error } from '../../../simulator/peer/replies'
import type { Order } from '../../../simulator/simulator'
import { defaultDeployment, type SoftwareMode } from '../document/deployment'
import { savedInstruments, setValues } from '../engine/test-plans'
import { readDeploymentFile } from '../store/deployment-file'
import { simulate, startPlanning } from '../store/test-instruments'
import { useConfirmWavesDepth } from './use-confirm-waves-depth'
import { useSaveConfiguration } from './use-save-configuration'

vi.mock('@/components/confirm-dialog')
// The link's pause after each reply would add up to minutes here.
vi.mock('@/base/timing', async original => ({ ...(await original()), sleep: async () => undefined }))

beforeEach(() => void vi.mocked(confirmDialog).mockReset().mockResolvedValue(true))
afterEach(() => vi.restoreAllMocks())

async function planFor(model: string, settings?: string) {
  const planning = startPlanning()
  const link = await simulate(model, settings)
  const instrument = await link.connect()
  await planning.open(instrument)
  link.takeCommands()
  return {
    ...planning,
    ...link,
    instrument,
    save: useSaveConfiguration(key => key),
    edit(values: Record<string, unknown>, step: 'application' | 'environment' | 'deploy' = 'deploy') {
      planning.store.step = step
      setValues(planning.store.deployment, values)
      planning.store.update()
    },
  }
}

const keywordOf = (command: string) => command.split(',')[0]
const isQuestionWho = (keyword: string) => /^(READ)?ID$/.test(keyword)
const keywords = (commands: string[]) => commands.map(keywordOf).filter(keyword => !isQuestionWho(keyword))

type Values = Record<string, unknown>
/** The edits on the steps of application and environment, and those after them. */
type Choices = [application: Values, environment?: Values, rest?: Values, mode?: SoftwareMode]

const waves = { 'application.waveMeasurements': true }
const processing = { 'application.waveProcessing': true }
const fine = { 'application.highResolution': true }
const threshold = { 'average.telemetrySettings.enable': true, 'average.telemetrySettings.correlationThreshold': 70 }
const site = (depth: number, tide = 1) => ({ 'environment.mountingDepth': depth, 'environment.tidalRange': tide })
/** Deeper than most heads reach. */
const deep = site(45)

const choicesByType: Record<string, Choices[]> = {
  ondrel2: [
    [waves, deep],
    [processing, deep, { 'waveProcessing.telemetrySettings.enable': true, 'waveProcessing.frequencyEnd': 0.02 }],
    [fine, deep],
    [fine, {}, { 'burst.measurementInterval': 7200, 'burst.samplingRate': 4, 'burst.continuous': true }],
    [{ 'application.zCell': false }, deep, { 'average.averageInterval': 1 }],
    [
      { 'instrument.modem.enable': true, 'instrument.digitalInput': true, 'average.telemetrySettings.dataFormat': 7 },
      {},
      threshold,
    ],
    [{ 'instrument.digitalInput': true, 'instrument.powerOutput': '5V' }, {}, {}, 'developer'],
  ],
  welm2: [
    [waves, deep],
    [waves, site(20), { 'average.profileEnd': 10 }],
    // Where the instrument cuts the window off at its start, nowhere, and at both ends.
    [waves, site(6.5, 3)],
    [waves, site(23.4, 4.5)],
    [processing, site(200), threshold],
    // Each of the three distances is rounded away from this depth.
    [waves, site(18.94, 0)],
  ],
  veyra: [[{}, deep, threshold]],
  horizontalProfiler2D: [[{}, deep, { 'average.averageInterval': 1, ...threshold }]],
  pellix2: [
    [{ 'application.echosounder': true }],
    [{ 'application.echosounder': true }, {}, { 'burst.velocity': false }, 'developer'],
    [{ 'instrument.externalSensorA.enable': true }, {}, { 'burst.continuous': true, 'burst.measurementLoad': 30 }],
  ],
}

test.each(savedInstruments)(
  'the plans of a $id are accepted, read back as they were written, and the same after the next connect',
  async ({ id, type }) => {
    const { store, appStore, simulator, notices, save, edit, open, connect } = await planFor(id)
    const cases: Choices[] = [
      [{}],
      [{}, {}, { name: 'Bay_2.b', serialOutput: true }, 'advanced'],
      ...choicesByType[type],
    ]
    for (const choices of cases) {
      const story = JSON.stringify(choices)
      const [application, environment = {}, rest = {}, mode = 'user'] = choices
      Object.assign(appStore, { showAdvanced: mode !== 'user', showDeveloper: mode === 'developer' })
      await store.setDefaults()
      edit(application, 'application')
      edit(environment, 'environment')
      edit({ ...rest, comments: 'North' })
      notices.length = 0
      const isSaved = await save(true, false)
      expect([isSaved, notices.at(-1)], story).toEqual([true, 'Instrument configured (but not started).'])

      const commands = store.getCommands(store.getInstrumentConfiguration())
      const { softwareMetaData: _, ...written } = store.getInstrumentConfiguration()!
      written.plan.filename = expect.stringMatching(/^A\d{9}_(Data|Untitled|Bay_2\.b)\.(odl|orvex|plx2)$/)
      // Only what was stored outlasts a restart.
      simulator.instrument.restart()
      const instrument = await connect()
      expect(instrument.config.value, story).toMatchObject(written)

      await open(instrument)
      expect([store.deployment.comments.value, store.isOwnPlanUnwritten], story).toEqual(['North', false])
      // As in the next run of the application.
      store.initializeDeployment(defaultDeployment)
      await store.initializeDeploymentBuilder(true)
      store.refresh()
      store.updateDeploymentInfo()
      expect(store.getCommands(store.getInstrumentConfiguration()), story).toEqual(commands)
    }
  },
)

test('a start sends all in its order, and leaves a sound deployment file in the recorder', async () => {
  const { appStore, simulator, notices, save, edit, takeCommands } = await planFor('Ondrel Profiler 1 MHz', 'NVOL FC=5')
  appStore.showAdvanced = true
  edit({ comments: 'Bouée – 北', customCommands: 'SETUSER,DECL=3 // }', useUTC: true })
  expect(await save(false, true)).toBe(true)

  const commands = takeCommands()
  expect([...new Set(keywords(commands))].join(' ')).toBe(
    'LOADNVOL SETCLOCKSTR SETDEFAULT STORENVOL ADDLINE SETPLAN SETEXTSENSOR SETSWMETA SETAVG SETTMAVG SETUSER SAVE SETINST',
  )
  expect(commands.slice(-3)).toEqual(['SAVE,CONFIG', 'SETINST,ORIENT="AUTOZUPDOWN"', 'SAVE,INST'])
  expect(commands).toContain('STORENVOL,FC=6')
  expect(notices).toEqual([expect.stringMatching(/^Instrument clock set to \d{4}-\d\d-\d\d \d\d:\d\d:\d\d \(UTC\)$/)])

  const lines = commands.flatMap(command => /^ADDLINE,.*DATA="(.*)"/.exec(command)?.[1] ?? [])
  expect(new Set(lines.slice(0, -1).map(line => line.length))).toEqual(new Set([140]))
  const text = simulator.instrument.recorder.read('A100123006_Data.deploy').toString()
  expect(await readDeploymentFile(text)).toMatchObject({ comments: { value: 'Bouée – 北' } })
  expect(text.split('\n').slice(2, 7)).toEqual(commands.filter(command => /^SET(PLAN|EXT|SW|AVG|TM)/.test(command)))
})

describe.each<[string, Order]>([
  ['refused', { refusal: error() }],
  ['not answered', { silent: true }],
  ['cut off by a pulled cable', { dieAfter: 0 }],
])('a save with one command %s', (_, order) => {
  test.each(['Z-Cell 1 MHz', 'Pellix Current'])('never reads as done on a %s, and the next one works', async model => {
    const { store, simulator, device, notices, save, edit, takeCommands, plugIn } = await planFor(model)
    // The other ways to set the clock have a test of their own.
    edit({ 'application.waveProcessing': model !== 'Pellix Current', syncClock: model === 'Pellix Current' })
    expect(await save(true, true)).toBe(true)
    const sent = takeCommands().map(keywordOf)
    const execute = device.executeCommand

    for (const [doomed, keyword] of sent.entries()) {
      // It is asked once more.
      if (isQuestionWho(keyword)) continue
      if (keyword === 'ADDLINE' && sent[doomed - 1] === keyword && sent[doomed + 1] === keyword) continue
      let count = 0
      device.executeCommand = (request, options) => {
        if (count++ !== doomed) return execute(request, options)
        simulator.order(order, 1)
        return execute(request, order.refusal ? options : { timeout: 30 })
      }
      notices.length = 0
      takeCommands()
      expect(await save(true, true), keyword).toBe(false)
      expect(notices.at(-1), keyword).toMatch(/^Could not configure instrument\. (?!ERROR$)\S/)
      expect(store.isSavingDeploymentConfiguration).toBe(false)
      expect(keywords(takeCommands()).filter(name => !name.endsWith('ERROR')).length).toBeLessThanOrEqual(doomed + 1)

      if (order.dieAfter !== undefined) {
        await vi.waitFor(() => expect(device.isConnected).toBe(false))
        await plugIn()
      }
      expect(await save(true, false), `after ${keyword}`).toBe(true)
    }
  })
})

test.each([
  ['a name with a blank', { name: 'my plan' }, /filename contains invalid characters/, ['LOADNVOL']],
  [
    'a host id with a command in it',
    { 'instrument.modem.enable': true, 'instrument.modem.hostId': '"\r\nERASE' },
    /./,
    ['LOADNVOL'],
  ],
])('%s is refused while the instrument still has its old plan', async (_, values, reason, sent) => {
  const { notices, save, edit, takeCommands } = await planFor('Ondrel Profiler')
  edit(values)
  expect(await save(true, true)).toBe(false)
  expect(notices).toEqual([expect.stringMatching(reason)])
  expect(keywords(takeCommands())).toEqual(sent)
})

test.each([
  [12345678, /saveToFile/],
  [1234567890, /File name is too long/],
])('the serial number %d makes a name too long, which is refused as early', async (serialNumber, reason) => {
  const { instrument, notices, save, edit, takeCommands } = await planFor('Ondrel Profiler')
  instrument.serialNumber = serialNumber
  vi.spyOn(instrument, 'readSerialNumber').mockResolvedValue(serialNumber)
  edit({ name: 'ElevenChars' })
  expect([await save(true, true), keywords(takeCommands())]).toEqual([false, ['LOADNVOL']])
  expect(notices).toEqual([expect.stringMatching(reason)])
})

test('a file counter that was lost on its way ends the save before anything is changed', async () => {
  const { simulator, notices, save, takeCommands } = await planFor('Welm')
  simulator.order({ refusal: 'OK\r\n', at: 'LOADNVOL' }, 1)
  expect([await save(true, true), keywords(takeCommands())]).toEqual([false, ['LOADNVOL']])
  expect(notices).toEqual([expect.stringContaining('file counter')])
})

test('custom commands that are refused fail the save; those that the user cannot see are not sent', async () => {
  const { appStore, notices, save, edit, takeCommands } = await planFor('Welm')
  appStore.showAdvanced = true
  edit({ customCommands: 'SETUSER,DECL=400', syncClock: false })
  expect(await save(true, false)).toBe(false)
  expect(notices).toEqual([
    expect.stringMatching(
      /^Could not configure instrument\. Invalid setting: DECL: \(\[-90;90]\)\. .* Save the plan again/,
    ),
  ])
  expect(keywords(takeCommands())).not.toContain('SAVE')

  appStore.showAdvanced = false
  expect(await save(true, false)).toBe(true)
  expect(keywords(takeCommands())).not.toContain('SETUSER')
})

test('the clock is set in the older ways where the newer are refused', async () => {
  const { simulator, save, takeCommands } = await planFor('Welm')
  simulator.order({ refusal: error(), at: 'SETCLOCKSTR' })
  expect(await save(true, false)).toBe(true)
  expect(keywords(takeCommands()).slice(1, 5)).toEqual(['SETCLOCKSTR', 'SETCLOCKSTR', 'SETCLOCK', 'SETDEFAULT'])

  simulator.order({ refusal: error(), at: 'SETCLOCK' })
  expect(await save(true, false)).toBe(false)
  expect(keywords(takeCommands())).not.toContain('SETDEFAULT')
})

test('nothing gets between the commands of a save: no second one, no reset and no edit', async () => {
  const { store, save, edit, takeCommands } = await planFor('Ondrel Current')
  edit({ 'environment.orientation': 'Side looking' })
  const first = save(true, false)
  edit({ 'environment.orientation': 'Up looking' })
  expect([await save(true, false), await store.setDefaults(), await first]).toEqual([false, undefined, true])
  const commands = takeCommands()
  expect(commands.filter(command => command.startsWith('SETDEFAULT'))).toHaveLength(1)
  expect(commands).toContain('SETINST,ORIENT="AUTOXUPDOWN"')
})

test('a current meter that was set to lie on its side stays so', async () => {
  const { simulator, save } = await planFor('Ondrel Current', 'INST ORIENT="AUTOXUPDOWN"')
  expect(await save(true, false)).toBe(true)
  simulator.instrument.restart()
  expect(simulator.instrument.settings.get('INST')!.get('ORIENT')!.value).toBe('"AUTOXUPDOWN"')
})

test('the user is asked before a plan with warnings is saved, and before waves are measured from deep down', async () => {
  const { save, edit, takeCommands } = await planFor('Ondrel Profiler 1')
  const confirmDepth = useConfirmWavesDepth(key => key)
  vi.mocked(confirmDialog).mockResolvedValue(false)
  edit({ length: 5000 })
  expect(await save(true, false)).toBe(false)
  expect(takeCommands()).toEqual([])

  const answers = []
  for (const [hasWaves, depth] of [
    [false, 40],
    [true, 15],
    [true, 15.5],
  ]) {
    edit({ 'application.waveMeasurements': hasWaves, 'environment.mountingDepth': depth })
    answers.push(await confirmDepth())
  }
  expect(answers).toEqual([true, true, false])
})
