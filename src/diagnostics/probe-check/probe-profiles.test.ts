/*
 * Checks how probe records become chart columns: `x`, the latest profile of each beam, and a
 * running average per beam. Each test gets its own dataset from `setUp`, so no averages carry
 * over.
 */
import { expect, test } from 'vitest'
import { createProbeProfiles } from './probe-profiles'

function setUp() {
  const { dataset, add, resetAverages } = createProbeProfiles()
  return {
    resetAverages,
    add: (profile: number[], beams = 3) =>
      add({ blanking: 0.05, sampleDistance: 0.002, probeAmplitude: Array.from({ length: beams }, () => profile) }),
    // Rounded because sums of 0.05 and steps of 0.002 aren't exact in floating point.
    read: (column: string) => [...dataset.getColumn(column)!].map(value => Number(value.toFixed(6))),
  }
}

test('averages each sample over the profiles that have it, until a reset', () => {
  const { add, read, resetAverages } = setUp()
  add([10, -Infinity, -Infinity])
  add([20, 40, -Infinity])
  add([30, -Infinity, -Infinity])
  // First sample: (10 + 20 + 30) / 3 = 20. The second has only 40, and the third has nothing
  // finite, so NaN.
  expect(['x', 'beam3', 'average3'].map(read)).toEqual([
    [50, 52, 54],
    [30, NaN, NaN],
    [20, 40, NaN],
  ])
  resetAverages()
  expect(['beam1', 'average1'].map(name => read(name)[0])).toEqual([30, NaN])
  add([1, 2, 3])
  expect(read('average1')).toEqual([1, 2, 3])
})

test('passes over a record with two beams, and begins anew when the number of samples changes', () => {
  const { add, read } = setUp()
  add([10, 10, 10])
  add([99, 99, 99], 2)
  expect(read('beam1')).toEqual([10, 10, 10])
  add([20, 30])
  expect([read('x'), read('average2')]).toEqual([
    [50, 52],
    [20, 30],
  ])
})
