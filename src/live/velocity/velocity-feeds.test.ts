// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { nextTick, shallowRef } from 'vue'
import { collectNotifications } from '@/instruments/logging/test-notifications'
import type { LiveInstrument } from '@/instruments/objects/class-lookup'
import { toColumns, type StoredRecord } from '@/instruments/objects/record-ring-buffer'
import { buildEchoSample } from '../echo/echo-samples'
import type { Df8Record, ProfileRecord } from '../records/records'
import { useWhilePlaying } from '../store/pause-and-redraw'
import { useTestInstrumentStore } from '../store/test-instrument-store'
import { setUp } from '../test-bench'
import { useProfileFeed } from './velocity-feeds'
import { buildDf3VelocitySample, createRangeAxisCache } from './velocity-samples'

const beams = [
  [0, 1],
  [2, 0],
]
const profile = (time: number, coordinateSystem = 'ENU', numberOfCells = 2, id = 22) =>
  ({
    id,
    dateTime: new Date(time),
    beamsCoordsCells: { numberOfBeams: 2, numberOfCells, coordinateSystem },
    blanking: 0.5,
    cellSize: 2,
    amplitudeData: beams,
    correlationData: beams,
    velocityData: beams,
  }) as unknown as ProfileRecord

/** A velocity tab, opened when the store holds records of these times and has published one of them. */
function openTab(times: number[], published: number, isPaused = false) {
  const held = times.map(time => profile(time))
  const latest = shallowRef(profile(published))
  const instrument = { type: 'veyra', data: { readRaw: () => toColumns(held as unknown as StoredRecord[]) } }
  return setUp(() => {
    const store = useTestInstrumentStore()
    if (isPaused) store.togglePaused()
    const feed = useProfileFeed('VelocityDataV3', {
      instrument: instrument as unknown as LiveInstrument,
      shown: useWhilePlaying(latest),
      state: store.velocityDf3PageState,
      t: key => key,
    })
    return {
      store,
      async arrive(...records: ProfileRecord[]) {
        for (const record of records) {
          held.push((latest.value = record))
          await nextTick()
        }
      },
      handedOver: () => [feed.multipleSamples.value?.map(({ ts }) => ts), feed.currentSample.value?.ts],
    }
  })
}

test('the dashboard gets every record once: the history, single samples, and those of a pause', async () => {
  const { store, arrive, handedOver } = openTab([1, 2, 3], 2)
  expect(handedOver()).toEqual([[1, 2, 3], undefined])
  await arrive(profile(4))
  store.togglePaused()
  await arrive(profile(5), profile(6), profile(7))
  expect(handedOver()).toEqual([[1, 2, 3], 4])
  store.togglePaused()
  await nextTick()
  expect(handedOver()).toEqual([[5, 6, 7], undefined])
  await arrive(profile(8))
  expect(handedOver()).toEqual([[5, 6, 7], 8])
  store.resetDashboards()
  await expect.poll(handedOver).toEqual([[1, 2, 3, 4, 5, 6, 7, 8], undefined])
})

test('a tab that is opened during a pause fills the rest of it', async () => {
  const { store, arrive, handedOver } = openTab([1], 1, true)
  await arrive(profile(2), profile(3))
  store.togglePaused()
  await nextTick()
  expect(handedOver()).toEqual([[2, 3], undefined])
})

test('of averages and bursts only one kind is drawn, and bursts before averages', async () => {
  const { arrive, handedOver } = openTab([1], 1)
  const burst = (time: number) => profile(time, 'BEAM', 2, 21)
  await arrive(burst(2), profile(3), burst(4))
  expect(handedOver()).toEqual([[2], 4])
})

test('views that the records can not fill are switched off, with one notice', async () => {
  const told = collectNotifications()
  const { store, arrive } = openTab([1], 1)
  Object.assign(store.velocityDf3PageState, { showSpeed: true, showProfile: true })
  await arrive(profile(2, 'XYZ'), profile(3, 'XYZ', 1))
  expect(store.velocityDf3PageState).toMatchObject({ showSpeed: false, showProfile: false })
  expect(told).toEqual(['DfCommon.Velocity.speedAndDirectionNotSupported (XYZ)'])
})

test('the sample of a two-beam profile', () => {
  const { getRangeAxis } = createRangeAxisCache()
  const sample = buildDf3VelocitySample(profile(5), getRangeAxis)
  expect(sample).toMatchObject({
    ts: 5,
    range: Float64Array.of(0.5, 2.5),
    velocityBeam3: Float32Array.of(2, 0),
    speed: Float32Array.of(2, 1),
    direction: Float32Array.of(90, 0),
  })
  expect(buildDf3VelocitySample(profile(6), getRangeAxis)?.range).toBe(sample?.range)
  expect(buildDf3VelocitySample({ ...profile(6), cellSize: 1 }, getRangeAxis)?.range[1]).toBe(1.5)
  expect(buildDf3VelocitySample(profile(7, 'ENU', 0), getRangeAxis)).toBeUndefined()
})

test('an echo lies over its distance in millimetres', () => {
  const batch = {
    dateTime: [new Date(5)],
    includedData: [{ echosounderIncluded: true } as Df8Record['includedData']],
    echosounderData: [{ blanking: 0.5, binSize: 0.25, echoAmplitude: [[1, 2, 3]] }],
  }
  expect(buildEchoSample(batch, 0, createRangeAxisCache().getRangeAxis)).toEqual({
    ts: 5,
    frequency: Float64Array.of(500, 750, 1000),
    amplitudes: [Float32Array.of(1, 2, 3)],
  })
})
