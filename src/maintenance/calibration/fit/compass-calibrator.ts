import { degToRad, radToDeg } from '@/base/angles'
import { compensateTilt, pointOf, type CompassSample } from './compass-sample'
import { ellipsePolygon, fitEllipse, pointOnEllipse, type Ellipse } from './ellipse'
import { calculateNormals, type Normals } from './normals'
import { extent, magnitude, mean, spread, type Offset, type PlanePoint, type Point } from './points'

interface EllipseResult {
  /** Its z is the mean of all. */
  center: Point
  axis: Point
  /** Clockwise. */
  phiDeg: number
  ellipse: PlanePoint[]
  /** For each point, its match on the ellipse. */
  rotatedEllipse: PlanePoint[]
  /** Degrees, as the next two. */
  headingError: number
  /** How much the field's inclination varied. */
  magTiltVar: number
  /** How much the instrument's tilt varied. */
  accTiltVar: number
}

/** Works on the samples of the last `addData`, and on the centre of the last ellipse that could be fitted. */
export function useCompassCalibrator() {
  let samples: readonly CompassSample[] = []
  let points: Point[] = []
  let center: Point | undefined

  return {
    addData(newSamples: readonly CompassSample[], isTiltCompensated: boolean): void {
      samples = newSamples
      points = (isTiltCompensated ? samples.map(compensateTilt) : samples).map(pointOf)
    },

    calculateEllipse(): EllipseResult | undefined {
      const fit = fitEllipse(points)
      if (!fit) return undefined
      const result = describeEllipse(fit, points, samples)
      center = result.center
      return result
    },

    calculateNormals2D(): Normals | undefined {
      if (points.length === 0 || !center) return undefined
      const distancesFrom = (middle: PlanePoint) => points.map(point => distanceInPlane(point, middle))
      return calculateNormals(distancesFrom({ x: 0, y: 0 }), distancesFrom(center), 'smoothedNormals')
    },

    calculateNormals3D(offset: Offset): Normals | undefined {
      if (points.length === 0) return undefined
      const magnitudesWith = (added?: Offset) => points.map(point => magnitude(point, added))
      return calculateNormals(magnitudesWith(), magnitudesWith(offset), 'normals')
    },

    getCorrectedData(): Point[] | undefined {
      if (points.length === 0 || !center) return undefined
      const { x, y, z } = center
      return points.map(point => ({ x: point.x - x, y: point.y - y, z: point.z - z }))
    },
  }
}

/** What takes another pass over all points is worked out when it is read: a refit needs only the centre. */
function describeEllipse(fit: Ellipse, points: Point[], samples: readonly CompassSample[]): EllipseResult {
  const { x, y, a, b, theta } = fit
  const heights = points.map(({ z }) => z)
  const findMatch = (point: Point) => pointOnEllipse(fit, Math.atan2(point.y - y, point.x - x) + theta)
  return {
    center: { x, y, z: mean(heights) },
    axis: { x: a, y: b, z: span(heights) / 2 || a },
    phiDeg: radToDeg(theta),
    ellipse: ellipsePolygon(x, y, a, b, theta),
    get rotatedEllipse() {
      return points.map(findMatch)
    },
    get headingError() {
      const residuals = points.map(point => distanceInPlane(point, findMatch(point)))
      const deviation = spread(residuals) * Math.sqrt(points.length / (points.length - 1))
      return radToDeg((Math.SQRT2 * 2 * deviation) / ((a + b) / 2))
    },
    get magTiltVar() {
      return radToDeg(span(points.map(point => Math.atan2(point.z, distanceInPlane(point, fit)))))
    },
    get accTiltVar() {
      return radToDeg(span(samples.map(tiltOf)))
    },
  }
}

const distanceInPlane = (from: PlanePoint, to: PlanePoint) => Math.sqrt((from.x - to.x) ** 2 + (from.y - to.y) ** 2)

function tiltOf({ pitch = NaN, roll = NaN }: CompassSample): number {
  return Math.acos(Math.cos(degToRad(pitch)) * Math.cos(degToRad(roll)))
}

function span(values: number[]): number {
  const { min, max } = extent(values)
  return max - min
}
