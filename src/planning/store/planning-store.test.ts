// @vitest-environment happy-dom
import { IDBFactory } from 'fake-indexeddb'
import { afterEach, expect, test, vi } from 'vitest'
import { createDevice } from '@/engine/link/device'
import { closesWithOk } from '@/components/confirm-dialog'
import { chooseFileToSave, type SaveTarget } from '@/engine/files/save-file'
import { createVirtualInstrument } from '@/instruments/objects/class-lookup'
import { DvlInstrument } from '@/instruments/objects/families/dvl'
import { Pellix2Instrument } from '@/instruments/objects/families/pellix2'
import { TesselWelmInstrument } from '@/instruments/objects/families/tessel'
import { Welm2Instrument } from '@/instruments/objects/families/welm2'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { error, ok } from '../../../simulator/peer/replies'
import { defaultDeployment } from '../document/deployment'
import { listFields } from '../document/field'
import { savedInstruments, setValues } from '../engine/test-plans'
import { useSaveConfiguration } from '../saving/use-save-configuration'
import { simulate, startPlanning } from './test-instruments'

// Mocked without a factory, so choosing a file gives undefined, as if the user had chosen none,
// until `chooseFile` supplies a target.
vi.mock('@/engine/files/save-file')
// Yes, also to a plan with warnings.
vi.mock('@/components/confirm-dialog', () => ({ confirmDialog: async () => true, closesWithOk: vi.fn() }))
// The link's pause after each reply would add up to minutes here.
vi.mock('@/base/timing', async original => ({ ...(await original()), sleep: async () => undefined }))
// Some tests stub `indexedDB` to play two runs of the application; the former global has to be
// back before the next test.
afterEach(() => void vi.restoreAllMocks().unstubAllGlobals())

/**
 * Takes the first saved instrument with the model in its id. The clone lets a test change its
 * instrument, as one does by deleting limits, without changing the list that the other tests
 * share.
 */
const virtual = (model: string) =>
  createVirtualInstrument(structuredClone(savedInstruments.find(({ id }) => id.includes(model))))

/** The user chooses a file from now on; `text` is what was closed into it. */
function chooseFile(write: () => void = () => undefined) {
  const file = { text: '' }
  // Text is held here until the writer is closed, as with a real file stream. A write that is
  // aborted therefore leaves `file.text` empty.
  let pending = ''
  const writer = {
    // The callback runs first, so one that throws makes the write fail before any text is held.
    write: async (text: string) => (write(), void (pending = text)),
    close: async () => void (file.text = pending),
    abort: async () => undefined,
  }
  vi.mocked(chooseFileToSave).mockResolvedValue({ createWritable: async () => writer } as unknown as SaveTarget)
  return file
}

test('a plan outlasts the page with all its edits, but not its instrument', async () => {
  const { store, open } = startPlanning()
  const { connect, simulator } = await simulate('Welm600')
  const instrument = await connect()
  await open(instrument)
  const freeSpace = store.deployment.performance.recorderFreeSpace.value
  // Such edits raise no update.
  setValues(store.deployment, { comments: 'North', time: '2031-01-02 03:04:05' })
  // The capacity counts in bytes and the figure in megabytes: 2e9 less here must show as 2000 less
  // below. So opening again computes the figures anew while the edits stay.
  simulator.instrument.recorder.capacity -= 2e9
  await open(instrument)
  expect(store.deployment).toMatchObject({ comments: { value: 'North' }, time: { value: '2031-01-02 03:04:05' } })
  expect(store.performanceRows.at(-1)?.value).toBeCloseTo(freeSpace - 2000)

  // Its saved twin has the same id and serial number.
  store.inductiveModemImpedance.OpenTestStatus = 'OK'
  // Own plans are found by unit for a real instrument but by the object itself for a virtual one.
  // Otherwise the twin would be given the comment "North" here.
  const twin = virtual('Welm600')
  useInstrumentStore().setInstrument(twin)
  // Setting another instrument without opening a plan for it must already make the present plan
  // invalid, and no configuration may be had from it.
  expect(store.isValid).toBe(false)
  expect(() => store.getInstrumentConfiguration()).toThrow('not made for this instrument')
  await open(twin)
  expect([store.isValid, store.deployment.comments.value, store.performanceRows.at(-1)?.value]).toEqual([
    true,
    '',
    16000,
  ])
  // A test result belongs to the instrument it was measured on, so it must not be shown for the
  // twin.
  expect(store.inductiveModemImpedance.OpenTestStatus).toBe('UNKNOWN')
})

