import { tiltCompensate, type Point } from './points'

/** In the order of a text file's columns, and of the keys in a .compass file. */
export const sampleFields = [
  'calHx',
  'calHy',
  'calHz',
  'heading',
  'pitch',
  'roll',
  'acclX',
  'acclY',
  'acclZ',
  'acclg',
  'temperature',
  'rtcTemp',
  'orientation',
] as const

/** What the instrument did not send is absent. Angles in degrees. */
export type CompassSample = Partial<Record<(typeof sampleFields)[number], number>>

/** A file's null counts as 0, an absent value as no number. */
export function pointOf({ calHx, calHy, calHz }: CompassSample): Point {
  return { x: Number(calHx), y: Number(calHy), z: Number(calHz) }
}

export const isLookingDown = ({ orientation = 0 }: CompassSample) => orientation % 10 === 5

export function compensateTilt(sample: CompassSample): CompassSample {
  const { x, y, z } = pointOf(sample)
  const level = tiltCompensate(x, y, z, Number(sample.pitch), Number(sample.roll), isLookingDown(sample))
  return { ...sample, calHx: level.x, calHy: level.y, calHz: level.z }
}
