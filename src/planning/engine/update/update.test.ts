/*
 * Drives whole plans through edits and compares single fields with what the rules should leave
 * there. Most rules are covered by a table of cases that share one runner: open a plan for a
 * model, apply the edits one by one, and match the fields named by path. Separate tests follow for
 * what a table row can't say, such as locks that must open again, a load that must not drift,
 * warnings that must vanish, and the shared defaults that must stay untouched. Expected numbers
 * rest on the models' own limits, so a change of those can move them too.
 */
import { expect, test } from 'vitest'
import { defaultDeployment, type PlanningStep } from '../../document/deployment'
import { deepCopy, type DeploymentField } from '../../document/field'
import { createDeploymentBuilder } from '../deployment-builder'
import { normalizeField } from '../field-rules'
import { memberAt, openPlan, setValues, snapshotOf, type PlanOptions } from '../test-plans'

/** The edits follow one another, each with its update. A plain expectation stands for the field's value. */
interface Case extends PlanOptions {
  /**
   * The name that openPlan looks the instrument up by. Limits, frequency and offered choices come
   * with it, so the same edit can end differently on another model.
   */
  model: string
  /**
   * Decides which defaults come back with an edit: "environment" resets the profiles,
   * "application" the environment as well. A case that sets a profile field and expects it to stay
   * must do without them.
   */
  step?: PlanningStep
  /**
   * Paths start below the document's main parts, so "length" and "burst.samplingRate" need no
   * prefix. The order of the keys is the order of the edits and can change the outcome.
   */
  edits: Record<string, unknown>
  /**
   * An object is matched as a part of the field, so a case can check a flag, a hint or the options
   * without naming the rest.
   */
  then: Record<string, unknown>
}

/**
 * Labels are left out, as a partial match ignores them. The list itself must agree in length and
 * order, so one option too many fails as well.
 */
const choices = (...values: unknown[]) => ({ options: values.map(value => ({ value })) })
/**
 * Checks value and lock together: a right value that can still be edited is a failure.
 */
const lockedAt = (value: unknown) => ({ value, readonly: true })
/**
 * A field shows when it is required, so these two check visibility and say nothing of the value.
 */
const [shown, hidden] = [{ required: true }, { required: false }]
const profiler = 'Ondrel Profiler 1'
/**
 * Spread into the edits ahead of the others, so the waves are on before those follow.
 */
const waves = { 'application.waveMeasurements': true }

/**
 * Each name tells the rule and each row its numbers. A profile that ends at 3.456 needs a lag 0.1
 * longer, rounded to 3.56. Wave processing at 2 Hz takes 1024 s, hence 2048 samples, and an
 * interval of 1200 in place of 900. A wave burst of 1024 samples at 4 Hz lasts 256 s, so an
 * interval of 10 can't hold it. Where the longest lag is 8, the profile ends at 7.9.
 */