test('a plan gives way to settings that were replaced behind its back, and only to those', async () => {
  const { store, open } = startPlanning()
  const instrument = await (await simulate('Welm600')).connect()
  await open(instrument)
  // An update that finds the same settings must not cost the plan its validity.
  await useInstrumentStore().updateInstrument()
  expect(store.isValid).toBe(true)

  // The script goes past the store, which learns of the new interval only with the update that
  // follows.
  await instrument.runScript('SETPLAN,MIAVG=1234')
  await useInstrumentStore().updateInstrument()
  expect(store.isValid).toBe(false)
  await open(instrument)
  // Nobody edited this plan, so it isn't kept as an own one, and opening takes the 1234 from the
  // instrument.
  expect(store.getInstrumentConfiguration()).toMatchObject({ plan: { profileInterval: 1234 } })
})

test('a plan that the user has worked on outlasts replaced settings, and the instrument’s are there for the asking', async () => {
  const { store, open } = startPlanning()
  const { connect } = await simulate('Welm600')
  const instrument = await connect()
  await open(instrument)
  setValues(store.deployment, { 'average.measurementInterval': 777, comments: 'North' })
  await instrument.runScript('SETPLAN,MIAVG=1234')
  await useInstrumentStore().updateInstrument()
  // Opened twice, because a plan that was put back once must still count as the user's at the next
  // opening.
  await open(instrument)
  await open(instrument)
  expect(store.getInstrumentConfiguration()).toMatchObject({ plan: { profileInterval: 777 } })
  // The instrument holds 1234 and the plan 777, so the comparison of settings finds the plan
  // unwritten until the save below.
  expect([store.deployment.comments.value, store.isOwnPlanUnwritten]).toEqual(['North', true])
  await useSaveConfiguration(key => key)(true, false)
  expect(store.isOwnPlanUnwritten).toBe(false)

  // A function, since opening may replace the deployment: the values have to be read from the
  // store anew each time.
  const describe = () => [store.deployment.settings.average.measurementInterval.value, store.isOwnPlanUnwritten]
  const again = await connect()
  await open(again)
  expect(describe()).toEqual([777, false])
  // Changed after a finished save, so the plan is unwritten again only because the settings
  // differ, not because a save was cut off.
  await again.runScript('SETPLAN,MIAVG=1234')
  await open(await connect())
  expect(describe()).toEqual([777, true])
  // With the own plan dropped, the instrument's 1234 takes the place of 777, and nothing is left
  // to be written.
  await store.dropOwnPlan()
  expect(describe()).toEqual([1234, false])
})

test.each([
  ['Welm1000', { 'environment.mountingDepth': 35 }],
  ['Ondrel Profiler 1', { 'instrument.digitalInput': true }],
  ['Pellix Current', { 'instrument.externalSensorA.enable': true, 'instrument.externalSensorA.id': 7 }],
])('the plan of a %s whose save was cut off is back with its unit, also in the next run', async (model, values) => {
  // Both calls of `startPlanning` in this test find this one database, new for each case. It is
  // the only way by which the second run can know of the first one's plan.
  vi.stubGlobal('indexedDB', new IDBFactory())
  const { store, open } = startPlanning()
  const { connect, simulator } = await simulate(model)
  await open(await connect())
  setValues(store.deployment, { ...values, length: 77, 'application.waveMeasurements': model === 'Welm1000' })
  store.update()
  // The length is listed beside the commands, so that the comparison also covers a value of the
  // plan's context.
  function listPlanned(shown = store) {
    shown.updateDeploymentInfo()
    return [shown.deployment.context.length.value, ...shown.getCommands(shown.getInstrumentConfiguration())]
  }
  const planned = listPlanned()
  // The count of 1 refuses a single SAVE; without a count a refusal lasts until the next order.
  // The settings have been sent by then but not stored, which is what makes the save a cut-off
  // one.
  simulator.order({ refusal: error(), at: 'SAVE' }, 1)
  expect(await useSaveConfiguration(key => key)(true, false)).toBe(false)

  const other = await connect()
  // The same model with another serial number is another unit and must not be offered the plan.
  other.serialNumber++
  await open(other)
  expect(store.isOwnPlanUnwritten).toBe(false)
  // Opening the virtual namesake in between must not use up or replace the plan of the real unit.
  await open(virtual(model))
  await open(await connect())
  // The unit may well report the settings that it was sent. It still counts as unwritten, because
  // its last save never reached the end.
  expect([listPlanned(), store.isOwnPlanUnwritten]).toEqual([planned, true])

  // A second start stands for the next run: its plans begin empty, and just those of cut-off saves
  // are read back.
  const next = startPlanning()
  await next.open(await connect())
  expect([listPlanned(next.store), next.store.isOwnPlanUnwritten]).toEqual([planned, true])
})

