import { describe, expect, it } from 'vitest'
import { decimalPlaces, findNestedValue, profileCellCount, profileEnd, toOptions } from './helpers'
import * as predicates from './predicates'

const modelTests = [
  'isCurrentMeterModel',
  'isProfilerModel',
  'isOndrelModel',
  'isDeepWaterModel',
  'isZCellModel',
  'isPellixModel',
] as const

describe('models', () => {
  it.each([
    ['Ondrel Current Meter 2 MHz', ['isCurrentMeterModel', 'isOndrelModel']],
    ['Ondrel Deep Water 2 MHz', ['isCurrentMeterModel', 'isOndrelModel', 'isDeepWaterModel']],
    ['Ondrel Profiler Z-Cell 400 kHz', ['isProfilerModel', 'isOndrelModel', 'isZCellModel']],
    ['Pellix 2', ['isCurrentMeterModel', 'isPellixModel']],
    ['Veyra1000-DW', ['isDeepWaterModel']],
  ])('%s', (id, expected) => {
    expect(modelTests.filter(name => predicates[name]({ id: { value: id } }))).toEqual(expected)
  })

  it('knows which instruments measure waves', () => {
    const measures = (type: string, frequency: number) =>
      predicates.supportsWaveMeasurements({ type: { value: type }, frequency: { value: frequency } })
    expect([
      measures('ondrel2', 250),
      measures('ondrel2', 400),
      measures('welm2', 250),
      measures('pellix2', 1000),
    ]).toEqual([false, true, true, false])
  })
})

it.each([
  ['Fine profile', false, false, false],
  ['Average - Slow Bottom Track', true, false, false],
  ['Burst using 4 beams', false, true, false],
  ['Wave and burst using 5 beams', false, true, true],
])('plan %s', (plan, average, burstOrWave, wave) => {
  const application = { mainPlan: {}, concurrentPlan: { value: undefined }, alternatingPlan: { value: plan } }
  expect([
    predicates.hasAveragePlan(application),
    predicates.hasBurstOrWavePlan(application),
    predicates.hasWavePlan(application),
  ]).toEqual([average, burstOrWave, wave])
})

describe('profile', () => {
  it('keeps its number of cells through its end', () => {
    expect(profileEnd(0.5, 20, 0.1)).toBe(2.5)
    for (let cells = 2; cells <= 200; cells++)
      expect(profileCellCount(profileEnd(0.5, cells, 0.1), 0.5, 0.1)).toBe(cells)
  })

  it('has whole cells, at least two', () => {
    expect([profileCellCount(10.4, 0.4, 3), profileCellCount(1, 0.9, 0.5)]).toEqual([3, 2])
  })
})

it('counts decimals', () => {
  expect([undefined, 3, 0.25, 1.5e-7, 1e-7].map(decimalPlaces)).toEqual([0, 0, 2, 1, 0])
})

it('makes options of values and of records', () => {
  expect(toOptions(['55', 2, { value: true, disable: true }])).toEqual([
    { label: '55', value: '55', disable: false },
    { label: '2', value: 2, disable: false },
    { label: 'true', value: 'true', disable: true },
  ])
})

it('finds a nested value depth first', () => {
  const nested = { none: null, avg: { cells: { numCells: 20 } }, numCells: 5 }
  expect(findNestedValue('numCells', nested)).toBe(20)
  expect(findNestedValue('missing', nested)).toBeUndefined()
})
