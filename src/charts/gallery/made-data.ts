/*
 * Makes up samples, so that charts have something to draw without a live source. A maker such as
 * `makeSpectrum` or `makeProfile` turns a time in milliseconds into one sample; `useStream` calls
 * it for a batch of past times at once, then on a timer. The spectra share a frequency array and a
 * noise table that are filled when the module loads.
 */
import { onBeforeUnmount, ref, shallowRef } from 'vue'
import type { CurrentProfileSample } from '../dashboards/current-profile/current-profile-state'
import { getSpeedAndDirectionSafe } from '../dashboards/current-profile/speed-and-direction'
import type { SpectrumSample } from '../dashboards/spectrum/spectrum-state'
import { XYDataSet } from '../data/xy-data-set'

/**
 * The sum of two random numbers favours the middle: `noise(7)` stays within 7 of zero and is
 * mostly near it.
 */
export const noise = (size: number) => (Math.random() + Math.random() - 1) * size

export function fill(length: number, valueAt: (index: number) => number): Float32Array {
  const values = new Float32Array(length)
  for (let i = 0; i < length; i++) values[i] = valueAt(i)
  return values
}

export function dataSetOf(columns: Record<string, ArrayLike<number>>): XYDataSet {
  // Only these two integer types keep their storage; a `Float32Array` or a plain array is stored
  // as 64-bit floats.
  const storageOf = (values: ArrayLike<number>) =>
    values instanceof Uint8Array ? Uint8Array : values instanceof Uint32Array ? Uint32Array : Float64Array
  const schema = Object.entries(columns).map(([key, values]) => [key, { storage: storageOf(values) }])
  const dataset = new XYDataSet({ schema: Object.fromEntries(schema) })
  dataset.setSamples(columns)
  return dataset
}

/** Samples at a steady rate, after a batch of the past minute (`?history=` gives other seconds). */
export function useStream<Sample>(rateHz: number, make: (time: number) => Sample) {
  const seconds = Number(new URLSearchParams(location.search).get('history') ?? 60)
  const count = Math.ceil(seconds * rateHz)
  const now = Date.now()
  // Oldest first and ending at now: at 4 Hz, 60 seconds make 240 samples, from 59,750 ms ago to 0.
  const multipleData = Array.from({ length: count }, (_, i) => make(now - ((count - 1 - i) * 1000) / rateHz))
  const data = shallowRef<Sample>()
  const isPaused = ref(false)
  // Ticks during a pause are lost, not made up for afterwards.
  const timer = setInterval(() => isPaused.value || (data.value = make(Date.now())), 1000 / rateHz)
  // Ties the timer to the calling component, so `useStream` has to be called in its setup.
  onBeforeUnmount(() => clearInterval(timer))
  return { data, multipleData, isPaused }
}

const binCount = 2048
const frequency = fill(binCount, bin => 200 + bin * 0.5)
/**
 * Four spectra long, so that a slice may start anywhere in the first three: 6143 + 2047 is still
 * inside its 8192 values.
 */
const noiseTable = fill(binCount * 4, () => noise(7))

/** A noise floor, a broad hump, a steady tone and one that wanders. */
export function makeSpectrum(ts: number): SpectrumSample {
  const wandering = 1400 + 300 * Math.sin(ts / 9000)
  // 1 at the centre and a half at `width` bins to either side.
  const peak = (bin: number, at: number, width: number) => 1 / (1 + ((bin - at) / width) ** 2)
  const amplitudes = [0, 1, 2].map(beam => {
    const from = Math.floor(Math.random() * binCount * 3)
    return fill(binCount, bin => {
      const tones = 30 * peak(bin, 900, 260) + 45 * peak(bin, 400, 5) + 50 * peak(bin, wandering, 14)
      return beam * 9 - 15 + tones + noiseTable[from + bin]
    })
  })
  return { ts, frequency, amplitudes }
}

// `?cells=` gives another number of them over the same depth.
const cellCount = Number(new URLSearchParams(location.search).get('cells') ?? 128)
/**
 * With 128 cells they lie 0.25 m apart, from 0.5 to 32.25 m, which takes in the bottom.
 */
const range = Float64Array.from({ length: cellCount }, (_, cell) => 0.5 + (cell * 32) / cellCount)

/** A tide that turns with depth, over a bottom at 28 m. */
export function makeProfile(ts: number): CurrentProfileSample {
  const cells = (valueAt: (metres: number) => number) => fill(range.length, cell => valueAt(range[cell]))
  const phase = ts / 7000
  // The exponential adds 55 at 28 m, but only about 20 a metre away.
  const amplitude = (beam: number) => cells(m => 85 - beam * 4 - m * 1.7 + 55 * Math.exp(-((m - 28) ** 2)) + noise(3))
  const correlation = (beam: number) => cells(m => Math.min(100, 99 - beam * 3 - (m / 6) ** 2.3 + noise(4)))
  const east = cells(m => 3 * Math.sin(phase + m / 9) + noise(0.4))
  const north = cells(m => 1 + 2 * Math.cos(phase + m / 14) + noise(0.4))
  return {
    ts,
    range,
    coordinateSystem: 'ENU',
    amplitudeBeam1: amplitude(0),
    amplitudeBeam2: amplitude(1),
    amplitudeBeam3: amplitude(2),
    correlationBeam1: correlation(0),
    correlationBeam2: correlation(1),
    correlationBeam3: correlation(2),
    velocityBeam1: east,
    velocityBeam2: north,
    velocityBeam3: cells(() => noise(0.3)),
    ...getSpeedAndDirectionSafe(east, north, 'ENU'),
  }
}
