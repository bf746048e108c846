import { sumWords } from '../instrument/recorder'
import { lookAtSea } from './sea'

/** A structure of the first generation: its size in words in front, the checksum of everything behind. */
function frameStructure(id: number, data: Buffer): Buffer {
  const bytes = Buffer.concat([Buffer.from([0xa5, id, 0, 0]), data, Buffer.alloc(2)])
  bytes.writeUInt16LE(bytes.length / 2, 2)
  bytes.writeUInt16LE(sumWords(bytes.subarray(0, -2)), bytes.length - 2)
  return bytes
}

export function writeHardware(serialNumber: string): Buffer {
  const data = Buffer.alloc(42)
  data.write(serialNumber, 0)
  // With recorder and compass.
  data.writeUInt16LE(0x03, 14)
  data.writeUInt16LE(0x5678, 26)
  data.write('1.23', 38)
  return frameStructure(5, data)
}

export function writeHead(serialNumber: string, kiloHertz: number): Buffer {
  const data = Buffer.alloc(218)
  // Pressure, magnetometer and tilt.
  data.writeUInt16LE(0x07, 0)
  data.writeUInt16LE(kiloHertz, 2)
  data.write(serialNumber, 6)
  const identity = [4096, 0, 0, 0, 4096, 0, 0, 0, 4096]
  identity.forEach((value, index) => data.writeInt16LE(value, 26 + 2 * index))
  data.writeUInt16LE(3, 216)
  return frameStructure(4, data)
}

/** Two decimal digits in one byte. */
export const toBcd = (value: number) => (Math.floor(value / 10) % 10) * 16 + (value % 10)

/** Minute, second, day, hour, year, month: the order of all clocks of the first generation. */
export const writeBcdClock = (time: Date) =>
  Buffer.from(
    [
      time.getUTCMinutes(),
      time.getUTCSeconds(),
      time.getUTCDate(),
      time.getUTCHours(),
      time.getUTCFullYear() % 100,
      time.getUTCMonth() + 1,
    ].map(toBcd),
  )

/** One measurement of three beams: velocities in mm/s, then amplitudes. */
export function writeVelocityStructure(time: Date): Buffer {
  const sea = lookAtSea(time)
  const data = Buffer.alloc(40)
  data.set(writeBcdClock(time))
  data.writeUInt16LE(Math.round(sea.batteryVoltage * 10), 10)
  data.writeUInt16LE(Math.round(sea.soundSpeed * 10), 12)
  data.writeUInt16LE(toTurn(sea.heading), 14)
  data.writeUInt16LE(toTurn(sea.pitch), 16)
  data.writeUInt16LE(toTurn(sea.roll), 18)
  data.writeUInt16LE(Math.round(sea.pressure * 1000) % 65536, 22)
  data[24] = Math.round(sea.temperature * 10)
  sea.current(1).forEach((value, beam) => {
    data.writeInt16LE(Math.round(value * 1000), 30 + 2 * beam)
    data[36 + beam] = 120
  })
  return frameStructure(33, data)
}

/** Angles are parts of a whole turn. */
const toTurn = (degrees: number) => Math.round((((degrees + 360) % 360) / 360) * 65_535)
