import { flutter } from '../records/sea'

type Vector = [x: number, y: number, z: number]

/** How somebody turns the instrument during a compass calibration, and what disturbs it. May be changed at any time. */
export interface Magnetometer {
  /** Around the vertical, a turn in 25 s; or over and over, through all octants. */
  path: 'level' | 'tumbling'
  /** After so many level turns it rests. */
  turns: number
  /** Degrees by which it sways in a level turn. */
  sway: number
  isLookingDown: boolean
  /** The earth's field. */
  horizontal: number
  vertical: number
  /** Hard iron: what a calibration is to find. */
  bias: Vector
  /** Soft iron: the field along y as a part of that along x. At 0.95 a calibration warns, at 0.88 it fails. */
  roundness: number
  noise: number
  /** Spoils one line of the compass stream: its beginning is lost, or its checksum wrong; or it is the last one. */
  fault?: { line: number; kind: 'cut' | 'checksum' | 'silence' }
}

interface Reading {
  field: Vector
  /** Degrees. */
  heading: number
  pitch: number
  roll: number
}

const secondsPerTurn = 25

/** A Pellix2 reports gauss, the others counts. */
export function createMagnetometer(family: string): Magnetometer {
  const motion = { path: 'level', turns: Infinity, sway: 0, isLookingDown: false, roundness: 1 } as const
  return family === 'pellix2'
    ? { ...motion, horizontal: 0.25, vertical: 0.4, bias: [0.08, -0.05, 0.02], noise: 0.001 }
    : { ...motion, horizontal: 250, vertical: 310, bias: [120, -80, 35], noise: 1 }
}

/** `offsets` are the instrument's HX, HY and HZ. */
export function readMagnetometer(magnetometer: Magnetometer, seconds: number, offsets: number[]): Reading {
  const { horizontal, vertical, bias, roundness, noise, isLookingDown } = magnetometer
  const attitude = findAttitude(magnetometer, seconds)
  const [h, p, r] = [attitude.heading, attitude.pitch, attitude.roll].map(angle => (angle * Math.PI) / 180)
  const [ahead, aside] = [horizontal * Math.cos(h), -horizontal * Math.sin(h)]
  const upright = vertical * Math.cos(p) - ahead * Math.sin(p)
  const side = isLookingDown ? -1 : 1
  const earth = [
    ahead * Math.cos(p) + vertical * Math.sin(p),
    side * roundness * (aside * Math.cos(r) + upright * Math.sin(r)),
    side * (upright * Math.cos(r) - aside * Math.sin(r)),
  ]
  const field = earth.map((value, axis) => value + bias[axis] + offsets[axis] + noise * flutter(192 * seconds + axis))
  return { ...attitude, field: field as Vector }
}

function findAttitude({ path, turns, sway }: Magnetometer, seconds: number) {
  const wave = (period: number) => Math.sin((2 * Math.PI * seconds) / period)
  if (path === 'tumbling') {
    return { heading: (seconds * 47) % 360, pitch: 60 * wave(11.3), roll: ((seconds * 20 + 180) % 360) - 180 }
  }
  const heading = (360 * Math.min(turns, seconds / secondsPerTurn)) % 360
  return { heading, pitch: sway * wave(3.1), roll: sway * wave(4.3) }
}
