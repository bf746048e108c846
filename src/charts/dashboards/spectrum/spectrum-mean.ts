import type { BeamSample } from '../beam-history'

/**
 * The mean of spectra that come and go. Each bin counts its own finite values: a missing one, which is minus infinity,
 * would otherwise leave NaN behind for good.
 */
export class SpectrumMean {
  readonly #beams: { sums: Float64Array; counts: Float64Array; means: Float32Array }[]

  constructor(beamCount: number, binCount: number) {
    this.#beams = Array.from({ length: beamCount }, () => ({
      sums: new Float64Array(binCount),
      counts: new Float64Array(binCount),
      means: new Float32Array(binCount),
    }))
  }

  add(sample: BeamSample): void {
    this.#count(sample, 1)
  }

  remove(sample: BeamSample): void {
    this.#count(sample, -1)
  }

  /** Good until the next call. A bin without values is NaN. */
  meansOf(beam: number): Float32Array {
    const { sums, counts, means } = this.#beams[beam]
    for (let bin = 0; bin < means.length; bin++) means[bin] = counts[bin] > 0 ? sums[bin] / counts[bin] : NaN
    return means
  }

  #count(sample: BeamSample, weight: 1 | -1) {
    this.#beams.forEach(({ sums, counts }, beam) => {
      const values = sample.beams[beam]
      for (let bin = 0; bin < sums.length; bin++) {
        if (!Number.isFinite(values[bin])) continue
        sums[bin] += weight * values[bin]
        counts[bin] += weight
      }
    })
  }
}

const windowMs = 60_000
/** Far more than any instrument sends in a minute: for a clock that stands still. */
const mostMembers = 10_000

/** The mean of the last 60 seconds. */
export class WindowMean extends SpectrumMean {
  readonly #members: BeamSample[] = []

  override add(sample: BeamSample): void {
    const members = this.#members
    // As in the history, a spectrum from the past replaces all from its time on.
    if (members[members.length - 1]?.ts > sample.ts) {
      while (members[members.length - 1]?.ts >= sample.ts) this.remove(members.pop()!)
    }
    while (members.length >= mostMembers || members[0]?.ts < sample.ts - windowMs) this.remove(members.shift()!)
    members.push(sample)
    super.add(sample)
  }
}
