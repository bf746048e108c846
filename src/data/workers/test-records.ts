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
    76: [
      velocities.length,
      ['ENU', 'XYZ', 'BEAM'].indexOf(system),
      ...u16s(profile.cells ?? velocities[0]?.length ?? 0),
    ],
    132: f32s(scale),
    144: u32s((profile.isDown ? 5 : 4) << 24),
    160: blocks,
  })
  return frame(38, data)
}

export const textRecord = (text: string): Uint8Array => frame(160, new TextEncoder().encode(text))

/** The same record with a wrong data checksum. */
export const damaged = (record: Uint8Array): Uint8Array =>
  record.map((byte, i) => (i === record.length - 1 ? byte ^ 1 : byte))
