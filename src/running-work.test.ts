// @vitest-environment happy-dom
import { IDBFactory } from 'fake-indexeddb'
import { File as NodeFile } from 'node:buffer'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { useCommandLineToolStore } from '@/command-line/command-line-tool-store'
import { sendBreak } from '@/command-line/tools/send-break'
import { executeLine, runScript } from '@/command-line/tools/tool-actions'
import { useConverterPanel } from '@/data/conversion/panel/use-converter-panel'
import { confirmEraseRecorder } from '@/data/download/erase-recorder'
import { useBulkDownload } from '@/data/download/page/use-bulk-download'
import { listed } from '@/data/download/test-recorder'
import { noBugs } from '@/data/repair/recording-bugs'
import { useFileRepair } from '@/data/repair/use-file-repair'
import { ConversionState } from '@/data/workers/conversion-config'
import { profileRecord, textRecord } from '@/data/workers/test-records'
import { measurements } from '@/diagnostics/measurement/measurements'
import { startMeasurement } from '@/diagnostics/measurement/start-measurement'
import { stopMeasurement } from '@/diagnostics/measurement/stop-measurement'
import { useDiagnosticsStore } from '@/diagnostics/store/diagnostics-store'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { unitOf } from '@/instruments/objects/unit'
import { createDebtBook } from '@/instruments/running-work/debt-book'
import { mayLeave, type WayOut } from '@/instruments/running-work/may-leave'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { useConnectionStore } from '@/instruments/stores/connection-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import type { SerialStreamConnection } from '@/instruments/transports/serial-transport'
import { createRecordingChoices } from '@/live/start/recording-choices'
import { startCurrentConfiguration, startFunctionTest } from '@/live/start/start-stream'
import { leaveLiveDataPage, stopLiveData } from '@/live/start/stop-stream'
import { useInstrumentOffsets } from '@/maintenance/calibration/compass/instrument-offsets'
import { openCompassProcedure, stopCompassCalibration } from '@/maintenance/calibration/compass/compass-procedure'
import { usePressureOffset } from '@/maintenance/calibration/pressure/use-pressure-offset'
import { useOrvexUpgrade } from '@/maintenance/firmware/orvex/use-orvex-upgrade'
import { useReset } from '@/maintenance/reset/use-reset'
import { passUntil, simulate } from '@/maintenance/test-bench'
import { createSensorSession } from '@/planning/ctd/sensor-session'
import { createSensorPort } from '@/planning/ctd/test-port'
import type { SensorLink } from '@/planning/ctd/use-sensor-link'
import { setValues } from '@/planning/engine/test-plans'
import { useDeploymentActions } from '@/planning/start/use-deployment-actions'
import { usePlanningStore } from '@/planning/store/planning-store'
import { usePageDependencyStore } from '@/shell/guards/page-dependency-store'
import type { PageId } from '@/shell/guards/page-rules'
import { useInstrumentLog } from '@/support/files/previews/use-instrument-log'
import { makeImage } from '../simulator/firmware/images'
import { error } from '../simulator/peer/replies'
import './main'
import { openApplication, settle, type TestApplication } from './test-application'

// The features are handed to the shell as in the application; no page is drawn.
vi.mock('@/shell/start-application', async () => {
  const { features } = await import('@/shell/features')
  return { startApplication: (provided: object) => Object.assign(features, provided) }
})

/** What becomes of work at a way out. */
type Fate =
  /** It is ended and undone as by its own Stop, without a question. */
  | 'undone'
  /** The user is asked, and after his Yes it is cut. */
  | 'asked'
  /** It is cut, and the user is told so. */
  | 'told'
  /** It goes on as if nothing had happened. */
  | 'goes on'

type Fates = Partial<Record<WayOut, Fate>>
const sequence: Fates = { link: 'asked', window: 'asked', break: 'told' }
const transfer: Fates = { link: 'asked', window: 'asked', break: 'asked' }
const trial: Fates = { link: 'undone', window: 'undone', break: 'undone' }
const ownStream: Fates = { link: 'goes on', window: 'goes on', break: 'goes on' }
const fileWork: Fates = { link: 'goes on', window: 'asked', break: 'goes on' }

interface Kind {
  fates: Fates
  page?: PageId
  /** An Ondrel2 on a serial line, if nothing else is said. */
  family?: keyof typeof earlierPlans
  link?: 'network'
  /** What the user does on its page. */
  begin(application: TestApplication): Promise<unknown>
  /** It is met while the reply to this command is late, or when this holds; else when `begin` is done. */
  at?: RegExp | ((application: TestApplication) => boolean)
  /** Its own way to end, where it doesn't end by itself. */
  stop?(): Promise<unknown>
  /** Said only of work that got to its end. */
  success?: string
  /** Some of what the instrument has at that end. */
  leaves?: Record<string, string>
  filesWhenCut?: string[]
  /**
   * What its `cost` text advises when it was cut, once he is connected again: by default to begin anew. It then ends as
   * if it had not been cut.
   */
  doAgain?(application: TestApplication): Promise<unknown>
  /** It ends when its page is left, and so covers no other. */
  endsWithPage?: boolean
}