test('a plan that is back keeps to the limits of now, and asks for a start that has passed', async () => {
  const { store, open } = startPlanning()
  const { connect } = await simulate('Welm600')
  await open(await connect())
  setValues(store.deployment, { 'average.measurementInterval': 1800, startNow: false, time: '2020-01-01 00:00:00' })
  const instrument = await connect()
  // Only this connection's limits are narrowed, after the plan was made with 1800. The kept plan
  // has to fit bounds that it never saw.
  instrument.limits.value.plan = {
    ...instrument.limits.value.plan,
    profileInterval: { ranges: [{ min: 1, max: 900 }] },
  }
  await open(instrument)
  const { settings, startNow, time } = store.deployment
  // The interval of 1800 is brought down to the new maximum of 900. The start in 2020 is emptied
  // rather than turned into an immediate one, so the user has to choose again.
  expect([settings.average.measurementInterval.value, startNow.value, time.value]).toEqual([900, false, ''])
})

test('in place of his plan the user can have what a save that was cut off has left', async () => {
  const { store, open } = startPlanning()
  const { connect, simulator } = await simulate('Welm600', 'PLAN MIAVG=700')
  await open(await connect())
  setValues(store.deployment, { 'average.measurementInterval': 1800, 'average.cellSize': 1.5 })
  // The refusal comes at SETAVG, after the plan's interval has been taken over. The instrument is
  // left with 1800 from the new plan and the cell size it had before.
  simulator.order({ refusal: error(), at: 'SETAVG' }, 1)
  await useSaveConfiguration(key => key)(true, false)
  await store.dropOwnPlan()
  const { measurementInterval, cellSize } = store.deployment.settings.average
  const { settings } = simulator.instrument
  // The expected cell size is read from the simulator, since the 1.5 of the plan never arrived
  // there.
  expect([measurementInterval.value, cellSize.value]).toEqual([1800, Number(settings.get('AVG')!.get('CS')!.value)])
  await open(await connect())
  // Dropping the plan also clears the mark of the cut-off save; otherwise the unit would still
  // count as unwritten at the next connection.
  expect(store.isOwnPlanUnwritten).toBe(false)
})

test('a plan that was built while the instrument changed is not valid for the new one', async () => {
  const { store } = startPlanning()
  useInstrumentStore().setInstrument(await (await simulate('Welm600')).connect())
  // Not awaited on purpose: the instrument has to change while the plan is being built.
  const building = store.initializeDeploymentBuilder(true)
  // Gives way once, so that the building can move on with the first instrument before the second
  // is set.
  await Promise.resolve()
  useInstrumentStore().setInstrument(virtual('Welm600'))
  await building
  expect(store.isValid).toBe(false)
})

