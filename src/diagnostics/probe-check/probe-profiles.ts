import { XYDataSet } from '@/charts/data/xy-data-set'
import type { Df8Record } from '@/live/records/records'

export const probeBeams = [1, 2, 3] as const

/**
 * The rows of the probe-check chart: the range `x` in mm, the newest amplitudes `beam1` to `beam3` and their means since
 * the last reset, `average1` to `average3`. A missing sample leaves a gap in its line, and its mean as it was.
 */
export function createProbeProfiles() {
  const columns = probeBeams.flatMap(beam => [`beam${beam}`, `average${beam}`])
  const dataset = new XYDataSet({
    schema: { x: { pattern: 'progressive' }, ...Object.fromEntries(columns.map(name => [name, {}])) },
  })
  let means: RunningMean[] = []

  /** Passes over a record without a profile for each beam. */
  function add({ probeAmplitude = [], blanking, sampleDistance }: Df8Record['probeCheckData']): void {
    if (probeAmplitude.length < probeBeams.length || blanking === undefined || sampleDistance === undefined) return
    const { length } = probeAmplitude[0]
    if (means[0]?.values.length !== length) means = probeBeams.map(() => createRunningMean(length))

    const rows: Record<string, Float64Array> = {
      x: Float64Array.from({ length }, (_, index) => (blanking + index * sampleDistance) * 1000),
    }
    for (const [index, beam] of probeBeams.entries()) {
      const amplitudes = Float64Array.from(probeAmplitude[index], value => (Number.isFinite(value) ? value : NaN))
      means[index].add(amplitudes)
      rows[`beam${beam}`] = amplitudes
      rows[`average${beam}`] = means[index].values
    }
    if (dataset.getSampleCount() === length) dataset.writeSamples(rows)
    else dataset.setSamples(rows)
  }

  function resetAverages(): void {
    means = []
    const rows = dataset.readBack().data
    for (const beam of probeBeams) rows[`average${beam}`] = new Float64Array(rows.x.length).fill(NaN)
    dataset.writeSamples(rows)
  }

  return { dataset, add, resetAverages }
}

type RunningMean = ReturnType<typeof createRunningMean>

function createRunningMean(length: number) {
  const values = new Float64Array(length).fill(NaN)
  const counts = new Uint32Array(length)
  return {
    values,
    add(profile: Float64Array): void {
      profile.forEach((value, index) => {
        if (Number.isNaN(value)) return
        const count = ++counts[index]
        values[index] = count === 1 ? value : values[index] + (value - values[index]) / count
      })
    },
  }
}