const cases: Record<string, Case> = {
  'high resolution excludes waves and the Z-Cell': {
    model: 'Z-Cell 1',
    edits: { 'application.highResolution': true, 'burstHR.profileEnd': 3.456 },
    then: {
      'application.mainPlan': 'Burst using 4 beams',
      'application.waveMeasurements': lockedAt(false),
      'application.zCell': lockedAt(false),
      'burstHR.pulseLag': 3.56,
      'average.cellSize': hidden,
      'burstEffect.numberOfCells': 65,
      'burstEffect.velocityRange': 0.079,
    },
  },
  'wave processing brings waves, at most 2 Hz and room for itself': {
    model: 'Welm600',
    edits: { 'burst.samplingRate': 4, 'burst.measurementInterval': 900, 'application.waveProcessing': true },
    then: {
      'application.concurrentPlan': 'Wave height and direction',
      'burst.samplingRate': { value: 2, ...choices(1, 2) },
      'burst.numSamples': lockedAt(2048),
      'burst.measurementInterval': 1200,
      'environment.mounting': choices('Fixed frame', 'Subsurface buoy'),
      'environment.orientation': choices('Up looking'),
      'burstEffect.nyquistFrequency': { value: 1, ...shown },
    },
  },
  'a wave burst fits into its interval': {
    model: profiler,
    edits: { ...waves, 'burst.samplingRate': 4, 'burst.measurementInterval': 10 },
    then: { 'burst.measurementInterval': 256, 'application.highResolution': lockedAt(false) },
  },
  'a plain burst is cut to its interval': {
    model: profiler,
    edits: { 'burst.samplingRate': 2, 'burst.numSamples': 1, 'burst.measurementInterval': 10 },
    then: { 'burst.numSamples': { hint: '( 1 - 20 )' } },
  },
  'a short burst comes no more often than the instrument allows': {
    model: profiler,
    edits: { 'burst.numSamples': 2, 'burst.measurementInterval': 2 },
    then: { 'burst.measurementInterval': 10 },
  },
  'a continuous burst is not bounded by the samples of the one before': {
    model: profiler,
    edits: { 'application.highResolution': true, 'burst.continuous': true, 'burst.measurementInterval': 60 },
    then: { 'burst.measurementInterval': 60, 'burst.numSamples': 60 },
  },
  'a high-resolution profile leaves room for its pulse lag': {
    model: profiler,
    step: 'environment',
    edits: { 'application.highResolution': true, 'environment.mountingDepth': 10 },
    then: { 'burstHR.profileEnd': 7.9, 'burstHR.pulseLag': { value: 8, hint: '( 8 - 8 )' } },
  },
  'a band of waves starts no higher than it can end': {
    model: profiler,
    edits: { 'application.waveProcessing': true, 'waveProcessing.frequencyStart': 0.86 },
    then: { 'waveProcessing.frequencyStart': 0.49, 'waveProcessing.frequencyEnd': 0.49 },
  },
  'counts, ids and seconds are whole, and nothing is less than nothing': {
    model: profiler,
    edits: {
      ...{ 'burst.numSamples': 100.5, 'average.measurementInterval': 900.5, 'instrument.modem.deviceId': 3.4 },
      ...{ length: -5, 'environment.mountingDepth': -1, 'environment.tidalRange': -1, 'environment.profileRange': -1 },
    },
    then: {
      ...{ 'burst.numSamples': 101, 'average.measurementInterval': 901, 'instrument.modem.deviceId': 3 },
      ...{ length: 1, 'environment.mountingDepth': 0, 'environment.tidalRange': 0, 'environment.profileRange': 0 },
    },
  },
  'a sensor has an address that exists': {
    model: 'Pellix Current',
    edits: { 'instrument.externalSensorA.enable': true, 'instrument.externalSensorA.id': 999 },
    then: { 'instrument.externalSensorA.id': 247 },
  },
  'a Veyra is offered no telemetry setting that it is never sent': {
    model: 'Veyra500',
    edits: {
      'average.telemetrySettings.enable': true,
      'average.telemetrySettings.serialOutput': true,
      'average.telemetrySettings.fileOutput': false,
    },
    then: {
      'average.telemetrySettings.fileOutput': lockedAt(true),
      'average.telemetrySettings.correlationThreshold': hidden,
    },
  },
  'waves that a Veyra is never sent take no time from its average': {
    model: 'Veyra500',
    edits: { ...waves, 'average.autoMeasurementLoad': false, 'average.measurementLoad': 100 },
    then: { 'average.numPings': 1022 },
  },
  'a turbidity sensor excludes waves and needs 12 V': {
    model: profiler,
    edits: { ...waves, 'instrument.digitalInput': true, 'instrument.digitalInputType': 'STM-S' },
    then: { 'application.waveMeasurements': lockedAt(false), 'instrument.powerOutput': lockedAt('12V') },
  },
  'a surface buoy looks down, at a fast sea': {
    model: 'Veyra500',
    step: 'environment',
    edits: { 'environment.profileRange': 11, 'environment.mounting': 'Surface buoy' },
    then: {
      'environment.orientation': { value: 'Down looking', ...choices('Down looking', 'Side looking') },
      'environment.profileRange': shown,
      'average.velocityRange': 5,
      'average.numCells': 5,
    },
  },
  'the depth gives the cells and the altimeter its window': {
    model: 'Welm1000',
    step: 'environment',
    edits: { 'environment.mountingDepth': 20 },
    then: {
      'average.numCells': 19,
      'burst.blankingDistance': 9.5,
      'burst.altimeterStart': 9.4,
      'burst.altimeterEnd': 30.6,
    },
  },
  'the wave cells end within the range of the head': {
    model: 'Welm1000',
    edits: { 'environment.mountingDepth': 25, 'burst.profileEnd': 25 },
    then: { 'burst.blankingDistance': 12, 'burst.numCells': 18 },
  },
  'a current meter saves power near the coast': {
    model: 'Ondrel Current',
    step: 'environment',
    edits: { 'environment.geography': 'Coastal water' },
    then: { 'average.powerLevel': -6, 'burst.powerLevel': -6, 'averageEffect.estimatedRange': hidden },
  },
  'the application step brings back the defaults of the environment': {
    model: profiler,
    step: 'application',
    edits: { 'environment.salinity': 3, 'average.profileEnd': 5 },
    then: { 'environment.salinity': 35, 'average.profileEnd': 20.4, 'burst.cellSize': 2, 'burst.numCells': 1 },
  },
  'no cell is lost to a binary fraction': {
    model: 'Ondrel Profiler 2',
    edits: { 'average.profileStart': 0.4, 'average.cellSize': 0.1, 'average.profileEnd': 99 },
    then: { 'average.profileEnd': 12, 'average.numCells': 116, 'averageEffect.firstCellPosition': '0.50' },
  },
  'the cells are counted with their size as it was bounded': {
    model: profiler,
    edits: { 'average.cellSize': 100 },
    then: { 'average.cellSize': { value: 4, hint: '( 0.2 - 4 )' }, 'average.numCells': 5 },
  },
  'the Z-Cell follows the power level, and a stray value stays': {
    model: 'Z-Cell 400',
    edits: { 'average.powerLevel': -100 },
    then: { 'average.powerLevel': -100, 'average.zCellSettings.powerLevel': -20 },
  },
  'the modem holds the telemetry on': {
    model: profiler,
    edits: { 'instrument.modem.enable': true, 'average.telemetrySettings.fileOutput': false },
    then: {
      'average.telemetrySettings.enable': lockedAt(true),
      'average.telemetrySettings.immOutput': lockedAt(true),
      'average.telemetrySettings.fileOutput': false,
      'instrument.modem.hostId': shown,
    },
  },
  'telemetry keeps one output': {
    model: 'Welm600',
    edits: { 'waveProcessing.telemetrySettings.enable': true, 'waveProcessing.telemetrySettings.fileOutput': false },
    then: {
      'waveProcessing.telemetrySettings.fileOutput': true,
      'waveProcessing.telemetrySettings.waveParameterEstimates': lockedAt(true),
      'average.telemetrySettings.serialOutput': { ...lockedAt(false), ...hidden },
    },
  },
  'a deep Pellix2 for a user': {
    model: 'Pellix Deep',
    edits: { 'burst.duration': 9000, 'instrument.externalSensorA.enable': true },
    then: {
      'burst.bandwidthSelection': lockedAt('NARROW'),
      'burst.receiveLength': lockedAt(16),
      'burst.duration': 600,
      'burst.samplingRate': { value: 4, ...choices(1, 2, 4) },
      'instrument.externalSensorA.type': choices('AQUAPHOX', 'SEAPOINT_STM_S'),
      'burstEffect.horzVelocityRange': shown,
      'burstEffect.horizontalPrecision': hidden,
    },
  },
  'what a file brings is bounded too': {
    model: 'Welm600',
    edits: { 'average.velocityRange': 99, 'average.numBeams': 9, 'burst.velocityRange': 0 },
    then: { 'average.velocityRange': 5, 'average.numBeams': 3, 'burst.velocityRange': 1 },
  },
  'or becomes the nearest choice': {
    model: 'Pellix Current',
    edits: { 'burst.velocityRange': 9, 'burst.transmitLength': 0.5, 'burst.receiveLength': 100 },
    then: { 'burst.velocityRange': 4, 'burst.transmitLength': 1, 'burst.receiveLength': 16 },
  },
  'the echo sounder takes the place of the velocity': {
    model: 'Pellix Current',
    edits: { 'burst.telemetrySettings.enable': true, 'application.echosounder': true, 'echosounder.numBins': 9000 },
    then: { 'burst.velocity': false, 'burst.telemetrySettings.enable': lockedAt(false), 'echosounder.numBins': 500 },
  },
  'without its attitude sensor a Pellix2 knows no east': {
    model: 'Pellix Current',
    mode: 'developer',
    edits: { 'burst.coordinateSystem': 'ENU', 'burst.telemetryAhrsSettings.enable': true, 'burst.ahrs': false },
    then: {
      'burst.coordinateSystem': 'XYZ',
      'burst.telemetrySettings.coordinateSystem': 'XYZ',
      'burst.telemetryAhrsSettings.enable': false,
    },
  },
}

