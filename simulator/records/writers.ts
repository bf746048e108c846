/*
 * Turns a `Measurement`, or a plain text, into binary records that `frame` completes. The writers
 * of data format 3 start from the head that `writeSensorHead` makes and then put in the fields
 * that depend on the record, so the head has to come first. Velocity profiles of both formats get
 * their cells from `writeCells`. Noise comes from `flutter` with seeds made of the counter and the
 * cell, so the same measurement gives the same noise again.
 */
import { flutter, type Sea } from './sea'
import { frame, writeClock, writeFloats } from './frame'

/** What the writers need to know of the instrument. */
export interface Measurement {
  family: string
  serialNumber: number
  counter: number
  sea: Sea
  beams: number
  cells: number
  /** Metres. */
  cellSize: number
  /**
   * Metres too, although the records of data format 3 hold it in centimetres.
   */
  blanking: number
}

/**
 * The place in this list is the code written to the record, so the order matters; a name outside
 * it would give -1.
 */
const coordinateSystems = ['ENU', 'XYZ', 'BEAM']

/** Text, as an instrument's configuration at the start of its data. */
export const writeText = (family: string, text: string) => frame(0xa0, family, Buffer.from(text))

/** Averaged current profile, data format 7. */
export function writeAverageProfile(measurement: Measurement, coordinates = 'ENU'): Buffer {
  const { family, serialNumber, sea, beams, cells, cellSize, blanking } = measurement
  // Behind the 160-byte head a cell takes four bytes per beam (two for velocity, one each for
  // amplitude and correlation) and one byte more, filled at the end.
  const data = Buffer.alloc(160 + cells * (beams * 4 + 1))
  data.set([1, family === 'welm2' ? 0x40 : 0x30])
  data.writeUInt16LE(160, 2)
  // The number of beams stands twice, in four bits each: 4 beams give 0x440f. From 16 on it would
  // run into the neighbouring bits.
  data.writeUInt32LE(0x0f | (beams << 8) | (beams << 12), 4)
  data.writeUInt32LE(0b1111, 8)
  data.writeUInt32LE(0xffffffff, 12)
  data.writeUInt32LE(0x03, 16)
  data.writeUInt32LE(serialNumber, 20)
  writeClock(data, 24, sea.time)
  writeFloats(data, 32, [sea.soundSpeed, sea.temperature, sea.pressure, sea.pressure + 10.1])
  writeFloats(data, 48, [sea.heading, sea.pitch, sea.roll, 0.1, 0.4, 0.3, 0.3])
  data.set([beams, coordinateSystems.indexOf(coordinates)], 76)
  data.writeUInt16LE(cells, 78)
  writeFloats(data, 80, [cellSize, blanking, sea.batteryVoltage, sea.temperature, sea.temperature, sea.temperature + 1])
  writeFloats(data, 104, [...magnetometer(sea), ...accelerometer(sea)])
  writeFloats(data, 128, [2.5, 0.001, 0])
  data.writeUInt32LE((0x01 | (3 << 16) | (1 << 20) | (4 << 24) | (3 << 28)) >>> 0, 144)
  const [east, north] = sea.current(cellSize * cells * 0.5)
  // East comes first, so the angle runs clockwise from north; a current due west gives -90, and
  // adding 360 before the remainder makes it 270.
  writeFloats(data, 148, [Math.hypot(east, north), ((Math.atan2(east, north) * 180) / Math.PI + 360) % 360])
  data.writeUInt16LE(30, 156)
  data.writeUInt16LE(50, 158)
  const end = writeCells(data, 160, measurement, 1000)
  data.fill(98, end, end + cells)
  return frame(0x26, family, data)
}

/** Velocity of one burst sample (id 0x15) or average (id 0x16), data format 3. */
export function writeVelocity(id: 0x15 | 0x16, measurement: Measurement, coordinates = 'BEAM'): Buffer {
  const { family, beams, cells } = measurement
  const data = Buffer.concat([writeSensorHead(measurement, 0xef), Buffer.alloc(beams * cells * 4)])
  // Cells fill the low 10 bits, then come 2 bits of coordinates and 4 of beams: 4 beams, BEAM and
  // 20 cells give 0x4814. More than 1023 cells would spill into the coordinates.
  data.writeUInt16LE((beams << 12) | (coordinateSystems.indexOf(coordinates) << 10) | cells, 30)
  writeCells(data, 76, measurement, 1000)
  return frame(id, family, data)
}

/** Echo amplitude over the range, with a scattering layer and the surface. */
export function writeEcho(measurement: Measurement, kiloHertz: number): Buffer {
  const { family, cells, counter } = measurement
  const data = Buffer.concat([writeSensorHead(measurement, 0x080f), Buffer.alloc(cells * 2)])
  data.writeUInt16LE(cells, 30)
  // Replaces the value that `writeSensorHead` has put there.
  data.writeUInt16LE(kiloHertz * 10, 52)
  for (let cell = 0; cell < cells; cell++) {
    // Of 100 cells, cell 40 gets the full 15, and the surface adds 35 from cell 91 on.
    const layer = 15 * Math.exp(-(((cell - cells * 0.4) / (cells * 0.05)) ** 2))
    const surface = cell > cells * 0.9 ? 35 : 0
    const level = 60 - 20 * Math.log10(1 + cell / 10) + layer + surface + flutter(counter * cells + cell)
    data.writeInt16LE(Math.round(level * 100), 76 + 2 * cell)
  }
  return frame(0x1c, family, data)
}

