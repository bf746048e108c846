// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { makeRecords } from '../../../simulator/records/plan'
import { setValues } from '../engine/test-plans'
import { useSaveConfiguration } from '../saving/use-save-configuration'
import { simulate, startPlanning } from '../store/test-instruments'

vi.mock('@/components/confirm-dialog', () => ({ confirmDialog: async () => true }))
// The link's pause after each reply is of no matter here.
vi.mock('@/base/timing', async original => ({ ...(await original()), sleep: async () => undefined }))

const hourMs = 3_600_000

// Not the waves of a Welm2: nobody knows how often it stores its altimeter's echo, and the simulator stores none.
test.each([
  ['Ondrel Profiler 1', {}],
  ['Ondrel Profiler 1', { 'application.waveMeasurements': true }],
  ['Ondrel Profiler 1', { 'application.highResolution': true }],
  ['Welm1000', {}],
  ['Veyra500', {}],
  ['Pellix Current', {}],
  ['Pellix Current', { 'burst.continuous': true }],
])('the memory of a %s with %j is what the simulator records, or a little more', async (model, values) => {
  const { store, open } = startPlanning()
  const { simulator, connect } = await simulate(model)
  await open(await connect())
  // Only the application step brings the defaults of a choice, and it would undo the other edits.
  store.step = Object.keys(values).some(path => path.startsWith('application')) ? 'application' : 'measurements'
  setValues(store.deployment, { ...values, length: 30 })
  store.update()
  expect(await useSaveConfiguration(key => key)(false, false)).toBe(true)

  const { sources } = simulator.instrument.measure()
  const counters = sources.map(() => 0)
  const bytesPerHour = Buffer.concat([...makeRecords(sources, 0, hourMs, counters)]).length
  const recordedMb = (30 * 24 * bytesPerHour) / 1e6
  const ratio = Number(store.deployment.performance.memoryUsage.value) / recordedMb
  expect(ratio).toBeGreaterThan(0.99)
  expect(ratio).toBeLessThan(1.15)
})