test('the energy follows what a live instrument reports now, and a recorder that cannot be read is told', async () => {
  const { store, open, notices } = startPlanning()
  const { connect, simulator } = await simulate('Welm600')
  const instrument = await connect()
  await open(instrument)
  const energy = store.deployment.performance.powerUsage.value
  const power = simulator.instrument.settings.get('GETPWR')!.get('TOTAL')!
  // A hundredfold power reading must show as about a hundredfold energy. With a precision of 0 the
  // ratio may be off by less than 0.5.
  power.value = String(100 * Number(power.value))
  simulator.order({ refusal: error(), at: 'RECSTAT' })
  await open(await connect())
  expect(store.deployment.performance.powerUsage.value / energy).toBeCloseTo(100, 0)
  expect(store.isAnyPerformanceIssues).toBe(true)
  expect(notices).toEqual([expect.stringMatching(/^Could not read recorder state\. \S/)])
  // Without a reading of the recorder its size is a default that the user can change, and is not
  // fixed as something built in.
  expect(store.deployment.context.instrument.recorder).toMatchObject({ value: '16 GB', readonly: false })
})

// The last case is a reply of which only the OK arrived. It is no error, yet it holds no limits
// and must be treated like a refusal.
test.each([
  ['GETAVG', error()],
  ['GETAVGLIM', error()],
  ['GETAVGLIM', ok()],
])('settings lost with a reply to %s of %j are read again, never made up', async (at, refusal) => {
  const { store, open, notices } = startPlanning()
  const { connect, simulator, takeCommands } = await simulate('Welm600', 'AVG CS=1.5')
  // Refused once, the section is lost during the connect but answered when it is asked for again.
  // The cell size of 1.5 can only have come from the instrument.
  simulator.order({ refusal, at }, 1)
  await open(await connect())
  expect([store.deployment.settings.average.cellSize.value, notices]).toEqual([1.5, []])

  // Now the refusal lasts, so asking again fails too and the section stays missing.
  simulator.order({ refusal, at })
  const instrument = await connect()
  await open(instrument)
  // Throws away the commands sent so far, so that the check below sees just those of the two
  // attempts to save.
  takeCommands()
  const file = chooseFile()
  await store.saveToFile()
  expect(await useSaveConfiguration(key => key)(true, false)).toBe(false)
  expect(notices).toEqual(Array(3).fill(expect.stringContaining('has not reported its settings for: avg.')))
  expect([file.text, takeCommands()]).toEqual(['', []])

  // An order without arguments ends the refusal. The same instrument object then gets its section
  // by being opened again, without a new connection.
  simulator.order()
  await open(instrument)
  expect(store.getInstrumentConfiguration()).toMatchObject({ avg: { cellSize: 1.5 } })
})

test('a section that a unit lacks stops only the plans that need it', async () => {
  const { store, open, notices } = startPlanning()
  const { connect, simulator } = await simulate('Ondrel Profiler 1')
  // burstHR is one of the occasional sections. Its absence goes unnoticed until a plan would write
  // it, as this one does once high resolution is switched on.
  simulator.order({ refusal: error(), at: 'GETBURSTHRLIM' })
  await open(await connect())
  expect([store.getInstrumentConfiguration()?.avg !== undefined, notices]).toEqual([true, []])
  store.deployment.context.application.highResolution.value = true
  store.update()
  expect(() => store.getInstrumentConfiguration()).toThrow('settings for: burstHR.')
})

test('a saved instrument without the limits of its average gives no plan of made-up values', async () => {
  const { store, open } = startPlanning()
  const instrument = virtual('Welm600')
  // Missing limits matter for the average alone: for other sections, limits that were never
  // reported are tolerated as long as the settings are there.
  delete instrument.limits.value.avg
  await open(instrument)
  expect(() => store.getInstrumentConfiguration()).toThrow('settings for: avg.')
})

test.each([
  ['a deployed Welm2', () => new Welm2Instrument(createDevice(), 'Welm600')],
  ['a deployed Pellix2', () => new Pellix2Instrument(createDevice(), 'Pellix 2')],
  ['a DVL', () => new DvlInstrument(createDevice(), 'Generic')],
  ['one of the first generation', () => new TesselWelmInstrument(createDevice(), TesselWelmInstrument.knownIds[0])],
])('%s, which has told no settings, gives a plan that can be shown but not saved', async (_, create) => {
  const { store, open, notices } = startPlanning()
  await open(create())
  await store.setDefaults()
  // Even without any settings, each figure must be a finite number or a text that converts to one,
  // so that none shows as NaN.
  expect(listFields(store.deployment.performance).filter(({ value }) => !Number.isFinite(Number(value)))).toEqual([])
  expect([store.isValid, notices]).toEqual([true, []])
  const file = chooseFile()
  await store.saveToFile()
  // The plan is valid for display, but saving it must end in a single notice and an empty file.
  expect([file.text, notices.length]).toEqual(['', 1])
})

