/*
 * Resets plans for a range of instrument snapshots and checks what the fields hold afterwards.
 * `reset` drives the real builder from a snapshot to a finished deployment, so a failure can come
 * from any step of the reset. The table covers values taken from a configuration; the tests behind
 * it cover virtual instruments, defaults that replace configured values, a plan that follows
 * another, and the start time. Snapshots are mostly built from a model name and a few overriding
 * sections.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { defaultDeployment, type Deployment } from '../../document/deployment'
import type { DeploymentField } from '../../document/field'
import type { InstrumentSnapshot } from '../../document/snapshot'
import { createPlanningModules } from '../../performance/planning-modules'
import { createDeploymentBuilder } from '../deployment-builder'
import { memberAt, openPlan, setValues, snapshotOf } from '../test-plans'

// Only the last test changes the clock and the time zone, but undoing it here also works when that
// test fails.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

/**
 * Each call gets a new builder, so a plan from before comes in only through `former`. `initialize`
 * has to finish before `reset`, which works on the snapshot given there.
 */
async function reset(snapshot: InstrumentSnapshot, isVirtual = false, former: Deployment = defaultDeployment) {
  const builder = createDeploymentBuilder(createPlanningModules())
  await builder.initialize(snapshot, former)
  builder.reset(isVirtual)
  return builder.getDeployment()!
}

/**
 * Lists bare values without labels. `toMatchObject` ignores the missing labels but compares arrays
 * by length and order, so an option too many fails as well.
 */
const choices = (...values: unknown[]) => ({ options: values.map(value => ({ value })) })
const optionsOf = ({ options = [] }: DeploymentField) => options.map(({ value }) => value)

