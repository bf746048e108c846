import { frame, writeFloats } from './frame'
import { flutter } from './sea'
import { writeSensorHead, type Measurement } from './writers'

interface Band {
  /** Its middle: the instrument's own frequency. */
  kiloHertz: number
  /** As the settings name it. */
  width: string
  bins: number
}

/** As parts of the instrument's frequency. */
const widths: Partial<Record<string, number>> = { NARROW: 0.125, MEDIUM: 0.25, BROAD: 0.5, ULTRA: 1, FULL: 2 }

/** Lines of a power supply nearby: their places as multiples of the instrument's frequency, their heights in dB. */
const interference = [
  [0.82, 14],
  [0.97, 12],
  [1.035, 22],
  [1.16, 18],
]

/** What each beam hears while it doesn't transmit: noise, shaped by the transducer's resonance, and some interference. */
export function writeSpectrum(measurement: Measurement, { kiloHertz, width, bins }: Band): Buffer {
  const { family, beams, counter, sea } = measurement
  const span = widths[width] ?? 0.5
  const data = Buffer.concat([writeSensorHead(measurement, 0x800f), Buffer.alloc(64 + beams * bins * 2)])
  data.writeUInt16LE((beams << 13) | bins, 30)
  writeFloats(data, 76, [1000 * kiloHertz * (1 - span / 2), (1000 * kiloHertz * span) / bins])
  const load = 0.8 + 0.2 * Math.sin(sea.time.getTime() / 3000)
  for (let bin = 0; bin < bins; bin++) {
    const frequency = 1 + span * (bin / bins - 0.5)
    const peak = (centre: number, halfWidth: number) => Math.exp(-(((frequency - centre) / halfWidth) ** 2))
    let level = 8 + 20 * peak(1, 0.08)
    for (const [centre, height] of interference) level += load * height * peak(centre, span / 250)
    for (let beam = 0; beam < beams; beam++) {
      const at = beam * bins + bin
      const noise = 2.5 * flutter(counter * beams * bins + at)
      data.writeInt16LE(Math.round(100 * (level + 1.5 * beam + noise)), 140 + 2 * at)
    }
  }
  return frame(0x20, family, data)
}
