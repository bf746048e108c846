/*
 * Follows profiles from the composable into its data sets, and checks the value ranges and the
 * rules for speed and direction, without mounting a component. Each amplitude from
 * `makeTestProfile` is the time plus the cell's index, so 1010 stands for cell 10 of the profile
 * at 1000. Where two instances share their ranges, the owner is fed first, because it moves the
 * cursor onto the cells before the other reads there.
 */
import { expect, test, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import { defaultCurrentProfileDashboardState } from './current-profile-state'
import { disableSpeedAndDirection, getSpeedAndDirectionSafe } from './speed-and-direction'
import { makeTestProfile } from './test-profiles'
import { useCurrentProfileData, useCurrentProfileValueRanges } from './use-current-profile-data'

test('the first profile sets the shared ranges, and a cursor that has left the cells comes back', () => {
  const owner = useCurrentProfileData()
  owner.addData(makeTestProfile(0))
  expect([owner.yRange.value, owner.yStartStepHeatMap, owner.yLineValue.value]).toEqual([
    { start: 10.5, end: 1 },
    { start: 1, step: 0.5 },
    6,
  ])
  // 12 lies beyond the last cell at 10.5 m, so `followCells` puts the cursor back on cell 10 of
  // 20, at 6 m; 4 lies within the cells and stays.
  const cursors = [12, 4].map(cursor => {
    owner.yLineValue.value = cursor
    owner.addData(makeTestProfile(1))
    return owner.yLineValue.value
  })
  expect(cursors).toEqual([6, 4])
})

test('each quantity shows its own fields at the shared cursors; the profile follows at once', () => {
  const owner = useCurrentProfileData()
  const velocity = useCurrentProfileData({
    beamFields: ['velocityBeam1', 'velocityBeam2', 'velocityBeam3'],
    sharedRangeState: owner.sharedRangeState,
  })
  for (const instance of [owner, velocity]) instance.addMultipleData([1000, 2000, 3000].map(makeTestProfile))
  expect([...velocity.atRangeDataset.getColumn('beam2')!]).toEqual([-1010, -2010, -3010])
  // 1500 is equally far from 1000 and 2000, so `nearestTo` takes the earlier. The watcher flushes
  // synchronously, hence no `nextTick` before the check.
  owner.xLineValueTime.value = 1500
  expect([owner, velocity].map(({ atTimeDataset }) => atTimeDataset.getColumn('beam1')![1])).toEqual([1001, -1001])
})

test('each profile is read by its own cells', () => {
  const owner = useCurrentProfileData()
  owner.addData(makeTestProfile(0))
  // Every other cell, from the same first one on.
  const { range, amplitudeBeam1, ...rest } = makeTestProfile(1000)
  const coarse = (values: ArrayLike<number>) => Array.from(values).filter((_, cell) => cell % 2 === 0)
  owner.addData({ ...rest, range: coarse(range), amplitudeBeam1: coarse(amplitudeBeam1) })
  expect([...owner.atRangeDataset.getColumn('beam1')!]).toEqual([10, 1010])
  // The heatmap keeps the 20 rows of the first profile. Row 10 is at 6 m, which `fitToRows` finds
  // in cell (6 - 1) / 1 = 5 of the coarse profile, whose value is 1010.
  const [, column] = owner.heatMapDataset.readBack().data.beam1 as Float32Array[]
  expect([column.length, column[0], column[10]]).toEqual([20, 1000, 1010])
})

test('a zoomed value range is put back by any limit, and by nothing else', async () => {
  const state = ref({ ...defaultCurrentProfileDashboardState })
  const { velocityValueRange } = useCurrentProfileValueRanges(state)
  velocityValueRange.value = { start: -1, end: 1 }
  // The object is new but its limits are not, so the watched JSON stays equal and the zoom
  // survives.
  state.value = { ...state.value, showHeatmap: true }
  await nextTick()
  expect(velocityValueRange.value.end).toBe(1)
  state.value.speedMax = 3
  await nextTick()
  expect(velocityValueRange.value).toEqual({ start: -6, end: 6 })
})

test('direction counts from East towards North, and exists only in ENU', () => {
  // The last pair points about 6e-8 degrees below East. In 32 bits that rounds to 360, which the
  // remainder turns into 0.
  expect(getSpeedAndDirectionSafe([1, -1, 0, NaN, 1], [1, 0, -1, 0, -1e-9], 'ENU')).toEqual({
    speed: Float32Array.of(Math.SQRT2, 1, 1, NaN, 1),
    direction: Float32Array.of(45, 180, 270, NaN, 0),
  })
  expect(getSpeedAndDirectionSafe([1], [1], 'XYZ')).toEqual({
    speed: Float32Array.of(NaN),
    direction: Float32Array.of(NaN),
  })
  expect(getSpeedAndDirectionSafe([1], [1, 2], 'ENU')).toBeUndefined()
})

test('other coordinate systems switch speed and direction off, and say so once', () => {
  const state = { showSpeed: true, showDirection: false }
  const report = vi.fn()
  // The first BEAM clears both flags; with nothing left to switch off, the second returns before
  // it reports.
  for (const system of ['ENU', 'BEAM', 'BEAM']) disableSpeedAndDirection(state, system, () => 'Not supported', report)
  expect([state.showSpeed, report.mock.calls]).toEqual([false, [['Not supported (BEAM)']]])
})