// A row names the subject, the model, the configuration laid over it, and the expected fields by
// path. In the first row a blanking of 0.5 becomes the profile's start and also the lower bound of
// its end. The data formats show which legacy ones remain: 600 for the profiler, 601 and 602 for
// the current meter. The file names at the end show three ways to a name: the part behind the
// plan's numbers, a plain name cut to 11 characters, and 'data' for an empty one.
test.each<[string, string, Record<string, object>, Record<string, object>]>([
  [
    'its profile and bounds',
    'Ondrel Profiler 1',
    { avg: { blankingDistance: 0.5 }, plan: { profileInterval: 5 } },
    {
      'average.profileStart': { value: 0.5, min: 0.1, max: 15 },
      'average.profileEnd': { value: 20.5, min: 0.5, max: 30 },
      'average.averageInterval': { max: 5 },
      'average.powerLevel': { min: -20, max: 0, stray: -100 },
      'average.telemetrySettings.dataFormat': choices(3, 7, 100, 101, 102, 103, 104, 150, 600),
      'environment.mountingDepth': { value: 20.5 },
      'burst.altimeterEnd': { value: 5 },
      'waveProcessing.mode': { value: 'PUV', readonly: true },
    },
  ],
  [
    'waves',
    'Welm600',
    { plan: { burstEnabled: true }, waveProcessing: { enableWaveProcessing: true, method: 'SUV' } },
    {
      'application.type': { value: 'Concurrent plan' },
      'application.concurrentPlan': { value: 'Wave height and direction' },
      'application.waveMeasurements': { label: 'context.application.waves' },
      'burst.numSamples': { control: 'select', ...choices(512, 1024, 2048) },
      'burst.altimeterEnd': { value: 50 },
      'waveProcessing.mode': { value: 'SUV' },
      internalBattery: { value: 'None (or external power)', required: false },
    },
  ],
  [
    'depth and tide, by where it looks for the surface',
    'Welm600',
    {
      plan: { burstEnabled: true },
      burst: { altimeter: true, blankingDistance: 13, altimeterStart: 15.6, altimeterEnd: 44.4 },
    },
    { 'environment.mountingDepth': { value: 30 }, 'environment.tidalRange': { value: 4 } },
  ],
  [
    'the depth by the end of a window that no plan has set',
    'Welm600',
    {
      plan: { burstEnabled: true },
      burst: { altimeter: true, blankingDistance: 9, altimeterStart: 0.5, altimeterEnd: 42.6 },
    },
    { 'environment.mountingDepth': { value: 30 }, 'environment.tidalRange': { value: 1 } },
  ],
  [
    'high resolution',
    'Ondrel Profiler 2',
    { plan: { burstEnabled: true }, burst: { highResolution: true } },
    {
      'application.highResolution': { value: true },
      'application.concurrentPlan': { value: 'None' },
      'environment.mountingDepth': { value: 2.2 },
      'burstHR.profileEnd': { value: 2.2, max: 8, required: true },
    },
  ],
  [
    'a measured sound velocity',
    'Veyra250',
    {},
    {
      'environment.soundVelocityType': { value: 'Measured' },
      'environment.soundVelocity': { value: 1500, required: false },
      'instrument.depthRating': { value: undefined },
      internalBattery: { value: '1 x Alkaline 540 Wh' },
    },
  ],
  [
    'a fixed one',
    '2D Horizontal',
    { plan: { soundVelocity: 1480 } },
    {
      'environment.soundVelocityType': { value: 'Fixed' },
      'environment.soundVelocity': { value: 1480, required: true },
      'environment.orientation': { value: 'Side looking' },
      internalBattery: choices('1 x Alkaline 50 Wh', '1 x Lithium-ion 76 Wh'),
    },
  ],
  [
    'a deep housing with a shallow sensor',
    'Ondrel Deep',
    { pressureSensorInfo: { maxPressure: 5 } },
    {
      'instrument.depthRating': { value: 6000, required: true },
      'instrument.headType': { value: 2 },
      'environment.mounting': { value: 'Subsurface buoy' },
      'average.telemetrySettings.dataFormat': choices(3, 7, 100, 101, 102, 103, 104, 150, 601, 602),
    },
  ],
  [
    'its Z-Cell, modem and CTD',
    'Z-Cell 600',
    { inductiveModem: { enable: 1, deviceId: 7 }, externalSensor: { enable: true, type: 'STM-S' } },
    {
      'average.zCellSettings.cellSize': { value: 0.3, min: 0.2, max: 1, required: true },
      'instrument.modem.enable': { value: true },
      'instrument.modem.deviceId': { value: 7 },
      'instrument.digitalInputType': { value: 'STM-S', options: [{ label: 'SBE37 CTD' }, { label: 'STM-S' }] },
    },
  ],
  [
    'a point velocity',
    'Pellix Current',
    { velocity: { numberOfPings: 96 }, sync: { function: 'SLAVE_PPS' } },
    {
      'instrument.frequency': { value: 6000 },
      'instrument.sync.mode': { value: 'SLAVE_PPS' },
      'burst.velocityRange': { control: 'select', ...choices(0.3, 1, 2.5, 4) },
      'burst.measurementLoad': { value: 50, step: 0.1 },
      length: { value: 1 },
      externalBattery: { value: '1 x Lithium-ion 76 Wh' },
    },
  ],
  ['the name in its file', 'Welm400', { plan: { filename: 'A123456001_mytest.odl' } }, { name: { value: 'mytest' } }],
  [
    'no more of a name than fits',
    'Welm400',
    { plan: { filename: 'averyverylongsurvey.odl' } },
    { name: { value: 'averyverylo' } },
  ],
  ['a name though it has no file', 'Welm400', { plan: { filename: '' } }, { name: { value: 'data' } }],
])('the plan takes from the instrument %s (%s)', async (_, model, config, expected) => {
  const document = await reset(snapshotOf(model, config))
  // The path is passed as the message, so a failure tells which field was wrong in a row with
  // many.
  for (const [path, field] of Object.entries(expected)) expect(memberAt(document, path), path).toMatchObject(field)
})

