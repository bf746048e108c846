import { frame, writeFloats } from './frame'
import { flutter } from './sea'
import { accelerometer, magnetometer, type Measurement } from './writers'

export interface PointBlocks {
  velocity: boolean
  ahrs: boolean
  echo: boolean
  coordinates: string
}

/** The Pellix2's only measurement record, data format 8: a fixed head, then the blocks that the burst settings ask for. */
export function writePointVelocity(
  measurement: Measurement,
  { velocity, ahrs, echo, coordinates }: PointBlocks,
): Buffer {
  const { family, counter, sea } = measurement
  const head = Buffer.alloc(60)
  const included = (velocity ? 0b11 : 0) | (ahrs ? 0b1111100 : 0) | (echo ? 1 << 9 : 0)
  head.writeUInt16LE(1, 0)
  head.writeUInt16LE(60, 2)
  head.writeUInt32LE(included, 4)
  head.writeUInt32LE(Math.floor(sea.time.getTime() / 1000), 8)
  head.writeUInt32LE(sea.time.getUTCMilliseconds() * 1e6, 12)
  head.writeUInt32LE(counter, 16)
  writeFloats(head, 20, [sea.temperature, sea.soundSpeed, sea.batteryVoltage, 0.041, -12, 31, 33, sea.temperature + 1])
  head.writeUInt32LE(3 | (3 << 4) | (Math.max(0, ['ENU', 'XYZ', 'BEAM'].indexOf(coordinates)) << 8) | (3 << 10), 52)

  const blocks: Buffer[] = [head]
  const addFloats = (...values: number[]) => {
    const block = Buffer.alloc(4 * values.length)
    writeFloats(block, 0, values)
    blocks.push(block)
  }
  if (velocity) {
    addFloats(1, ...sea.current(0.1).map((value, axis) => value + 0.002 * flutter(counter * 3 + axis)))
    const quality = Buffer.alloc(12)
    for (let beam = 0; beam < 3; beam++) {
      quality.writeUInt16LE(Math.round(100 * (62 + flutter(counter + beam))), 2 * beam)
      quality.writeUInt16LE(Math.round(100 * (95 + flutter(counter - beam))), 6 + 2 * beam)
    }
    blocks.push(quality)
    // In bar, unlike everywhere else.
    addFloats(sea.pressure / 10, sea.temperature)
  }
  if (ahrs) {
    const { matrix, quaternion } = turn(sea.heading, sea.pitch, sea.roll)
    addFloats(sea.heading, sea.pitch, sea.roll, ...matrix, ...quaternion)
    addFloats(...magnetometer(sea), ...accelerometer(sea), 0.2, -0.1, 0.05, 0.01, sea.temperature + 3)
  }
  if (echo) {
    const { cells, cellSize, blanking } = measurement
    addFloats(blanking, cellSize, 2e6)
    const amplitudes = Buffer.alloc(2 + 2 * cells)
    amplitudes.writeUInt16LE(cells)
    for (let cell = 0; cell < cells; cell++) {
      amplitudes.writeInt16LE(Math.round(100 * (70 - cell * 0.5 + flutter(counter * cells + cell))), 2 + 2 * cell)
    }
    blocks.push(amplitudes)
  }
  return frame(0xc8, family, Buffer.concat(blocks))
}

/** Direction cosines row by row, and the quaternion w, x, y, z, of heading, pitch and roll in degrees. */
function turn(heading: number, pitch: number, roll: number) {
  const [h, p, r] = [heading, pitch, roll].map(angle => (angle * Math.PI) / 180)
  const [sh, ch, sp, cp, sr, cr] = [Math.sin(h), Math.cos(h), Math.sin(p), Math.cos(p), Math.sin(r), Math.cos(r)]
  const matrix = [
    ch * cp,
    ch * sp * sr - sh * cr,
    ch * sp * cr + sh * sr,
    sh * cp,
    sh * sp * sr + ch * cr,
    sh * sp * cr - ch * sr,
    -sp,
    cp * sr,
    cp * cr,
  ]
  const w = Math.sqrt(Math.max(0.0001, 1 + matrix[0] + matrix[4] + matrix[8])) / 2
  const quaternion = [
    w,
    (matrix[7] - matrix[5]) / (4 * w),
    (matrix[2] - matrix[6]) / (4 * w),
    (matrix[3] - matrix[1]) / (4 * w),
  ]
  return { matrix, quaternion }
}