/** The 76 bytes that every record of data format 3 begins with. */
export function writeSensorHead(measurement: Measurement, configuration: number): Buffer {
  const { serialNumber, counter, sea, cellSize, blanking } = measurement
  // Bytes 30 and 31 stay zero here: the callers put their own count of cells or bins there, after
  // `Buffer.concat` has copied the head.
  const data = Buffer.alloc(76)
  data.set([3, 76])
  data.writeUInt16LE(configuration, 2)
  data.writeUInt32LE(serialNumber, 4)
  writeClock(data, 8, sea.time)
  data.writeUInt16LE(Math.round(sea.soundSpeed * 10), 16)
  data.writeInt16LE(Math.round(sea.temperature * 100), 18)
  data.writeUInt32LE(Math.round(sea.pressure * 1000), 20)
  data.writeUInt16LE(Math.round(sea.heading * 100), 24)
  data.writeInt16LE(Math.round(sea.pitch * 100), 26)
  data.writeInt16LE(Math.round(sea.roll * 100), 28)
  data.writeUInt16LE(Math.round(cellSize * 1000), 32)
  data.writeUInt16LE(Math.round(blanking * 100), 34)
  // At 8.4 degrees (8.4 + 4) * 5 = 62; the single byte has room for -4 to 47 degrees.
  data.set([50, Math.round((sea.temperature + 4) * 5)], 36)
  data.writeUInt16LE(Math.round(sea.batteryVoltage * 10), 38)
  magnetometer(sea).forEach((value, axis) => data.writeInt16LE(Math.round(value), 40 + 2 * axis))
  accelerometer(sea).forEach((value, axis) => data.writeInt16LE(Math.round(value * 16_384), 46 + 2 * axis))
  data.writeUInt16LE(2500, 52)
  data.writeUInt16LE(0x4321, 54)
  data.writeInt8(-3, 58)
  data.writeInt16LE(Math.round(sea.temperature * 1000), 60)
  data.writeInt16LE(Math.round(sea.temperature * 100), 62)
  // Blanking in centimetres, z-axis up, woken by its clock.
  data.writeUInt32LE((0x02 | (3 << 18) | (1 << 22) | (4 << 25) | (3 << 28)) >>> 0, 68)
  data.writeUInt32LE(counter, 72)
  return data
}

/** Velocities, amplitudes (0.5 dB) and correlations, each beam by beam; returns where they end. */
function writeCells(data: Buffer, offset: number, measurement: Measurement, countsPerMetre: number): number {
  const { sea, beams, cells, cellSize, blanking, counter } = measurement
  const size = beams * cells
  for (let cell = 0; cell < cells; cell++) {
    const distance = blanking + cellSize * (cell + 1)
    const current = sea.current(distance)
    for (let beam = 0; beam < beams; beam++) {
      const at = beam * cells + cell
      const noise = flutter(counter + at)
      // The current has three components, so a fourth beam repeats the vertical one.
      const velocity = current[Math.min(beam, 2)] + 0.01 * noise
      data.writeInt16LE(Math.round(velocity * countsPerMetre), offset + 2 * at)
      // The first beam at 9 m gives 2 * (75 - 12) = 126, give or take 2.
      data[offset + 2 * size + at] = Math.round(2 * (75 - 2 * beam - 12 * Math.log10(1 + distance)) + 2 * noise)
      data[offset + 3 * size + at] = 92 - beam - Math.round((10 * cell) / cells + noise)
    }
  }
  return offset + 4 * size
}

/** The earth's field in the instrument's axes, moved by the iron in its housing. */
export function magnetometer({ heading, pitch, roll }: Sea): number[] {
  const [h, p, r] = [heading, pitch, roll].map(angle => (angle * Math.PI) / 180)
  const [north, down] = [220, 410]
  const x = north * Math.cos(h) * Math.cos(p) - down * Math.sin(p)
  // The vertical part after pitch alone; roll then shares it out between y and z.
  const level = north * Math.cos(h) * Math.sin(p) + down * Math.cos(p)
  const y = -north * Math.sin(h) * Math.cos(r) + level * Math.sin(r)
  const z = north * Math.sin(h) * Math.sin(r) + level * Math.cos(r)
  // Constant offsets: level and heading north, a field of 220, 0, 410 is given as 234, -9, 416.
  return [x + 14, y - 9, z + 6]
}

/** In g. */
export const accelerometer = ({ pitch, roll }: Sea) => [
  -Math.sin((pitch * Math.PI) / 180),
  Math.cos((pitch * Math.PI) / 180) * Math.sin((roll * Math.PI) / 180),
  Math.cos((pitch * Math.PI) / 180) * Math.cos((roll * Math.PI) / 180),
]