const earlierProfiles = [
  'SETPLAN,FN="DEP01",MIAVG=900',
  'SETAVG,AI=120,NC=12',
  'SETINST,LED="ON24H"',
  'SETUSER,POFF=9.5,HX=7,HY=-3,HZ=35',
  'SAVE,ALL',
]
const earlierPlans = {
  ondrel2: earlierProfiles,
  welm2: ['SETPLAN,BURST=1', 'SETBURST,NPING=7', 'SETWAVEPROC,EN=1', ...earlierProfiles],
  pellix2: [
    ...['SETPLAN,FN="DEP01",SV=1480', 'SETBURST,MI=3600,DURATION=300', 'SETVEL,SR=8,VR=2.5', 'SETSYNC,EN=1'],
    ...['SETUSER,HX=0.01,HY=0.02', 'SAVE,ALL'],
  ],
}
const planned = { 'PLAN MIAVG': '1800', 'PLAN FN': expect.stringMatching(/^"\w+/) }
const nameBack = { 'PLAN FN': '"DEP01"' }
const liveStop = () => stopLiveData(instrument(), 'No stop')
const save = {
  fates: sequence,
  page: 'planning',
  begin: async application => (await plan(application)).saveAndTest(),
  doAgain: async application => (await openPlan(application)).saveAndTest(),
  at: /^SETPLAN/,
  success: 'Instrument configured',
  leaves: planned,
} satisfies Kind
const functionTest = {
  fates: trial,
  page: 'testInstrument',
  begin: beginFunctionTest,
  stop: liveStop,
  leaves: { ...nameBack, 'PLAN MIAVG': '900', 'AVG AI': '120', 'AVG NC': '12' },
} as const
const diagnostics = {
  fates: trial,
  page: 'diagnostics',
  stop: () => stopMeasurement(instrument(), 'No stop'),
  leaves: nameBack,
} as const

const calibration = {
  fates: trial,
  page: 'calibration',
  begin: () => calibrate(),
  stop: stopCompassCalibration,
  leaves: { 'USER HX': '7', 'USER HY': '-3' },
} as const
const ownPellix2 = {
  ...{ ...nameBack, 'PLAN SV': '1480', 'BURST MI': '3600', 'BURST DURATION': '300', 'VEL SR': '8', 'VEL VR': '2.5' },
  ...{ 'SYNC EN': '1', 'USER HX': '0.01', 'USER HY': '0.02' },
}

const kinds = {
  'a save': save,
  'a save to a Welm2 over the network': { ...save, family: 'welm2', link: 'network', at: /^SETTMAVG/ },
  'a start': {
    fates: sequence,
    page: 'planning',
    begin: async application => (await plan(application)).startDeployment(),
    doAgain: async application => (await openPlan(application)).startDeployment(),
    at: /^SAVE/,
    success: 'Successful deployment!',
    leaves: { ...planned, state: 'measuring' },
  },
  'a reset': {
    fates: sequence,
    page: 'maintenance',
    begin: () => useReset(instrument, t).run('factoryReset'),
    at: /^FORMAT/,
    success: 'Reset instrument complete',
  },
  'an erase': {
    fates: sequence,
    page: 'downloadData',
    begin: () => confirmEraseRecorder(t, ref(false)),
    at: /^ERASE/,
  },
  'a script': {
    fates: sequence,
    begin: () => runScript('SETPLAN,MIAVG=1200\nSETPLAN,FN="LATE"\nSAVE,CONFIG'),
    at: /^SETPLAN/,
    leaves: { 'PLAN FN': '"LATE"' },
  },
  'an upgrade': {
    // The breaks are disabled meanwhile.
    fates: { link: 'asked', window: 'asked' },
    page: 'maintenance',
    begin: upgrade,
    at: /^INVALIDATE/,
    success: 'SuccessfullyUpgraded',
  },
  'a function test in its start': { ...functionTest, at: /^SETAVG/ },
  'a function test': functionTest,
  'a function test whose START was refused': {
    ...functionTest,
    begin({ host }) {
      host.conduct = command => (command === 'START' ? { refusal: error() } : undefined)
      return beginFunctionTest()
    },
    stop: leaveLiveDataPage,
    endsWithPage: true,
  },
  'a function test in its stop': {
    ...functionTest,
    begin: () => beginFunctionTest().then(liveStop),
    at: /^SETPLAN,MIAVG=900/,
    stop: undefined,
  },
  'a function test of a Welm2 over the network': {
    ...functionTest,
    family: 'welm2',
    link: 'network',
    leaves: { ...functionTest.leaves, 'PLAN BURST': '1', 'BURST NPING': '7', 'WAVEPROC EN': '1' },
  },
  'a function test of a Pellix2': { ...functionTest, family: 'pellix2', leaves: nameBack },
  'a spectrum in its start': { ...diagnostics, begin: () => measure('spectrum'), at: /^START/ },
  'a spectrum in its stop': {
    ...diagnostics,
    begin: () => measure('spectrum').then(diagnostics.stop),
    at: /^MC/,
    stop: undefined,
  },
  'a spectrum': { ...diagnostics, begin: () => measure('spectrum') },
  'a probe check over the network': {
    ...diagnostics,
    family: 'pellix2',
    link: 'network',
    begin: () => measure('probeCheck'),
  },
  'a calibration': calibration,
  'a calibration of a Pellix2': { ...calibration, family: 'pellix2', leaves: ownPellix2 },
  'a verification of a Pellix2 over the network': {
    ...calibration,
    family: 'pellix2',
    link: 'network',
    begin: () => calibrate(true),
    leaves: ownPellix2,
  },
  'a stream of the user’s own settings': {
    fates: ownStream,
    page: 'testInstrument',
    begin: () => startCurrentConfiguration(streamRequest()),
    leaves: { ...nameBack, state: 'measuring' },
  },
  'a start of the CTD sensor': {
    fates: fileWork,
    begin: startCtdSensor,
    at: () => useRunningWork().all.length > 0,
    success: 'CTD sensor started',
  },
  'a download': {
    fates: transfer,
    begin: download,
    at: /^DOWNLOAD.*SA=[1-9]/,
    filesWhenCut: ['part'],
    endsWithPage: true,
  },
  'an export': {
    fates: fileWork,
    begin: convert,
    at: () => vi.mocked(Worker).mock.calls.length > 0,
    success: 'The conversion is done',
  },
  'a repair': {
    fates: fileWork,
    begin: ({ setUp }) => setUp(() => useFileRepair(t)).start(toFile('a.odl', textRecord('ID')), noBugs),
    at: ({ files }) => files.length > 0,
    filesWhenCut: ['dropped'],
  },
} satisfies Record<string, Kind>

describe.each<[string, Kind]>(Object.entries(kinds))('%s', (_, kind) => {
  const { fates, success } = kind
  let undisturbed: Awaited<ReturnType<typeof runUndisturbed>>
  beforeEach(async () => void (undisturbed ??= await runUndisturbed(kind)))

  async function expectAsUndisturbed(application: Met) {
    await expectAtRest()
    expect(readEnd(application)).toEqual(undisturbed.end)
    if (success) expect(application.user.told.join()).toContain(success)
    await expectPlanKept(application)
  }

  /** Its rest is not sent, not even when the instrument is back at once, and nothing passes for done. */
  async function expectCut(application: Met, way?: string) {
    const { files, host, user, connect, listCommands } = application
    const sent = host.received.length
    if (!host.isOpen) await connect()
    await expectAtRest()
    expect(listCommands(sent).join(' ')).not.toMatch(/\b(SET|SAVE|DEPLOY|CLEAR|FORMAT|WF|DOWNLOAD)/)
    expect(files).toEqual(kind.filesWhenCut ?? [])
    if (success) expect(user.told.join()).not.toContain(success)

    // As the question or the notification has advised.
    host.conduct = () => undefined
    if (host.isOpen) host.pull()
    await expectAtRest()
    if (way === 'window') startNextRun(application)
    application.simulated.restart()
    await connect()
    const connected = host.received.length
    await settle((kind.doAgain ?? kind.begin)(application))
    await expectAtRest()
    if (success) expect(user.told.join()).toContain(success)
    expect(files).toEqual([...(kind.filesWhenCut ?? []), ...undisturbed.end.files])
    expect(listKeywords(application, connected).at(-1)).toBe(undisturbed.keywords.at(-1))
    // The name counts the tries.
    const { 'PLAN FN': _, 'NVOL FC': __, ...settings } = undisturbed.end.instrument
    expect(readInstrument(application)).toMatchObject(settings)
    await expectPlanKept(application)
  }

  async function expectGivenBack(application: Met) {
    application.host.conduct = () => undefined
    await application.connect()
    await expectAtRest()
    expect(application.user.told.at(-1)).toContain('That is now done')
    await expectAsUndisturbed(application)
  }

  function startNextRun(application: Met) {
    application.restart()
    // Only a plan whose save was cut off is still there.
    if (!kind.doAgain) application.seen = undefined
  }

  test.each(Object.entries(fates))('by the %s: %s', async (way, fate) => {
    const application = await meet(kind)
    const { user, files, host, listCommands } = application
    expect(await settle(leave(way as WayOut))).toBe(true)
    const isLeftBehind = (text: string) => text === 'The instrument goes on measuring.'
    const leftBehind = [...user.asked, ...user.told].filter(isLeftBehind)
    expect(leftBehind).toHaveLength(fates === ownStream && way !== 'break' ? 1 : 0)
    const questions = user.asked.filter(title => !isLeftBehind(title))
    expect(questions).toEqual(fate === 'asked' ? [expect.stringMatching(/is not finished$/)] : [])
    if (way === 'window') expect(files).not.toContain('open')
    if (fate === 'told') expect(user.told.join()).toContain('was cut off by the break')
    if (fate === 'asked' || fate === 'told') return expectCut(application, way)

    const sent = host.received.length
    await expectAtRest()
    expect(listCommands(sent)).toEqual([])
    await expectAsUndisturbed(application)
  })

  if (fates.window === 'asked') {
    test.each([
      ['the answer No', false],
      ['no answer before it has ended', undefined],
    ])('%s', async (_, goesOn) => {
      const application = await meet(kind)
      application.user.goesOn = goesOn
      expect(await settle(leave('window'))).toBe(false)
      await expectAsUndisturbed(application)
    })
  }

  if (fates.link === 'asked') {
    test('a lost link', async () => {
      const application = await meet(kind)
      application.host.pull()
      await passUntil(() => application.user.told.join().includes('was lost'))
      await expectCut(application)
    })

    test('a silent instrument', async () => {
      const application = await meet(kind)
      application.host.conduct = () => ({ silent: true })
      await settle(application.begun)
      await expectCut(application)
    })
  }

  if (fates.link === 'undone') {
    test.each(['the same run', 'the next run'])('a lost link, and the instrument back in %s', async run => {
      const application = await meet(kind)
      application.host.pull()
      await expectAtRest()
      if (run === 'the next run') startNextRun(application)
      await expectGivenBack(application)
    })

    test('one answer lost at its end, and the instrument connected again', async () => {
      const application = await meet(kind)
      const { host } = application
      let isLost = false
      host.conduct = command => {
        if (isLost || !/^SET/.test(command)) return undefined
        isLost = true
        return { silent: true }
      }
      expect(await settle(leave('link'))).toBe(true)
      expect(isLost).toBe(true)
      await application.connect()
      await expectAsUndisturbed(application)
    })

    test('a silent instrument, and a user who won’t wait', async () => {
      const application = await meet(kind)
      const { host, user } = application
      host.conduct = () => ({ silent: true })
      user.waits = false
      const since = Date.now()
      expect(await settle(leave('link'))).toBe(true)
      expect(Date.now() - since).toBeLessThan(shortestTimeOutMs)
      expect(user.asked).toEqual([expect.stringMatching(/is not finished$/)])
      await expectGivenBack(application)
    })

    test('a silent instrument, the answer No, and a second try when it is back', async () => {
      const application = await meet(kind)
      const { host, user } = application
      host.conduct = () => ({ silent: true })
      user.goesOn = false
      expect(await settle(leave('link'))).toBe(false)
      host.conduct = () => undefined
      expect(await settle(leave('link'))).toBe(true)
      expect(user.asked).toEqual([expect.stringMatching(/could not be ended$/)])
      await expectAsUndisturbed(application)
    })
  }

  test('other pages', async () => {
    const application = await meet(kind)
    const open = pages.filter(page => !usePageDependencyStore().getPageDisabledStatus(page).isDisabled)
    expect(open).toEqual(fates === fileWork || kind.endsWithPage ? pages : pages.filter(page => page === kind.page))
    if (!(kind.at instanceof RegExp) || kind.endsWithPage) return

    // A click may have been on its way before the cover came.
    for (const intrude of intruders) void intrude(application)
    await finish(application, kind)
    expect(listKeywords(application)).toEqual(undisturbed.keywords)
    await expectAsUndisturbed(application)
  })
})

test.each([
  ['a function test', 'NEW'],
  ['a spectrum', 'NEW'],
  ['a probe check over the network', 'NEW'],
  ['a calibration', 'NEW'],
  // Its file names don't count the deployments.
  ['a calibration of a Pellix2', 'DEP01'],
] as const)('an instrument that was set up elsewhere after %s lost its link keeps what it has', async (name, file) => {
  const application = await meet(kinds[name])
  const { host, simulated, connect } = application
  host.pull()
  simulated.enter('command')
  for (const line of ['SETDEFAULT,CONFIG', `SETPLAN,FN="${file}"`, 'SETUSER,HX=1,HY=2']) simulated.answer(line, false)
  const setUpAnew = readInstrument(application)
  expect(setUpAnew).toMatchObject({ 'PLAN FN': `"${file}"`, 'USER HX': '1' })
  await connect()
  await expectAtRest()
  expect(readInstrument(application)).toEqual(setUpAnew)
})

test.each<[keyof typeof kinds, 'command' | 'measuring', otherFamily?: string]>([
  ['a function test whose START was refused', 'command'],
  ['a function test', 'command'],
  ['a function test', 'measuring'],
  ['a spectrum', 'measuring'],
  ['a calibration', 'measuring'],
  ['a calibration of a Pellix2', 'measuring'],
  ['a function test', 'measuring', 'pellix2'],
  ['a function test of a Pellix2', 'measuring', 'welm2'],
])(
  'after %s has lost the cable to another one in its state of %s, that one is left alone, and the first put right when it is back',
  async (name, state, otherFamily) => {
    const application = await meet(kinds[name])
    const { host, simulated, connect, user } = application
    const { family = 'ondrel2', leaves }: Kind = kinds[name]
    const other = simulate(otherFamily ?? family, 'PLAN FN="OTHER"', 7)
    other.enter(state)
    host.instrument = other
    const before = readInstrument({ simulated: other })
    expect(await settle(leave('link'))).toBe(true)
    // A break only makes it wait for a while before it measures on.
    const paused = state === 'measuring' ? { state: 'confirmation' } : {}
    expect(readInstrument({ simulated: other })).toEqual({ ...before, ...paused })
    expect(user.told.join()).toContain('Another instrument is on the cable now')
    // It would be the deployed one.
    expect(user.told.join()).not.toContain('Switch the instrument off')
    host.instrument = simulated
    await connect()
    await expectAtRest()
    expect(readInstrument(application)).toMatchObject(leaves!)
  },
)

test.each<[string, () => Promise<unknown>]>([
  ['an erase', kinds['an erase'].begin],
  ['a reset', kinds['a reset'].begin],
  ['a new plan', () => usePlanningStore().setDefaults()],
  ['a function test', beginFunctionTest],
  ['a spectrum', () => measure('spectrum')],
  ['a stream of own settings', () => startCurrentConfiguration(streamRequest())],
  ['a pressure offset', () => usePressureOffset(instrument).setOffset()],
  ['the compass’s factory defaults', () => useInstrumentOffsets(instrument()).setFactoryDefaults(true)],
  ['an emptied log', () => useInstrumentLog(instrument(), 'SYS').clear()],
])('%s does nothing to an instrument that has got the cable since the connect', async (_, begin) => {
  const { host, user, listCommands } = await openApplication('ondrel2', [])
  host.instrument = simulate('ondrel2', '', 7)
  await settle(begin())
  expect(listCommands().filter(command => !command.startsWith('PRINTLOG'))).toEqual(['ID'])
  expect(user.told.at(-1)).toContain('Another instrument is on the cable now')
})

test('what the command line has set since a failed test wins over it, value by value', async () => {
  const application = await meet(kinds['a function test whose START was refused'])
  await settle(runScript('SETPLAN,FN="HAND"\nSETCLOCKSTR,TIME="2027-01-01 00:00:00"\nSAVE,CONFIG'))
  await settle(beginFunctionTest())
  await settle(leave('link'))
  expect(readInstrument(application)).toMatchObject({ 'PLAN FN': '"HAND"', 'PLAN MIAVG': '900' })
  // Once: by then the time has passed.
  expect(listKeywords(application).filter(keyword => keyword === 'SETCLOCKSTR')).toHaveLength(1)
})

test.each([
  ['a function test', 'GETPLAN'],
  ['a calibration', 'GETUSER'],
] as const)('%s gives back also what the lost answer to %s did not tell at the connect', async (name, lost) => {
  const application = await openApplication('ondrel2', earlierPlans.ondrel2)
  const { host, connect } = application
  const { begin, stop, leaves }: Kind = kinds[name]
  await settle(useConnectionStore().disconnect())
  host.conduct = command => (command === lost ? { silent: true } : undefined)
  await connect()
  host.conduct = () => undefined
  await settle(begin(application))
  await settle(stop!())
  expect(readInstrument(application)).toMatchObject(leaves!)
})

/** One reply of each that a debt is judged by, and one without which its group is not even asked for. */
const judgedBy = [
  ['a function test', 'GETPLAN'],
  ['a function test', 'GETAVG'],
  ['a spectrum', 'GETSPECTRUM'],
  ['a calibration', 'GETUSER'],
  ['a calibration', 'GETUSERLIM'],
] as const

test.each(judgedBy)('%s is undone although the answer to %s was lost at the connect', async (name, lost) => {
  const application = await meet(kinds[name])
  const { host, connect } = application
  host.pull()
  let isLost = false
  host.conduct = command => (!isLost && (isLost = command === lost) ? { silent: true } : undefined)
  await connect()
  await expectAtRest()
  expect(isLost).toBe(true)
  expect(readInstrument(application)).toMatchObject((kinds[name] as Kind).leaves!)
})

test.each([
  ['silent', 'as it was left'],
  ['refused', 'as it was left'],
  ['silent', 'set up anew'],
] as const)('a calibration whose GETUSER stays %s is not judged before the next plan: %s', async (how, found) => {
  const application = await meet(kinds['a calibration'])
  const { host, simulated, user, connect } = application
  host.pull()
  simulated.enter('command')
  if (found === 'set up anew') simulated.answer('SETUSER,HX=0,HY=2', false)
  const offsets = () => ['HX', 'HY'].map(name => simulated.settings.get('USER')?.get(name)?.value)
  const before = offsets()
  host.conduct = command =>
    command !== 'GETUSER' ? undefined : how === 'silent' ? { silent: true } : { refusal: error() }
  await connect()
  await expectAtRest()
  expect([offsets(), user.told.at(-1)]).toEqual([
    before,
    expect.stringContaining('may still have the settings of the calibration'),
  ])
  host.conduct = () => undefined
  await settle(openPlan(application))
  expect(offsets()).toEqual(found === 'set up anew' ? before : ['7', '-3'])
})

test.each(['a function test', 'a calibration'] as const)(
  'what %s owes and could not give back at the connect is given back at the next way out',
  async name => {
    const application = await meet(kinds[name])
    const { host, connect } = application
    host.pull()
    host.conduct = command => (/^SET(PLAN|USER)/.test(command) ? { refusal: error() } : undefined)
    await connect()
    await vi.advanceTimersByTimeAsync(90_000)
    host.conduct = () => undefined
    expect(await settle(leave('link'))).toBe(true)
    expect(readInstrument(application)).toMatchObject({ ...nameBack, 'USER HX': '7' })
  },
)

test('a function test gives back what was typed before it', async () => {
  const application = await meet(kinds['a function test'])
  await settle(liveStop())
  await settle(runScript('SETPLAN,MIAVG=300,FN="HAND"'))
  await settle(beginFunctionTest())
  await settle(liveStop())
  expect(readInstrument(application)).toMatchObject({ 'PLAN FN': '"HAND"', 'PLAN MIAVG': '300' })
})

test('what a failed stop still owes is given back before the next plan is made', async () => {
  const application = await meet(kinds['a function test'])
  application.host.conduct = command => (command.startsWith('SETPLAN,MIAVG') ? { refusal: error() } : undefined)
  await settle(liveStop())
  application.host.conduct = () => undefined
  await settle(openPlan(application))
  expect(readInstrument(application)).toMatchObject(functionTest.leaves)
})

test('a value that was set elsewhere after a function test lost its link stays', async () => {
  const application = await meet(kinds['a function test'])
  application.host.pull()
  application.simulated.enter('command')
  application.simulated.answer('SETPLAN,MIAVG=300', false)
  await application.connect()
  await expectAtRest()
  expect(readInstrument(application)).toMatchObject({ ...nameBack, 'PLAN MIAVG': '300', 'AVG AI': '120' })
})

const anotherPlan = ['SETDEFAULT,CONFIG', 'SETPLAN,MIAVG=600,SO=1,FN="NEW"', 'SETAVG,AI=60', 'SAVE,CONFIG']
/** A Pellix2's file names don't count. */
const planOfSameName = ['LOADDEFAULT,CONFIG', 'SETPLAN,FN="DEP01"', 'SETVEL,SR=4', 'SAVE,CONFIG']

test.each([
  ['a function test', 'another plan', anotherPlan, {}],
  [
    'a function test',
    'another interval',
    ['SETPLAN,MIAVG=300'],
    { 'AVG AI': '120', 'AVG NPING': '30', 'AVG NC': '12' },
  ],
  ['a calibration of a Pellix2', 'a plan of the same name', planOfSameName, {}],
] as const)('after half undone %s, %s that was set elsewhere stays', async (name, _, lines, givenBack) => {
  const application = await meet(kinds[name])
  const { host, simulated, connect } = application
  host.conduct = command => (/^SET(AVG|VEL)/.test(command) ? { refusal: error() } : undefined)
  await settle(leave('link'))
  host.conduct = () => undefined
  for (const line of lines) expect(simulated.answer(line, false)).toContain('OK')
  const expected = { ...readInstrument(application), ...givenBack }
  await connect()
  await expectAtRest()
  expect(readInstrument(application)).toMatchObject(expected)
})

test('a line that is typed before a debt can be judged does not bring an old plan back over a new one', async () => {
  const application = await meet(kinds['a calibration of a Pellix2'])
  const { host, simulated, connect } = application
  host.pull()
  simulated.enter('command')
  for (const line of planOfSameName.with(1, 'SETPLAN,FN="NEW"')) simulated.answer(line, false)
  host.conduct = command => (command === 'GETPLAN' ? { silent: true } : undefined)
  await connect()
  await expectAtRest()
  host.conduct = () => undefined
  await settle(runScript('SETPLAN,SA=30'))
  await settle(openPlan(application))
  expect(readInstrument(application)).toMatchObject({ 'PLAN FN': '"NEW"', 'PLAN SA': '30', 'VEL SR': '4' })
})

test.each([
  ['GETVEL', { silent: true }],
  ['GETVEL', { refusal: error() }],
  ['GETSYNC', { damageAt: 20 }],
])('a Pellix2 with an unknown setting is not calibrated: %s %o', async (query, how) => {
  const application = await openApplication('pellix2', earlierPlans.pellix2)
  const { host, connect, listCommands } = application
  await settle(useConnectionStore().disconnect())
  host.conduct = command => (command === query ? how : undefined)
  await connect()
  // Whose end must not leave the replies without their checksums.
  await settle(startCurrentConfiguration(streamRequest()).then(liveStop))
  await settle(calibrate())
  await expectAtRest()
  expect(listCommands().join()).not.toContain('LOADDEFAULT')
  expect(readInstrument(application)).toMatchObject({ ...ownPellix2, state: 'command' })
})

test.each([
  ['another setting', 'VEL', 'NEWER'],
  ['another value', 'SENS', 'DF'],
  ['another state of a switch', 'TMVEL', 'EN'],
])('a Pellix2 whose newer firmware tells %s is calibrated, and gets its plan back', async (_, group, name) => {
  const application = await openApplication('pellix2', earlierPlans.pellix2)
  application.simulated.settings.get(group)!.set(name, { value: '9' })
  await application.connect()
  await settle(calibrate())
  expect(application.simulated.state).toBe('measuring')
  await settle(stopCompassCalibration())
  await expectAtRest()
  expect(readInstrument(application)).toMatchObject(ownPellix2)
})

test('a Welm2 whose newer firmware tells another state of a switch is tested, and does not lose it for good', async () => {
  const application = await openApplication('welm2', earlierPlans.welm2)
  const { simulated, connect, user } = application
  simulated.settings.get('WAVEPROC')!.set('EN', { value: '2' })
  simulated.answer('SAVE,ALL', false)
  await connect()
  await settle(beginFunctionTest())
  expect(simulated.state).toBe('measuring')
  await settle(liveStop())
  expect(readInstrument(application)).toMatchObject(functionTest.leaves)
  expect(user.told.join()).toContain('Switch the instrument off and on to have yours back')
  simulated.restart()
  expect(readInstrument(application)).toMatchObject({ ...functionTest.leaves, 'WAVEPROC EN': '2' })
})

test.each(['GETSENS', 'SETVEL'])(
  'a plan that was made of a calibration’s settings is made anew when they are given back, after a lost %s',
  async lost => {
    const application = await openApplication('pellix2', earlierPlans.pellix2)
    const { host, connect } = application
    await settle(calibrate())
    host.pull()
    host.conduct = command => (command.startsWith(lost) ? { silent: true } : undefined)
    await connect()
    await settle(openPlan(application))
    host.conduct = () => undefined
    // By the card that covers the page.
    if (useInstrumentStore().isStreamingCalibration) await settle(stopCompassCalibration())
    await settle(openPlan(application))
    expect(listPlanned().join()).toContain('SETVEL,SR=8,')
  },
)

test('what is stored of a debt in another form is struck out, with a word to the user, and the others are paid', async () => {
  const application = await openApplication('ondrel2', [...earlierPlans.ondrel2, 'SETUSER,HX=0,HY=0', 'SETPLAN,FN=""'])
  const { user, connect, restart } = application
  const unit = unitOf(instrument())
  await settle(useConnectionStore().disconnect())
  const loan = { group: 'plan', standIn: { filename: '' }, failureText: '', before: { filename: 'DEP01' } }
  const debts = {
    functionTest: {
      isSaved: true,
      settings: [loan],
      mark: { plan: { filename: '' } },
      hasStandIns: true,
      sentSince: [],
    },
    diagnostics: { settings: { ...loan } },
    calibration: {
      settings: [{ group: 'user', standIn: { hardIronX: 0 }, failureText: '', before: { hardIronX: 7 } }],
      sentSince: [],
    },
    calibrationPlan: { settings: [], sentSince: [], mark: { plan: null } },
    probe: 'DEP01',
    spectrum: null,
  }
  await settle(createDebtBook('owedSettings').write(unit, debts))
  restart()
  await connect()
  await expectAtRest()
  expect(readInstrument(application)).toMatchObject({ ...nameBack, 'USER HX': '7' })
  expect(user.told.filter(message => message.includes('check them in the plan'))).toHaveLength(1)
  // That function test owes single settings only, though it has put all to defaults.
  expect(user.told.join()).toContain('at factory defaults')
  user.told.length = 0
  await connect()
  await expectAtRest()
  expect(user.told.join()).not.toContain('last connected')
})

test('a plan is not opened anew for ever while an instrument that is owed something is silent', async () => {
  const application = await meet(kinds['a function test'])
  const { host } = application
  host.conduct = command => (command.startsWith('SETPLAN,MIAVG') ? { refusal: error() } : undefined)
  await settle(liveStop())
  host.conduct = () => ({ silent: true })
  await settle(openPlan(application))
  const { settingsRevision } = useInstrumentStore()
  await settle(openPlan(application))
  expect(useInstrumentStore().settingsRevision).toBe(settingsRevision)
})

test('a spectrum whose link is lost at its first command is undone, and the user told what is not', async () => {
  const application = await meet({ ...kinds['a spectrum'], at: /^SETDEFAULT/ })
  application.host.pull()
  await application.connect()
  await expectAtRest()
  expect(application.user.told.at(-1)).toMatch(/was not ended .* at factory defaults/)
  expect(readInstrument(application)).toMatchObject(nameBack)
})

test.each(['lost its power', 'refused the stop script'])(
  'a spectrum is undone when a profiler that %s is back',
  async how => {
    const application = await meet(kinds['a spectrum'])
    const { host, simulated, connect } = application
    if (how === 'lost its power') {
      host.pull()
      simulated.restart()
    } else {
      host.conduct = command => (command.startsWith('SETDEFAULT') ? { refusal: error() } : undefined)
      await settle(leave('link'))
      host.conduct = () => undefined
    }
    await connect()
    await expectAtRest()
    expect(readInstrument(application)).toMatchObject({ ...nameBack, 'SPECTRUM EN': '0' })
  },
)

test('a start whose answer is lost does not pass for one: the user has to connect again', async () => {
  const application = await openApplication('ondrel2', earlierPlans.ondrel2)
  const { host, user } = application
  host.conduct = command => (command.startsWith('DEPLOY') ? { silent: true } : undefined)
  await settle(kinds['a start'].begin(application))
  expect(user.told.at(-1)).toContain('It may have started: connect again to check.')
  expect(host.isOpen).toBe(false)
})

test('a calibration that was cut is undone by switching the instrument off and on', async () => {
  const application = await meet(kinds['a calibration'])
  application.host.pull()
  expect(readInstrument(application)).toMatchObject({ 'USER HX': '0', 'USER HY': '0' })
  application.simulated.restart()
  expect(readInstrument(application)).toMatchObject(kinds['a calibration'].leaves)
})

test('another computer can plan for an instrument that a spectrum has left once it has set its defaults', async () => {
  const application = await meet(kinds['a spectrum'])
  const { host, user, connect, restart } = application
  host.pull()
  await expectAtRest()
  localStorage.clear()
  vi.stubGlobal('indexedDB', new IDBFactory())
  restart()
  await connect()
  await settle(kinds['a save'].begin(application))
  expect(user.told.join()).not.toContain('Instrument configured')
  await settle(useReset(instrument, t).run('setDefaults'))
  await settle(kinds['a save'].begin(application))
  expect(user.told.join()).toContain('Instrument configured')
})

test.each(['a way out', 'a lost link'])('%s undoes first what was begun last', async end => {
  const application = await meet(kinds['a spectrum'])
  const { host, connect } = application
  host.conduct = command => (command.startsWith('SETDEFAULT') ? { refusal: error() } : undefined)
  await settle(diagnostics.stop())
  host.conduct = () => undefined
  await settle(beginFunctionTest())
  if (end === 'a way out') await settle(leave('link'))
  else host.pull()
  await connect()
  await expectAtRest()
  expect(readInstrument(application)).toMatchObject({ ...nameBack, 'SPECTRUM EN': '0', 'PLAN SO': '0' })
})

test('work that waits for an answer of the user leaves with its link all the same', async () => {
  const { host } = await openApplication('ondrel2', [])
  void useRunningWork().run({ name: 'start', needs: 'instrument' }, () => new Promise(() => {}))
  host.pull()
  await expectAtRest()
})

test('a cable that is pulled in a stop is not told by each command that is left', async () => {
  const { host, user } = await meet(kinds['a function test in its stop'])
  host.pull()
  await expectAtRest()
  expect(user.told).toEqual([expect.stringContaining('was lost')])
})

test('an instrument that falls silent in a stop is not waited for with each command that is left', async () => {
  const { host, user, begun } = await meet(kinds['a function test in its stop'])
  host.conduct = () => ({ silent: true })
  await settle(begun)
  expect(user.told.filter(message => message.includes('TIMEOUT'))).toHaveLength(2)
})

test('with nothing running no way out asks, waits or sends', async () => {
  const application = await meet(kinds['a function test'])
  const { host, user } = application
  await settle(liveStop())
  host.received.length = user.told.length = 0
  // No time passes: a wait would never end.
  for (const way of ['link', 'window', 'break'] as const) expect(await mayLeave(way)).toBe(true)
  expect([host.received, user.asked, user.told]).toEqual([[], [], []])
})

const pages: PageId[] = ['planning', 'testInstrument', 'diagnostics', 'downloadData', 'maintenance', 'calibration']

const shortestTimeOutMs = 4000

const intruders: Kind['begin'][] = [
  kinds['a reset'].begin,
  kinds['an erase'].begin,
  kinds['a script'].begin,
  kinds['a function test'].begin,
  kinds['a spectrum'].begin,
  ({ setUp }) => setUp(useDeploymentActions).saveAndTest(),
  () => ((useCommandLineToolStore().command = 'SETDEFAULT,CONFIG'), executeLine()),
]

type Met = Awaited<ReturnType<typeof meet>>

/** An application in the middle of that work, whose user has a plan. */
async function meet({ family = 'ondrel2', link, begin, at }: Kind) {
  const application = await openApplication(family, earlierPlans[family], link)
  let isMet = false
  if (at instanceof RegExp) {
    application.host.conduct = command => (!isMet && (isMet = at.test(command)) ? { delayMs: 1500 } : undefined)
  }
  await settle(plan(application))
  const seen = listPlanned()
  application.host.received.length = 0
  const begun = begin(application)
  await (at ? passUntil(() => (at instanceof RegExp ? isMet : at(application))) : settle(begun))
  return { ...application, begun, seen: seen as string[] | undefined }
}

async function finish({ begun }: Met, { stop }: Kind) {
  await settle(begun)
  if (stop) await settle(stop())
}

async function runUndisturbed(kind: Kind) {
  const application = await meet(kind)
  await finish(application, kind)
  const keywords = listKeywords(application)
  await expectAtRest()
  const end = readEnd(application)
  expect(end.instrument).toMatchObject({ state: 'command', ...kind.leaves })
  await application.close()
  return { end, keywords }
}

/** Whatever has become of the work, the page shows the plan that the user last saw, and the next start sends that. */
async function expectPlanKept(application: Met) {
  const { host, simulated, connect, listCommands } = application
  await settle(useConnectionStore().disconnect())
  await connect()
  const { startDeployment } = await settle(openPlan(application))
  const shown = listPlanned()
  if (application.seen) expect(shown).toEqual(application.seen)
  const sent = host.received.length
  await settle(startDeployment())
  const settings = listCommands(sent).filter(command => command.startsWith('SET'))
  expect(settings.map(withoutFileName)).toEqual(expect.arrayContaining(shown))
  expect(simulated.state).toBe('measuring')
}

function listPlanned(): string[] {
  const store = usePlanningStore()
  store.updateDeploymentInfo()
  return store.getCommands(store.getInstrumentConfiguration()).map(withoutFileName)
}

/** It counts the tries. */
const withoutFileName = (command: string) => command.replace(/,FN="[^"]*"/, '')

/** As the buttons do. */
async function leave(way: WayOut): Promise<boolean> {
  if (way === 'break') return sendBreak(false)
  const mayGoOn = await mayLeave(way)
  if (mayGoOn) await useConnectionStore().disconnect()
  return mayGoOn
}

/** Lets all come to rest; nothing must be left that would hold up a page or a way out. */
async function expectAtRest() {
  await vi.dynamicImportSettled()
  await vi.advanceTimersByTimeAsync(90_000)
  expect(useRunningWork().all.map(({ name }) => name)).toEqual([])
}

function readInstrument({ simulated }: Pick<TestApplication, 'simulated'>): Record<string, string> {
  const settings = [...simulated.settings].flatMap(([group, values]) =>
    [...values].map(([name, { value }]) => [`${group} ${name}`, value]),
  )
  return { state: simulated.state, ...Object.fromEntries(settings) }
}

/** Switches the instrument off and on, to see what it has saved. */
function readEnd(application: TestApplication) {
  const instrument = readInstrument(application)
  application.simulated.restart()
  return { instrument, saved: readInstrument(application), files: application.files }
}

const listKeywords = ({ listCommands }: TestApplication, from?: number) =>
  listCommands(from).map(command => command.split(',')[0])

function t(key: string) {
  return key
}

function instrument() {
  return useInstrumentStore().instrument as OrvexInstrument
}

const toFile = (name: string, bytes: Uint8Array) => new NodeFile([bytes], name) as File
const streamRequest = () => ({ instrument: instrument(), recording: createRecordingChoices(), t })

async function openPlan({ setUp }: TestApplication) {
  await usePlanningStore().initializeDeploymentBuilder()
  usePlanningStore().refresh()
  return setUp(useDeploymentActions)
}

async function plan(application: TestApplication) {
  const actions = await openPlan(application)
  setValues(usePlanningStore().deployment, { 'average.measurementInterval': 1800, length: 7 })
  usePlanningStore().refresh()
  return actions
}

function beginFunctionTest() {
  return startFunctionTest(streamRequest())
}

function measure(name: keyof typeof measurements) {
  useDiagnosticsStore()[name === 'spectrum' ? 'updateSpectrumScripts' : 'updateProbeCheckScripts'](instrument())
  return startMeasurement(instrument(), measurements[name], { start: 'No start', script: 'No script', stop: 'No stop' })
}

function calibrate(verify = false) {
  // The line carries no samples, and the calibration would end for want of them.
  vi.spyOn(instrument().device, 'startDataParser').mockReturnValue(new Promise(() => {}))
  const procedure = openCompassProcedure(instrument())
  procedure.state.verify = verify
  return procedure.start()
}

async function upgrade({ setUp }: TestApplication) {
  const upgraded = instrument()
  const tab = setUp(() => useOrvexUpgrade(() => upgraded, t))
  const { name, buffer } = makeImage('ldr', '10005_10', 300)
  await tab.chooseFile(toFile(name, buffer))
  await tab.start()
}

function download({ simulated, setUp }: TestApplication) {
  simulated.recorder.append('A.odl', Buffer.alloc(50_000))
  return setUp(() => useBulkDownload(t)).downloadSelectedRows([listed('A.odl', 50_000)])
}

/** On a line of its own. */
function startCtdSensor() {
  const { port, sensor } = createSensorPort()
  sensor.mode = 'awake'
  const closed = new AbortController()
  const link = { disconnect: async () => closed.abort() } as SensorLink
  const session = createSensorSession(link, { port: port as object as SerialStreamConnection, closed: closed.signal })
  return session.start(async () => ({ isStorageCleared: true }))
}

/** With a worker that takes five seconds. */
async function convert({ setUp }: TestApplication) {
  const worker = { onmessage: undefined as ((event: object) => void) | undefined, postMessage() {}, terminate() {} }
  function startWorker() {
    setTimeout(() => worker.onmessage?.({ data: { type: 'state', data: ConversionState.done } }), 5000)
    return worker
  }
  vi.stubGlobal('Worker', vi.fn(startWorker))
  const panel = setUp(() => useConverterPanel(async () => true))
  const files = [toFile('a.orvex', profileRecord())]
  await panel.chooseFiles(files)
  panel.settings.validDatasetIds = [38]
  await panel.startExport('Export', files)
}