test('the recorder is chosen only where it is not known, and a virtual instrument starts with the usual burst', async () => {
  const recorderState = { capacity: 64e9, type: 64, freeSpace: 100 }
  const snapshot = { ...snapshotOf('Welm600', { burst: { numSamples: 512, samplingRate: 2 } }), recorderState }
  expect((await reset(snapshot)).context.instrument.recorder).toMatchObject({ value: '64 GB', readonly: true })
  // The same snapshot as a virtual instrument: its recorder state is ignored, the sizes 4 GB and
  // 256 GB are gone, and the configured 512 samples at 2 give way to 1024 at 1.
  const { context, settings } = await reset(snapshot, true)
  expect(context.instrument.recorder).toMatchObject({
    value: '16 GB',
    readonly: false,
    ...choices('16 GB', '64 GB', '128 GB'),
  })
  expect([settings.burst.numSamples.value, settings.burst.samplingRate.value]).toEqual([1024, 1])
})

test.each([
  ['Z-Cell 1', { avg: { zCell: 0 } }, 'zCell', false],
  ['Pellix Current', { burst: { useEcho: true } }, 'echosounder', true],
] as const)('the defaults of a %s overrule %j', async (model, config, choice, configured) => {
  const { builder, document } = await openPlan(snapshotOf(model, config))
  builder.update('hardware', document, false, true)
  // Both are read after the update, so the test also fails if the update writes into the document
  // it was handed.
  const chosen = [document, builder.getDeployment()!].map(({ context }) => context.application[choice].value)
  expect(chosen).toEqual([configured, !configured])
})

test('the defaults overrule a configured correlation threshold', async () => {
  // A plain reset would take over the 70, as the average telemetry copies this threshold from the
  // instrument.
  const { builder, document } = await openPlan(snapshotOf('Welm600', { telemetryAvg: { correlationThreshold: 70 } }))
  builder.update('hardware', document, false, true)
  expect(builder.getDeployment()!.settings.average.telemetrySettings.correlationThreshold.value).toBe(50)
})

test('choices that one instrument took away are there again for the next', async () => {
  // The edit changes nothing itself; it makes the rules run, and for this deep water model they
  // cut the geography down to two options.
  const deep = (await openPlan('Ondrel Deep')).edit(() => undefined, 'application')
  expect(optionsOf(deep.context.environment.geography)).toEqual(['Deep water', 'Arctic region'])
  const next = await reset(snapshotOf('Welm600'), false, deep)
  expect(optionsOf(next.context.environment.geography)).toEqual(expect.arrayContaining(['Coastal water', 'Open ocean']))
})

test('the next plan takes over neither the name nor the start of the one before', async () => {
  const former = (await openPlan('Pellix Current')).edit(document =>
    setValues(document, { name: 'Fjord', startNow: false, syncClock: false }),
  )
  // The second instrument brings no name of its own, so 'Untitled' can only come from the restored
  // defaults.
  const { name, startNow, syncClock } = await reset(snapshotOf('Pellix Deep'), false, former)
  expect([name.value, startNow.value, syncClock.value]).toEqual(['Untitled', true, true])
})

// Half hours are counted in UTC and an exact one moves on to the next: 10:29:59 gives 10:30, and
// 10:30:00 gives 11:00. Kathmandu is 5:45 ahead, which makes that 16:15 and 16:45.
test.each([
  ['2027-03-07T10:29:59Z', '2027-03-07 16:15:00'],
  ['2027-03-07T10:30:00Z', '2027-03-07 16:45:00'],
])('at %s the start is planned for the next half hour, in local time', async (now, start) => {
  vi.stubEnv('TZ', 'Asia/Kathmandu')
  // Without fake timers this replaces only the date, so the awaited steps still run on real
  // timers.
  vi.setSystemTime(now)
  expect((await reset(snapshotOf('Welm600'))).time.value).toBe(start)
})