test('a file brings back its plan on any step, but neither its mode nor commands that the user cannot see', async () => {
  const { store, appStore, open } = startPlanning()
  await open(virtual('Ondrel Profiler 1'))
  appStore.showAdvanced = true
  const values = { 'environment.salinity': 12, 'average.profileEnd': 7.4, useUTC: true }
  setValues(store.deployment, { ...values, customCommands: 'ERASE', serialOutput: true })
  store.update()
  const file = chooseFile()
  await store.saveToFile()
  // The serial output that was switched on in the advanced mode is expected to be off after
  // loading in the usual one. All other commands have to come back unchanged.
  const commands = store.getCommands(store.getInstrumentConfiguration()).map(line => line.replace('SO=1', 'SO=0'))
  expect(file.text).toMatch(/^SETPLAN,.*SO=1/m)
  expect(file.text).toContain('"swMode":"advanced","connectionType":"OFFLINE"')

  // Both are set against what the file holds: the mode must stay as it is here, whereas UTC must
  // follow the file.
  Object.assign(appStore, { showAdvanced: false, useUTC: false })
  useInstrumentStore().setInstrument(virtual('Ondrel Profiler 1'))
  // Loading a plan must not move the user to another step.
  store.step = 'application'
  await store.loadFromFile(new File([file.text], 'plan.deploy'))
  expect(store.getCommands(store.getInstrumentConfiguration())).toEqual(commands)
  expect(store.deployment).toMatchObject({ info: { swMode: 'user', hash: '' }, customCommands: { value: '' } })
  expect([store.step, appStore.useUTC]).toEqual(['application', true])

  await open(virtual('Welm600'))
  const before = JSON.stringify(store.deployment)
  await expect(store.loadFromFile(new File([file.text], 'plan.deploy'))).rejects.toThrow(
    'The configuration is for Ondrel Profiler 1 MHz and not compatible with the connected instrument',
  )
  // The instrument is compared before any value is merged, so a rejected file leaves the plan just
  // as it was.
  expect(JSON.stringify(store.deployment)).toBe(before)
})

test('commands that came with a file are first sent when the user has seen and confirmed them', async () => {
  const { store, appStore, open, notices } = startPlanning()
  const { connect, takeCommands } = await simulate('Ondrel Profiler 1')
  appStore.showAdvanced = true
  await open(await connect())
  store.deployment.customCommands.value = 'SETUSER,DECL=3\r\nSETUSER,HX=1 // North'
  // No commands are passed, which makes no difference to loading: only the JSON is read back, and
  // that holds the custom commands as a value.
  const file = await store.getDeploymentFile([])
  // Emptied, so that what is asked about later can only have come with the file.
  store.deployment.customCommands.value = ''
  await store.loadFromFile(new File([file], 'bay.deploy'))
  expect(notices).toEqual([expect.stringMatching(/from bay\.deploy\. It brings custom commands/)])

  // `mock.calls` is the mock's own list and keeps growing, so the count at the end takes in the
  // questions of every save.
  const questions = vi.mocked(closesWithOk).mockResolvedValue(false).mock.calls
  const save = () => useSaveConfiguration(key => key)(false, false)
  takeCommands()
  expect([await save(), takeCommands()]).toEqual([false, []])
  // A new connection must not make the store forget that the commands came from a file and are
  // unconfirmed.
  await open(await connect())
  // Edited, but the same commands.
  store.deployment.customCommands.value = 'SETUSER,DECL=3\nSETUSER,HX=1'
  vi.mocked(closesWithOk).mockResolvedValue(true)
  expect([await save(), takeCommands()]).toEqual([true, expect.arrayContaining(['SETUSER,DECL=3'])])
  // Neither this save nor the next asks again: these commands have been confirmed, and DECL=4 is
  // the user's own. That leaves two questions, the one refused and the one accepted.
  await save()
  store.deployment.customCommands.value = 'SETUSER,DECL=4'
  await save()
  const shown = { componentProps: { commands: expect.stringMatching(/^SETUSER,DECL=3\s+SETUSER,HX=1/) } }
  expect(questions).toEqual(Array(2).fill([expect.objectContaining(shown)]))
})

