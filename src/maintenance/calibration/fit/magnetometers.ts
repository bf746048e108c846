import type { FamilyId } from '@/commands/types'
import { pointOf, type CompassSample } from './compass-sample'
import { magnitude, type Point } from './points'

/** What a calibration must know of the scale on which a magnetometer reports. */
export interface Magnetometer {
  /** A sample nearer than this to the last one that was kept tells nothing new. */
  findLeastStep(point: Point): number
  /** Samples that a fit needs, and that fill a quadrant or an octant. */
  leastCount: { in2D: number; in3D: number }
  /** New samples from one fit to the next. */
  refitStep: number
  roundEstimate(value: number): number
  roundForWriting(value: number): number
  shownDecimals: number
  /** Half the width of the field charts: before there are samples, when they begin, and by how much it grows. */
  axisRange: { idle: number; first: number; step: number }
}

const inCounts: Magnetometer = {
  findLeastStep: point => Math.max(5, 0.02 * magnitude(point)),
  leastCount: { in2D: 20, in3D: 40 },
  refitStep: 100,
  roundEstimate: Math.round,
  roundForWriting: value => value,
  shownDecimals: 1,
  axisRange: { idle: 500, first: 500, step: 100 },
}

const inGauss: Magnetometer = {
  findLeastStep: () => 0.001,
  leastCount: { in2D: 5, in3D: 10 },
  refitStep: 20,
  roundEstimate: value => value,
  roundForWriting: value => Number(value.toFixed(4)),
  shownDecimals: 4,
  axisRange: { idle: 0.5, first: 1, step: 0.5 },
}

export const magnetometerOf = (type: FamilyId): Magnetometer => (type === 'pellix2' ? inGauss : inCounts)

/** Passes a sample only when the field has moved: an instrument at rest must not outweigh the rest of the turn. */
export function createStepFilter({ findLeastStep }: Magnetometer): (sample: CompassSample) => boolean {
  let reference: Point | undefined
  return function stepFilter(sample) {
    const point = pointOf(sample)
    const isKept = !reference || magnitude(point, [-reference.x, -reference.y, -reference.z]) >= findLeastStep(point)
    if (isKept) reference = point
    return isKept
  }
}
