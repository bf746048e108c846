import { expect, test } from 'vitest'
import { openPlan, setValues } from '../engine/test-plans'
import { findUnwrittenChoices } from './unwritten-choices'

const telemetry = { 'average.telemetrySettings.enable': true }

test.each([
  ['Veyra500', telemetry, undefined],
  ['Veyra500', { 'application.waveMeasurements': true }, 'unwritten.allButAverage'],
  ['Veyra500', { 'application.mainPlan': 'Ice draft' }, 'unwritten.allButAverage'],
  ['Welm600', { 'application.waveMeasurements': true, ...telemetry }, undefined],
  ['Ondrel Profiler 1', { 'application.highResolution': true }, undefined],
  ['Ondrel Profiler 1', { 'application.highResolution': true, ...telemetry }, 'unwritten.telemetry'],
  ['Ondrel Profiler 1', { 'instrument.type': 'dvl' }, 'unwritten.all'],
])('a plan for a %s with %j warns of %s', async (model, values, warning) => {
  const plan = await openPlan(model)
  expect(findUnwrittenChoices(plan.edit(document => setValues(document, values)))).toBe(warning)
})
