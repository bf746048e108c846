/*
 * Builds the payload of a wave record as one buffer and hands it to `frame`: a 48-byte head, two
 * padded parameter blocks, then three spectra. The measurement supplies clock, counter, pressure
 * and current, while the wave figures are constants. Energy, Fourier and directional values are
 * laid out over one list of frequencies, so their lengths follow from `bins` together.
 */
import { frame, writeClock, writeFloats } from './frame'
import type { Measurement } from './writers'

const first = 0.02
const step = 0.01

/** The result of one wave burst: parameters, swell and sea bands, energy, Fourier and directional spectra. */
export function writeWaves({ family, serialNumber, counter, sea }: Measurement, bins = 98): Buffer {
  const frequencies = Array.from({ length: bins }, (_, bin) => first + step * bin)
  // A bell on a floor of 20: bin 10 lies at 0.02 + 10 * 0.01 = 0.12 and so holds the highest
  // value, 9020.
  const energy = frequencies.map(frequency => 9000 * Math.exp(-(((frequency - 0.12) / 0.03) ** 2)) + 20)
  const head = Buffer.alloc(48)
  head.set([1, 48, 0b11111])
  head.writeUInt32LE(serialNumber, 4)
  writeClock(head, 8, sea.time)
  head.writeUInt16LE(counter, 16)
  head.set([3, family === 'ondrel2' ? 1 : 4, 1], 26)
  writeFloats(head, 34, [0.49, 1.8])
  head.writeUInt16LE(128, 42)
  head.write('1.04', 44)

  const direction = 285
  const current = sea.current(10)
  const parameters = [1.12, 1.08, 1.4, 1.9, 0.7, 6.9, 8.3, 6.2, 7.6, 8.1, 8.8, 7.3, direction, 24, direction + 2, 0.9]
  const means = [sea.pressure, Math.hypot(...current), 80, sea.pressure]
  const swell = [0.02, 0.1, 0.6, 10.4, 10.9, direction, direction, 18]
  const swellAndSea = [...pad(swell, 13), ...pad([0.1, 0.49, 0.9, 6.1, 7.4, direction + 6, direction + 5, 28], 13)]
  const fourier = [0.6, -0.4, 0.3, -0.2].flatMap(value => frequencies.map(() => value))
  const directions = [direction, 24].flatMap(value => frequencies.map(() => value))
  const blocks = [pad([...parameters, ...means], 25), swellAndSea].map(toFloats)
  return frame(
    0x30,
    family,
    Buffer.concat([head, ...blocks, ...[energy, fourier, directions].map(values => writeSpectrum(values, bins))]),
  )
}

function writeSpectrum(values: number[], bins: number) {
  const header = Buffer.alloc(36)
  writeFloats(header, 0, [first, first + step * (bins - 1), step])
  // Counts frequencies, not values: with 98 bins the Fourier block says 98 here although 4 * 98
  // values follow.
  header.writeUInt16LE(bins, 12)
  return Buffer.concat([header, toFloats(values)])
}

/**
 * The zeros go to the end; more values than `length` would make the array length negative and
 * throw.
 */
const pad = (values: number[], length: number) => [...values, ...Array<number>(length - values.length).fill(0)]

function toFloats(values: number[]) {
  const data = Buffer.alloc(4 * values.length)
  writeFloats(data, 0, values)
  return data
}