// What a row holds beyond the four named members goes to openPlan, as the developer mode does in
// the case of the attitude sensor.
test.each(Object.entries(cases))('%s', async (_, { model, step, edits, then, ...options }) => {
  const plan = await openPlan(model, options)
  // One update per edit, not one for them together: the rules have already answered the first
  // value when the second arrives. Thus 4 Hz and 900 s are accepted before wave processing cuts
  // the one and raises the other.
  for (const [path, value] of Object.entries(edits)) plan.edit(document => setValues(document, { [path]: value }), step)
  // Checked only after the last edit; what the fields held in between is not looked at.
  for (const [path, expected] of Object.entries(then)) {
    // The path is passed along as the message, so that a failure tells which field of the row was
    // wrong. Null would count as an object here, so an expected null has to be written as a value
    // within one.
    expect(memberAt(plan.document, path), path).toMatchObject(
      typeof expected === 'object' ? expected! : { value: expected },
    )
  }
})

// Wave processing narrows the rates to 1 and 2 Hz and locks the number of samples. Both must be
// undone by the rules themselves, since nothing else resets a flag.
test('what waves locked is free again without them', async () => {
  const plan = await openPlan(profiler)
  plan.edit(document => setValues(document, { 'application.waveProcessing': true }))
  // The rate of 4 comes in the same edit that ends the waves. It survives only if the full list of
  // rates is back before the value is bounded.
  const edit = { 'application.waveProcessing': false, 'application.waveMeasurements': false, 'burst.samplingRate': 4 }
  const { burst } = plan.edit(document => setValues(document, edit)).settings
  // The rate shows that the options came back, the two flags that the locks did.
  expect([burst.samplingRate.value, burst.numSamples.readonly, burst.autoMeasurementLoad.readonly]).toEqual([
    4,
    false,
    false,
  ])
})

