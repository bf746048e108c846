import { MatrixDataSet } from '../data/matrix-data-set'
import { countBelow, nearestIndex } from '../data/search'
import { XYDataSet } from '../data/xy-data-set'

/** One moment of a stream: per beam, one value for each bin of the axis. */
export interface BeamSample {
  ts: number
  axis: Float64Array
  beams: Float32Array[]
}

/** So that the newest sample's lag and the column at the window's edge never show as a gap. */
const spanMarginMs = 10_000
/**
 * Where it costs little, more than the visible span is kept, for a user who lengthens it. By count, not by age: an
 * instrument may measure once in ten minutes. It holds all that a page hands over when it opens.
 */
const spare = { count: 10_000, bytes: 32 * 2 ** 20 }
/** Whatever the span: a short picture is better than a window that dies. */
const mostBytes = 512 * 2 ** 20
/** What a sample weighs besides its values. */
const overheadBytes = 600

/**
 * What a dashboard remembers of a stream, in time order and of bounded size. The heatmap's data set shares the
 * samples' arrays; the time series is kept up sample by sample.
 */
export class BeamHistory {
  readonly heatMapDataset: MatrixDataSet
  /** `ts`, and per beam the values at the cursor. */
  readonly atRangeDataset: XYDataSet
  readonly #beamKeys: readonly string[]
  readonly #samples: BeamSample[] = []
  readonly #times: number[] = []
  /** Of the first sample: the heatmap has its rows. */
  #firstAxis?: BeamSample['axis']
  /** Where on the axis the time series was read. */
  #cursor?: number
  #pausedAt?: number

  constructor(beamKeys: readonly string[]) {
    this.#beamKeys = beamKeys
    const matrices = perBeam(beamKeys, () => ({ type: 'matrix' as const }))
    this.heatMapDataset = new MatrixDataSet({ schema: { x: { type: 'array' }, ...matrices } })
    this.atRangeDataset = createBeamDataSet('ts', beamKeys)
  }

  get newest(): BeamSample | undefined {
    return this.#samples.at(-1)
  }

  get oldest(): BeamSample | undefined {
    return this.#samples[0]
  }

  /** The earlier of two that are equally near. */
  nearestTo(time: number): BeamSample | undefined {
    return this.#samples[nearestIndex(this.#times, time)]
  }

  /** A sample that is older than stored ones replaces those: the instrument's clock was set back. */
  add(samples: readonly BeamSample[], view: { cursor: number; spanMs: number; isPaused: boolean }): void {
    this.#pausedAt = view.isPaused ? (this.#pausedAt ?? this.newest?.ts) : undefined
    let hasRewound = false
    for (const sample of samples) {
      if (sample.ts < this.#times[this.#times.length - 1]) {
        this.#samples.length = this.#times.length = countBelow(this.#times, sample.ts)
        hasRewound = true
      }
      this.#samples.push(sample)
      this.#times.push(sample.ts)
    }

    if (hasRewound) this.heatMapDataset.setSamples(this.#toColumns(this.#samples))
    else this.heatMapDataset.appendSamples(this.#toColumns(samples))
    const isWhole = hasRewound || view.cursor !== this.#cursor
    if (isWhole) this.atRangeDataset.setSamples(this.#toSeries(this.#samples, view.cursor))
    else this.atRangeDataset.appendSamples(this.#toSeries(samples, view.cursor))
    this.#cursor = view.cursor
    this.#dropOld(view.spanMs)
  }

  #dropOld(spanMs: number) {
    const { newest } = this
    if (!newest) return
    const bytes = overheadBytes + newest.beams.reduce((sum, beam) => sum + beam.byteLength, 0)
    const beyond = (budget: number) => this.#samples.length - Math.ceil(budget / bytes)
    // The sample before the window leads the line into it.
    const unseen = countBelow(this.#times, (this.#pausedAt ?? newest.ts) - Math.abs(spanMs || 0) - spanMarginMs) - 1
    const unwanted = Math.max(this.#samples.length - spare.count, beyond(spare.bytes))
    const count = Math.max(Math.min(unseen, unwanted), beyond(mostBytes))
    if (count <= 0) return
    this.#samples.splice(0, count)
    this.#times.splice(0, count)
    this.heatMapDataset.dropOldest(count)
    this.atRangeDataset.dropOldest(count)
  }

  #toColumns(samples: readonly BeamSample[]) {
    const rows = (this.#firstAxis ??= samples[0].axis)
    const cells = (beam: number) => samples.map(s => (s.axis === rows ? s.beams[beam] : fitToRows(s, beam, rows)))
    return { x: samples.map(s => s.ts), ...perBeam(this.#beamKeys, cells) }
  }

  #toSeries(samples: readonly BeamSample[], cursor: number) {
    const bins = samples.map(s => nearestIndex(s.axis, cursor))
    const values = (beam: number) => samples.map((s, i) => s.beams[beam][bins[i]] ?? NaN)
    return { ts: samples.map(s => s.ts), ...perBeam(this.#beamKeys, values) }
  }
}

/** The values of a sample with other bins, each at its own distance. */
function fitToRows({ axis, beams }: BeamSample, beam: number, rows: BeamSample['axis']): Float32Array {
  const step = stepOfAxis(axis)
  return Float32Array.from(rows, at => beams[beam][Math.round((at - axis[0]) / step)] ?? NaN)
}

export function perBeam<T>(beamKeys: readonly string[], make: (beam: number) => T): Record<string, T> {
  return Object.fromEntries(beamKeys.map((key, beam) => [key, make(beam)]))
}

export function createBeamDataSet(axisKey: string, beamKeys: readonly string[]): XYDataSet {
  const beams = perBeam(beamKeys, () => ({ storage: Float32Array }))
  return new XYDataSet({ schema: { [axisKey]: { pattern: 'progressive' }, ...beams } })
}

/** A copy; beyond the end of the values there is NaN. */
export function copyBeam(values: ArrayLike<number> | undefined, length: number): Float32Array {
  if (values?.length === length) return new Float32Array(values)
  return Float32Array.from({ length }, (_, bin) => values?.[bin] ?? NaN)
}

/** The axis hardly ever changes: samples share one copy of it. */
export function isSameAxis(stored: BeamSample['axis'], given: ArrayLike<number>): boolean {
  const last = stored.length - 1
  return stored.length === given.length && stored[0] === given[0] && stored[last] === given[last]
}

/** 1 for an axis of fewer than two bins. */
export function stepOfAxis(axis: ArrayLike<number>): number {
  return axis.length < 2 ? 1 : axis[1] - axis[0]
}
