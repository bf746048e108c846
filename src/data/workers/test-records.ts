import { f32s, i16s, layOut, u16s, u32s } from '@/records/kit/test-bytes'
import { frame } from '@/records/kit/test-frame'

export interface TestProfile {
  /** In mm/s, a row for each beam. */
  velocities?: number[][]
  system?: 'ENU' | 'XYZ' | 'BEAM'
  /** After the start of 2024. */
  minute?: number
  heading?: number
  isDown?: boolean
  pressure?: number
  /** A word for each cell. */
  quality?: number[]
  /** The number of cells that the record claims to have. */
  cells?: number
  scale?: number
}

/** For tests: a profile of data format 7 with velocities and, if given, quality flags. */
export function profileRecord(profile: TestProfile = {}): Uint8Array {
  const {
    velocities = [[1000], [0], [250]],
    system = 'ENU',
    minute = 0,
    heading = 90,
    pressure = 20,
    quality = [],
    scale = 0.001,
  } = profile
  const blocks = [...i16s(...velocities.flat()), ...u16s(...quality)]
  const data = layOut(160 + blocks.length, {
    2: u16s(160),
    8: u32s((velocities.length > 0 ? 1 : 0) | (quality.length > 0 ? 16 : 0)),
    24: [124, 0, 1 + Math.floor(minute / 1440), Math.floor(minute / 60) % 24, minute % 60],
    36: f32s(2.5, pressure),
    48: f32s(heading),
    76: [velocities.length, codeOf(system), ...u16s(profile.cells ?? velocities[0]?.length ?? 0)],
    132: f32s(scale),
    144: u32s((profile.isDown ? 5 : 4) << 24),
    160: blocks,
  })
  return frame(38, data)
}

interface TestAttitude {
  system?: 'ENU' | 'XYZ' | 'BEAM'
  /** In degrees. */
  heading?: number
}

/** For tests: a burst (id 21) or an average (id 22) of data format 3, in mm/s, a row for each beam. */
export function velocityRecord(id: 21 | 22, velocities: number[][], attitude: TestAttitude = {}): Uint8Array {
  const { system = 'ENU', heading = 90 } = attitude
  const blocks = i16s(...velocities.flat())
  const data = layOut(76 + blocks.length, {
    0: [3, 76, 0x20],
    8: [124, 0, 1],
    24: u16s(100 * heading),
    30: u16s((velocities.length << 12) | (codeOf(system) << 10) | velocities[0].length),
    // Beams 1 to 4 in this order, and thousandths of a metre.
    54: [...u16s(0x4321), 0, 0, -3 & 255],
    68: u32s(4 << 25),
    76: blocks,
  })
  return frame(id, data)
}

/** For tests: one measurement of a velocimeter, in m/s; without a heading it has no angles at all. */
export function pointRecord(velocity: [number, number, number], attitude: TestAttitude): Uint8Array {
  const { system = 'ENU', heading } = attitude
  const angles = heading === undefined ? [] : f32s(heading, 0, 0)
  const data = layOut(88 + angles.length, {
    2: u16s(60),
    4: u32s(angles.length > 0 ? 5 : 1),
    52: u32s((codeOf(system) << 8) | (3 << 10)),
    64: f32s(...velocity),
    88: angles,
  })
  return frame(200, data)
}

const codeOf = (system: string) => ['ENU', 'XYZ', 'BEAM'].indexOf(system)

export const textRecord = (text: string): Uint8Array => frame(160, new TextEncoder().encode(text))

/** The same record with a wrong data checksum. */
export const damaged = (record: Uint8Array): Uint8Array =>
  record.map((byte, i) => (i === record.length - 1 ? byte ^ 1 : byte))