// The limits and the settings go by different names: "avg" belongs to the average, and for a
// Pellix2 "velocity" belongs to the burst, with a parameter name of its own. The rows pair them
// up.
test.each([
  [profiler, 'avg', 'numPings', 'average'],
  [profiler, 'burst', 'numPings', 'burst'],
  ['Pellix Current', 'velocity', 'numberOfPings', 'burst'],
] as const)(
  'a load stays as it was typed where a %s allows fewer pings of %s than fit',
  async (model, section, parameter, group) => {
    const snapshot = snapshotOf(model, { avg: { multiplexorSelection: 1 } })
    // Has to be done before the plan is opened from this snapshot, for the limit to count from the
    // first update on. At most 20 pings are few enough to be what bounds the load.
    Object.assign(snapshot.limits[section], { [parameter]: { ranges: [{ min: 1, max: 20 }], values: [] } })
    const plan = await openPlan(snapshot)
    plan.edit(document =>
      setValues(document, { [`${group}.autoMeasurementLoad`]: false, [`${group}.measurementLoad`]: 50 }),
    )
    // An edit that changes nothing still runs the update. Were the load worked back from the pings
    // that were allowed, it would have moved from 50 by now.
    const { measurementLoad, numPings } = plan.edit(() => undefined).settings[group]
    // Half of 20 pings is 10, while the load keeps the 50 that was typed.
    expect([measurementLoad.value, numPings.value]).toEqual([50, 10])
  },
)

