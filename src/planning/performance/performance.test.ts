/*
 * Checks the calculation modules at two levels. The first tests call the operations directly, for
 * routing, failed loading, precision and ranges. The later ones open whole plans and compare their
 * power and memory with figures worked out by hand from record sizes and durations. Those figures
 * rest on the models' constants and on the sample plans, so a change to either can move them.
 */
import { expect, test, vi } from 'vitest'
import { openPlan, setValues, snapshotOf } from '../engine/test-plans'
import { formatByteSize } from './format-byte-size'
import { reception } from './module-inputs'
import type { ModuleRegistry } from './module-interfaces'
import { planningModuleRegistry } from './module-registry'
import { createPlanningModules } from './planning-modules'

/**
 * Without a registry the default of `createPlanningModules` applies. The modules are ready only
 * once `initialize` has settled.
 */
async function modulesFor(type: string, registry?: ModuleRegistry) {
  const modules = createPlanningModules(registry)
  await modules.initialize(type)
  return modules
}

test('each operation reaches the module of the instrument type, with the arguments that this one takes', async () => {
  const calls: string[] = []
  const spyOn = (name: string) => async () =>
    new Proxy(
      {},
      {
        // An awaited object is asked for `then`. If the proxy answered with a function, it would
        // be taken for a promise that never settles, and the test would hang.
        get: (_, operation: string) =>
          operation === 'then' ? undefined : (...inputs: unknown[]) => calls.push(`${name}.${operation}(${inputs})`),
      },
    )
  const registry = Object.fromEntries(Object.keys(planningModuleRegistry).map(name => [name, spyOn(name)]))
  // All types share one list of calls, so their order counts below as well.
  for (const type of ['ondrel2', 'horizontalProfiler2D', 'pellix2']) {
    const modules = await modulesFor(type, registry as unknown as ModuleRegistry)
    modules.calcNpings(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11)
    modules.fGetMaxProfRange(400, false)
    modules.setHeadType(1)
    modules.setPellixVelocityCfg(16, 0, 8, 1, 2, 1, 10, 1)
  }
  // What a module doesn't take leaves no entry: the 2D profiler gets no head type, and its
  // `calcNpings` loses the first and last arguments. The Pellix2 sees just its own setter, where
  // the lengths 1 and 2 arrive as 4 and 8.
  expect(calls).toEqual([
    'lcShared.calcNpings(1,2,3,4,5,6,7,8,9,10,11)',
    'lcShared.fGetMaxProfRange(400,false)',
    'lcShared.setHeadType(1)',
    'bbShared.calcNpings(2,3,4,5,6,7,8,9,10)',
    'bb2dShared.fGetMaxProfRange(400,false)',
    'v2Shared.setVelocityCfg(16,0,8,4,8,1,10,1)',
  ])
})

test('modules that cannot be made leave the former ones at work', async () => {
  const v2Shared = vi.fn(planningModuleRegistry.v2Shared)
  const modules = await modulesFor('welm2', { ...planningModuleRegistry, v2Shared })
  // The failure is set up after the first `initialize`, so that only the change to the Pellix2 can
  // meet it.
  v2Shared.mockRejectedValue(new Error('Out of memory'))
  await expect(modules.initialize('pellix2')).rejects.toThrow('Out of memory')
  // 8 Hz is the burst rate of the 600 kHz head, so the Welm2's module still answers.
  expect(modules.calcMaxSRburst(600, 3)).toBe(8)
})

test.each(['ondrel2', 'veyra'])('the automatic pings of a %s are the fewest that give the precision', async type => {
  const modules = await modulesFor(type)
  const heard = reception(0.0625, 1000, 3)
  const pings = modules.calcNpings(60, 1, 2.5, 0.01, ...heard, 0)
  const precisionOf = (count: number) => modules.calcBeamVelocityPrecision(1, 2.5, count, ...heard, 0)
  // One ping fewer must miss the precision; without this check a count that is too high would
  // pass.
  expect([pings, precisionOf(pings) <= 0.01, precisionOf(pings - 1) <= 0.01]).toEqual([118, true, false])
})

test('ranges follow the sonar equation', async () => {
  const modules = await modulesFor('veyra')
  // The head's own conditions, 1 m cells, full power and a bandwidth of 0.25, must give back the
  // 25 m of its table entry.
  expect(modules.calcNominalRange(1000, 1, 0, 0.25)).toBeCloseTo(25, 3)
  // Half the power is made up for by cells of twice the size.
  expect(modules.calcNominalRange(1000, 2, -10 * Math.log10(2), 0.25)).toBeCloseTo(25, 3)
  // 20 log 20 + 2 × 0.3576 × 20 lies 5.514 dB below the same for 25 m.
  expect(modules.calcNominalRange(1000, 1, -5.514, 0.25)).toBeCloseTo(20, 2)
  expect(modules.fGetBeamVelRangeHR5(1000, 2, 0, 6)).toBeCloseTo(0.1406, 4)
})

