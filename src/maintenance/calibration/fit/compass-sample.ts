import { degToRad } from '@/base/angles'
import { tiltCompensate, type Offset, type Point } from './points'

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

/** As the instrument would have sent it without these offsets in force. */
export function withoutOffset(sample: CompassSample, [x, y, z]: Offset): CompassSample {
  const subtract = (value: number | undefined, offset: number) =>
    value === undefined ? undefined : Number((value - offset).toFixed(4))
  const { calHx, calHy, calHz } = sample
  return { ...sample, calHx: subtract(calHx, x), calHy: subtract(calHy, y), calHz: subtract(calHz, z) }
}

/** Takes out the tilt, but leaves the instrument's own axes: an offset found along others would be written wrong. */
export function compensateTilt(sample: CompassSample): CompassSample {
  const { x, y, z } = pointOf(sample)
  const [pitch, roll, isDown] = [Number(sample.pitch), Number(sample.roll), isLookingDown(sample)]
  const level = tiltCompensate(x, y, z, pitch, roll, isDown)
  const isTurnedOver = isDown !== Math.cos(degToRad(roll)) < 0
  const side = isTurnedOver ? -1 : 1
  return { ...sample, calHx: level.x, calHy: side * level.y, calHz: side * level.z }
}
