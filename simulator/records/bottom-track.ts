import { frame, writeClock, writeFloats } from './frame'
import type { Measurement } from './writers'

/** Bottom track (id 0x1b) or water track (id 0x1d) of a DVL over a flat bottom, moving slowly ahead. */
export function writeBottomTrack(id: 0x1b | 0x1d, { family, serialNumber, sea }: Measurement): Buffer {
  const data = Buffer.alloc(212)
  data.set([3, 36])
  data.writeUInt32LE(serialNumber, 2)
  writeClock(data, 6, sea.time)
  data.writeUInt16LE(4, 14)
  // Everything valid, woken by power.
  data.writeUInt32LE(0x100fffff, 20)
  const ahead = 1.2 + sea.current(5)[0] / 10
  const along = 0.3 * ahead
  const four = (value: number) => [value, value, value, value]
  writeFloats(data, 24, [sea.soundSpeed, sea.temperature, sea.pressure / 10, along, -along, -along, along])
  writeFloats(data, 52, [...four(18.4), ...four(0.002), ...four(-0.03), ...four(-0.01), ...four(0.02)])
  writeFloats(data, 132, [ahead, 0.02, 0.01, 0.01, ...four(0.003), ...four(-0.03), ...four(-0.01), ...four(0.02)])
  return frame(id, family, data)
}
