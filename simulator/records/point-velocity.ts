import { frame, writeFloats } from './frame'
import { flutter, type Sea } from './sea'
import { accelerometer, magnetometer, type Measurement } from './writers'

export interface PointBlocks {
  velocity: boolean
  ahrs: boolean
  echo: boolean
  probe?: boolean
  /** Its type as the settings name it. */
  externalSensor?: string
  coordinates: string
  /** In gauss, in place of what the magnetometer reads at rest. */
  field?: number[]
}

interface ExternalSensor {
  /** Of the word that tells which blocks are included. */
  bit: number
  validity: number
  read(sea: Sea, noise: number): number[]
}

/** Oxygen in µmol/l and per cent with the water's temperature; turbidity in FTU and NTU. */
const externalSensors: Partial<Record<string, ExternalSensor>> = {
  AQUAPHOX: { bit: 7, validity: 0b111, read: (sea, noise) => [285 + noise, 20.4 + 0.1 * noise, sea.temperature] },
  RINKO_EC: { bit: 10, validity: 0b101, read: (sea, noise) => [285 + noise, sea.temperature] },
  SEAPOINT_STM_S: { bit: 11, validity: 0b11, read: (_, noise) => [12 + noise, 31 + 2 * noise] },
}

/** The Pellix2's only measurement record, data format 8: a fixed head, then the blocks that the burst settings ask for. */
export function writePointVelocity(
  measurement: Measurement,
  { velocity, ahrs, echo, probe, externalSensor, coordinates, field }: PointBlocks,
): Buffer {
  const { family, counter, sea } = measurement
  const head = Buffer.alloc(60)
  const external = externalSensors[externalSensor ?? '']
  const included =
    (velocity ? 0b11 : 0) |
    (ahrs ? 0b1111100 : 0) |
    (probe ? 1 << 8 : 0) |
    (echo ? 1 << 9 : 0) |
    (external ? 1 << external.bit : 0)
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
  const addExternal = ({ validity, read }: ExternalSensor) => {
    blocks.push(Buffer.from([0, 0, validity, 0]))
    addFloats(...read(sea, flutter(counter)))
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
    const gauss = field ?? magnetometer(sea).map(value => value / 1000)
    addFloats(...gauss, ...accelerometer(sea), 0.2, -0.1, 0.05, 0.01, sea.temperature + 3)
  }
  // The blocks stand in the order of their bits.
  if (external && external.bit < 9) addExternal(external)
  if (probe) blocks.push(writeProbeCheck(measurement))
  if (echo) {
    const { cells, cellSize, blanking } = measurement
    addFloats(blanking, cellSize, 6e6)
    const amplitudes = Buffer.alloc(2 + 2 * cells)
    amplitudes.writeUInt16LE(cells)
    for (let cell = 0; cell < cells; cell++) {
      // The sea bed, whose sand ripples wander by.
      const bed = cells * (0.7 + 0.05 * Math.sin(sea.time.getTime() / 4000))
      const level = 60 - (30 * cell) / cells + 40 * Math.exp(-(((cell - bed) / (cells * 0.04)) ** 2))
      amplitudes.writeInt16LE(Math.round(100 * (level + flutter(counter * cells + cell))), 2 + 2 * cell)
    }
    blocks.push(amplitudes)
  }
  if (external && external.bit > 9) addExternal(external)
  return frame(0xc8, family, Buffer.concat(blocks))
}

/** Each receiver hears the transmit pulse die away, the sampling volume where the beams cross, and the wall of the tank. */
function writeProbeCheck({ counter, cells, cellSize, blanking }: Measurement): Buffer {
  const block = Buffer.alloc(10 + 6 * cells)
  writeFloats(block, 0, [blanking, cellSize])
  block.writeUInt16LE(cells, 8)
  for (let at = 0; at < 3 * cells; at++) {
    const beam = Math.floor(at / cells)
    const range = blanking + (at % cells) * cellSize
    const echo = (centre: number, width: number) => Math.exp(-(((range - centre) / width) ** 2))
    const level =
      24 - beam + 60 * Math.exp(-range / 0.02) + 38 * echo(0.1, 0.022) + 62 * echo(0.21 + 0.001 * beam, 0.007)
    block.writeInt16LE(Math.round(100 * (level + 2 * flutter(counter * 3 * cells + at))), 10 + 2 * at)
  }
  return block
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