test('nor do they come back unconfirmed in the next run', async () => {
  vi.stubGlobal('indexedDB', new IDBFactory())
  const { store, appStore, open } = startPlanning()
  const { connect } = await simulate('Ondrel Profiler 1')
  appStore.showAdvanced = true
  const instrument = await connect()
  await open(instrument)
  setValues(store.deployment, { customCommands: 'FORMAT', comments: 'North' })
  await store.loadFromFile(new File([await store.getDeploymentFile([])], 'bay.deploy'))
  // As live data does, which sends none of them.
  await store.noteWriting(instrument, store.deployment)

  const next = startPlanning()
  // The usual mode would empty the custom commands anyway. With the advanced one, their absence
  // shows that it is their origin in a file that keeps them out.
  next.appStore.showAdvanced = true
  await next.open(await connect())
  expect(next.store.deployment).toMatchObject({ comments: { value: 'North' }, customCommands: { value: '' } })
})

// The expected values are the custom commands, the comment, whether the plan is unwritten and
// whether it was reduced. In the last case an additional field makes the stored plan differ in
// shape from the defaults, so it is passed over as a whole.
test.each([
  ['in the advanced mode', true, {}, ['SETUSER,DECL=3', 'North', true, false]],
  ['in the usual mode, which is told', false, {}, ['', 'North', true, true]],
  ['not from another version', true, { formerLed: defaultDeployment.led }, ['', '', false, false]],
])('a cut-off plan with commands is back in the next run: %s', async (_, showAdvanced, change, expected) => {
  vi.stubGlobal('indexedDB', new IDBFactory())
  const { store, appStore, open } = startPlanning()
  const { connect } = await simulate('Welm600')
  appStore.showAdvanced = true
  const instrument = await connect()
  await open(instrument)
  // Typed in by the user and not loaded from a file, so these commands may come back in the next
  // run.
  setValues(store.deployment, { customCommands: 'SETUSER,DECL=3', comments: 'North' })
  await store.noteWriting(instrument, { ...store.deployment, ...change })

  const next = startPlanning()
  next.appStore.showAdvanced = showAdvanced
  await next.open(await connect())
  const { deployment, isOwnPlanUnwritten, isOwnPlanReduced } = next.store
  const { customCommands, comments } = deployment
  expect([customCommands.value, comments.value, isOwnPlanUnwritten, isOwnPlanReduced]).toEqual(expected)
})

test('a file that was not written is told, and never closed half-done', async () => {
  const { store, open, notices } = startPlanning()
  await open(virtual('Veyra500'))
  // The failure comes in the middle of writing, after a file was chosen.
  const file = chooseFile(() => {
    throw new Error('No space left')
  })
  await store.saveToFile()
  // No target stands for a user who closed the file dialog. That has to be told as well, or he
  // might think the plan was saved.
  vi.mocked(chooseFileToSave).mockResolvedValue(undefined)
  await store.saveToFile()
  expect([file.text, notices]).toEqual(['', ['No space left', 'The plan was not saved: no file was chosen']])
})

test('the defaults come from the instrument, and a refusal is told in its words', async () => {
  const { store, open, notices } = startPlanning()
  const { connect, simulator } = await simulate('Veyra500', 'PLAN MIAVG=700')
  await open(await connect())
  // Changes the present setting only. The 900 must give way to the 700 that the simulator was
  // started with, which shows that the defaults are the instrument's.
  simulator.instrument.settings.get('PLAN')!.get('MIAVG')!.value = '900'
  await open(await connect())
  store.step = 'deploy'
  await store.setDefaults()
  // After a reset the planning starts over at the hardware step, wherever the user was.
  expect([store.step, store.deployment.settings.average.measurementInterval.value]).toEqual(['hardware', 700])
  simulator.order({ refusal: error(), at: 'SAVE', reason: 'Memory is busy' })
  await store.setDefaults()
  expect(notices).toEqual([
    'Instrument configuration set to defaults',
    expect.stringMatching(/^Could not reset to defaults\. Memory is busy/),
  ])
})
