import { degToRad, normalizeAngle, radToDeg } from '@/base/angles'
import type { CompensationEntry } from './compensation'
import type { HardIronOffsets, RecordingBugs } from './recording-bugs'

export interface Vector {
  x: number
  y: number
  z: number
}

/** °C, at which the compass was calibrated. */
const referenceTemperature = 22

/** What the magnetometer would have read without the faults. */
export function correctMagnetometer(
  reading: Vector,
  temperature: number,
  { HX, HY, HZ }: HardIronOffsets,
  bugs: RecordingBugs,
  compensation?: CompensationEntry,
): Vector {
  if (bugs.hasSWBug && Number.isNaN(HX + HY + HZ)) throw new Error('The configuration has unreadable compass offsets')
  let { x, y, z } = reading
  // Once to take the wrong sign back, once for the right one.
  if (bugs.hasSWBug) [x, y, z] = [x - 2 * HX, y - 2 * HY, z - 2 * HZ]
  const zSign = bugs.hasFWBug ? -1 : 1
  if (!bugs.hasFWMagTempBug) return { x, y, z: zSign * z }
  if (!compensation) throw new Error('MagTempComp data is required for FW mag temp bug correction')
  const drift = (coefficients: readonly number[]) =>
    evaluatePolynomial(coefficients, temperature) - evaluatePolynomial(coefficients, referenceTemperature)
  // The drift is that of the axis as it was recorded.
  const zDrift = (bugs.isZSignMended ? -1 : 1) * drift(compensation.Pz)
  return { x: x - drift(compensation.Px), y: y - drift(compensation.Py), z: zSign * (z - zDrift) }
}

/** All angles in degrees; the heading from 0 to below 360. */
export function tiltCompensatedHeading(field: Vector, pitch: number, roll: number, orientation: string): number {
  const sign = orientation === 'UP' || orientation === 'ZUP' ? 1 : -1
  const [x, y, z] = [field.x, sign * field.y, sign * field.z]
  const [p, r] = [degToRad(pitch), degToRad(roll)]
  const levelX = x * Math.cos(p) - y * Math.sin(p) * Math.sin(r) - z * Math.sin(p) * Math.cos(r)
  const levelY = y * Math.cos(r) - z * Math.sin(r)
  // A hair below 0 rounds to a full turn.
  return normalizeAngle(radToDeg(Math.atan2(levelY, levelX))) % 360
}

/** The highest power comes first. */
export const evaluatePolynomial = (coefficients: readonly number[], x: number): number =>
  coefficients.reduce((value, coefficient) => value * x + coefficient, 0)