test('depth follows the published check value, and a pulse lag its velocity range', async () => {
  const modules = await modulesFor('ondrel2')
  expect(modules.Depth(10_000, 30)).toBeCloseTo(9712.653, 3)
  // The range that belongs to a lag of 2 is fed back with the other arguments unchanged, and must
  // lead to 2 again.
  expect(modules.fCalcLagHR5(1000, modules.fGetBeamVelRangeHR5(1000, 2, 0, 6), 0, 6)).toBeCloseTo(2)
})

test('a Veyra needs the energy of its average under any name of the plan, for that is what it is set to', async () => {
  const plan = await openPlan('Veyra55')
  // Taken before the edit, as the figures that the renamed plan has to match.
  const { powerUsage, memoryUsage } = plan.document.performance
  const { performance } = plan.edit(document => setValues(document, { 'application.mainPlan': 'Fine profile' }))
  // The alert may differ, but it must be a text; its wording is left open.
  expect(performance).toMatchObject({ powerUsage: { ...powerUsage, alert: expect.any(String) }, memoryUsage })
})

// The first two plans run for 720 hours, and waves add their records to those of the average. The
// results are about 2.03, 74.28 and 29.58 MB.
test.each([
  // Six records an hour of 10 + 160 + 15 × 20 bytes.
  ['Ondrel Profiler 1', {}, (720 * 6 * 470) / 1e6],
  // And 1024 of 10 + 76 + 12 bytes.
  ['Ondrel Profiler 1', { 'application.waveMeasurements': true }, (720 * (6 * 470 + 1024 * 98)) / 1e6],
  // 16 a second of 70 + 28 + 8 + 108 bytes, for a tenth of one day.
  ['Pellix Current', {}, (8640 * 16 * 214) / 1e6],
])('the memory of a %s with %j is that of its records', async (model, values, megabytes) => {
  const { performance } = (await openPlan(model)).edit(document => setValues(document, values))
  expect(performance.memoryUsage.value).toBeCloseTo(megabytes, 2)
})

test('a Pellix2 without an interval measures all the time', async () => {
  const snapshot = snapshotOf('Pellix Current', { burst: { measurementInterval: 0, duration: 0 } })
  // The limits are widened so that an interval of 0 lies within them.
  snapshot.limits.burst = { measurementInterval: { ranges: [{ min: 0, max: 86400 }] } }
  // The duty cycle is 1 here instead of a tenth, which makes ten times the memory of the same plan
  // above, about 295.8 MB.
  expect((await openPlan(snapshot)).document.performance.memoryUsage.value).toBeCloseTo((86400 * 16 * 214) / 1e6, 2)
})

test('a plan that does what the instrument is set to needs the power that the instrument reports', async () => {
  // The two velocity ranges differ on purpose: the model would give the same value for both, so
  // they can only come from the instrument.
  const readOuts = { power: 500, horizontalVelocityRange: 1.9, verticalVelocityRange: 0.54 }
  const { performance } = (await openPlan('Pellix Current', { readOuts })).document
  expect(performance).toMatchObject({
    powerUsage: { value: 12 },
    estimatedMaxLength: { value: '6.3' },
    burstEffect: { horzVelocityRange: { value: 1.9 }, vertVelocityRange: { value: 0.54 } },
  })
  const profiler = await openPlan(snapshotOf('Welm1000', { avg: { numPings: 118 } }), { readOuts })
  // The reported 500 mW give 0.5 × 720 = 360 over this plan's hours, as they give 0.5 × 24 = 12
  // for the day above.
  expect(profiler.document.performance.powerUsage.value).toBe(360)
})

test.each([0, -3, NaN, undefined])('a reported power of %s scales nothing', async power => {
  const { performance } = (await openPlan('Welm1000', { readOuts: { power } })).document
  // The model's own mean power of about 19.7 mW remains, over 720 hours.
  expect(performance.powerUsage.value).toBeCloseTo(0.72 * 19.7, 1)
})

test('a burst that is set to 0 pings scales the power as one with the automatic count does', async () => {
  async function energyWith(numPings: number) {
    const snapshot = snapshotOf('Welm1000', { plan: { burstEnabled: true }, burst: { numPings } })
    return (await openPlan(snapshot, { readOuts: { power: 150 } })).document.performance.powerUsage.value
  }
  // 28 is the automatic count for this burst. Taken literally, 0 pings would leave the burst
  // nothing but its wake-up energy in the model, and the reported power would be compared with far
  // too little.
  expect(await energyWith(0)).toBe(await energyWith(28))
})

test('byte sizes', () => {
  // Units change at 1024, with one decimal unless a count is given. PB is the largest unit, so 2
  // ** 60 stays at 1024 of them.
  expect([formatByteSize(1023), formatByteSize(1536), formatByteSize(2 ** 20, 2), formatByteSize(2 ** 60, 0)]).toEqual([
    '1023.0B',
    '1.5KB',
    '1.00MB',
    '1024PB',
  ])
})