/**
 * The rules take a plan to be on external power only when both packs have this choice. The row
 * that uses it sets the internal pack alone and leaves the external one as the plan has it.
 */
const none = 'None (or external power)'

// Each row gives the free space in MB, the edits and the figures that must warn. Two names come
// together because the estimated length warns along with its cause, be it the recorder or the
// battery. On external power even 4000 days raise nothing.
test.each([
  ['enough of all', 16000, {}, []],
  ['a full recorder', 1, {}, ['estimatedMaxLength', 'memoryUsage']],
  ['too long for its battery', 16000, { length: 400 }, ['estimatedMaxLength', 'powerUsage']],
  ['a second battery', 16000, { length: 400, externalBattery: '4 x Lithium 165 Wh' }, []],
  ['external power', 16000, { length: 4000, internalBattery: none }, []],
])('the warnings of a plan with %s', async (_, freeSpace, values, alerts) => {
  // The capacity must be above 0, or the recorder would count as not read and the free space given
  // here would be ignored.
  const plan = await openPlan({ ...snapshotOf(profiler), recorderState: { capacity: 16e9, type: 16, freeSpace } })
  // Warnings go again with their cause.
  plan.edit(document => setValues(document, { length: 1e7 }))
  // The row's values come after the 30 days, so a length of its own replaces them. The other rows
  // fall back from the huge length to a plan that is short enough.
  const { performance } = plan.edit(document => setValues(document, { length: 30, ...values }))
  // Asks every performance figure, so a warning that was not expected fails as well as one that
  // stays out. The names are sorted, and the lists in the rows must be in alphabetical order too.
  expect(
    Object.keys(performance)
      .filter(name => memberAt(plan.document, name).alert)
      .sort(),
  ).toEqual(alerts)
  // The builder's summary has to agree with the single figures: true as soon as one of them warns.
  expect(plan.builder.hasAlerts()).toBe(alerts.length > 0)
})

// The pairs show the field before and after. Where the bounds cross, the maximum wins: 9 between 5
// and 3 becomes 3. A minimum alone raises the value but gives no hint, and an old hint goes. A
// locked field is bounded like others, yet shows no hint. Text is cut to its length, and a switch
// whose only option is 0 can't stay on.
test.each<[Partial<DeploymentField>, Partial<DeploymentField>]>([
  [
    { value: 9, min: 5, max: 3 },
    { value: 3, hint: '( 5 - 3 )' },
  ],
  [
    { value: 0, min: 1, hint: 'old' },
    { value: 1, hint: undefined },
  ],
  [
    { value: 0, min: 1, max: 2, readonly: true },
    { value: 1, hint: undefined },
  ],
  [
    { value: 'abcdef', length: 4 },
    { value: 'abcd', hint: 'max length: 4' },
  ],
  [{ value: true, options: [{ label: '0', value: 0 }] }, { value: false }],
])('the field %j becomes %j', (given, expected) => {
  // The given members come last, so they replace the empty label and value that merely complete
  // the field.
  const field = { label: '', value: undefined, ...given }
  // Works on the field in place, which is why the same object is compared afterwards.
  normalizeField(field)
  expect(field).toMatchObject(expected)
})

test('the engine changes no document but its own, and none before it knows an instrument', async () => {
  // A new builder has no instrument yet, so the update must refuse and say so by returning false.
  expect(createDeploymentBuilder().update('hardware', defaultDeployment, false)).toBe(false)
  // Has to be a deep copy taken before the update. A shallow one would share its fields with the
  // defaults, change along with them and hide the difference.
  const defaults = deepCopy(defaultDeployment)
  const { builder } = await openPlan('Pellix Deep')
  // Hands over the shared defaults themselves. The update is accepted this time, as the builder
  // knows an instrument, and it must work on a copy of its own.
  expect(builder.update('hardware', defaultDeployment, false, true)).toBe(true)
  // Compares the whole tree, so a single flag or option written into the defaults would fail here,
  // before it could leak into other plans.
  expect(defaultDeployment).toEqual(defaults)
})
