// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest'
import { createLiveDataStore } from '@/instruments/objects/live-data-store'
import { RecordRingBuffer } from '@/instruments/objects/record-ring-buffer'
import { setUp } from '@/live/test-bench'
import { SpectrumDataV3 } from '@/records/orvex/spectrum-data-v3'
import { lookAtSea } from '../../../simulator/records/sea'
import { writeSpectrum } from '../../../simulator/records/spectrum'
import { useDiagnosticsStore } from '../store/diagnostics-store'
import { useSpectrumFeed } from './spectrum-feed'

const startMs = Date.UTC(2025, 0, 1)
const instrument = { family: 'welm2', serialNumber: 1, beams: 2, cells: 1, cellSize: 1, blanking: 0.1 }

test('draws each spectrum once: those held at first, the newest, and those of a pause', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const data = createLiveDataStore([new RecordRingBuffer('SpectrumDataV3', 100)], 50)
  async function receive(...seconds: number[]) {
    for (const second of seconds) {
      // The counter and the time both follow from `second`, so the expected lists below can name
      // the seconds.
      const measurement = { ...instrument, counter: second, sea: lookAtSea(new Date(startMs + 1000 * second)) }
      data.addData(new SpectrumDataV3(writeSpectrum(measurement, { kiloHertz: 512, width: 'FULL', bins: 512 })))
    }
    await vi.advanceTimersByTimeAsync(50)
  }
  const feed = setUp(() => useSpectrumFeed({ data, type: 'welm2' }, key => key))
  const store = useDiagnosticsStore()
  const secondOf = (sample?: { ts: number }) => sample && (sample.ts - startMs) / 1000
  const readFeed = () => [feed.multipleSamples.value?.map(secondOf), secondOf(feed.currentSample.value)]
  // Toggling turns 'play' into 'pause' but 'stop' into 'play', so the status has to be 'play'
  // before the first toggle.
  store.$patch({ dataStreamStatus: 'play', isLookingForData: true })
  data.start()

  await receive(1, 2, 3)
  // The first three come as one batch, with no current sample beside it.
  expect([...readFeed(), store.isLookingForData]).toEqual([[1, 2, 3], undefined, false])
  expect(store.spectrumPageState).toMatchObject({ minFrequency: 0, maxFrequency: 1024 })
  await receive(4)
  // A later spectrum becomes the current sample and leaves the batch as it was.
  expect(readFeed()).toEqual([[1, 2, 3], 4])
  const { frequency, amplitudes } = feed.currentSample.value!
  // The axis holds where each bin starts: the last is 511 * 2 = 1022 kHz, one step below the
  // maximum of 1024.
  expect([frequency[511], amplitudes.map(beam => beam.length)]).toEqual([1022, [512, 512]])

  // The page's status and the data store pause separately, so both are switched together.
  const togglePaused = () => [store.togglePaused(), data.togglePause()]
  togglePaused()
  await receive(5, 6)
  togglePaused()
  await receive(7)
  // 5 and 6 came during the pause and 7 after it. They arrive as a new batch, which clears the
  // current sample.
  expect(readFeed()).toEqual([[5, 6, 7], undefined])
})
