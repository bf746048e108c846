import { useCompassCalibrator } from './compass-calibrator'
import { pointOf, type CompassSample } from './compass-sample'
import { octantCoverage, quadrantCoverage } from './coverage'
import { fitEllipsoid, type Ellipsoid } from './ellipsoid'
import type { Magnetometer } from './magnetometers'
import type { Normals } from './normals'
import { filterOutliers, type Offset, type PlanePoint, type Point } from './points'

export interface FitSettings {
  magnetometer: Magnetometer
  mode3D: boolean
  /** Judges the field as it is, not as a new offset would make it. */
  verify: boolean
  /** The instrument's; a level turn tells nothing about it. */
  offsetZ: number
}

/** Also the names of the colours that show them. */
export type Verdict = 'negative' | 'warning' | 'positive'

export interface Coverage {
  /** By quadrant or octant. */
  counts: number[]
  threshold: number
  coveredCount: number
  hasUniformCoverage: boolean
}

interface Calculation {
  offset: Offset
  coverage: Coverage
  /** Per cent. */
  deviation: number
  verdict: Verdict
  /** For the normals chart. */
  series: number[][]
  fit: Ellipsoid | { outline: PlanePoint[]; corrected: Point[] }
}

type Samples = readonly CompassSample[]

const calibrator = useCompassCalibrator()

/** A better offset than the one so far, which tells the outliers; that one again where the samples give none. */
export function refitOffsets(samples: Samples, offset: Offset, settings: FitSettings): Offset {
  if (samples.length < leastCountOf(settings)) return offset
  const points = selectSamples(samples, offset)
  const fit = settings.mode3D ? fitEllipsoid(points) : calibrator.calculateEllipse()
  return fit ? toOffset(fit.center, settings) : offset
}

export function findCoverage(points: readonly Point[], offset: Offset, settings: FitSettings): Coverage {
  const threshold = leastCountOf(settings)
  const found = (settings.mode3D ? octantCoverage : quadrantCoverage)(points, offset, threshold)
  const { coveredCount, hasUniformCoverage } = found
  return { counts: 'octants' in found ? found.octants : found.quadrants, threshold, coveredCount, hasUniformCoverage }
}

/** The result of a whole turn. Throws, in words for the user, when there is none. */
export function finalCalculation(samples: Samples, estimate: Offset, settings: FitSettings): Calculation {
  const { mode3D, verify } = settings
  const points = selectSamples(samples, estimate)
  if (points.length === 0) throw new Error('Empty data set')
  const ellipse = calibrator.calculateEllipse() ?? fail('Unable to calculate ellipse')
  const ellipsoid = mode3D ? (fitEllipsoid(points) ?? fail('Unable to fit ellipsoid')) : undefined
  const offset = toOffset((ellipsoid ?? ellipse).center, settings)

  // Around the new centre other samples are the outliers.
  const coverage = findCoverage(selectSamples(samples, offset), offset, settings)
  const found = mode3D ? findNormals3D(offset) : findNormals2D()
  const deviation = verify ? found.normalsDeviation : found.quality
  return {
    offset,
    coverage,
    deviation,
    verdict: judge(deviation, coverage.hasUniformCoverage),
    series: verify
      ? [found.normals, found.smoothedNormals, found.smoothedNormals]
      : [found.normals, found.corrNormals, found.smoothedCorrNormals],
    fit: ellipsoid
      ? { center: { x: -offset[0], y: -offset[1], z: -offset[2] }, radii: ellipsoid.radii }
      : { outline: ellipse.ellipse, corrected: calibrator.getCorrectedData() ?? [] },
  }
}

export function judge(deviation: number, hasUniformCoverage: boolean): Verdict {
  if (deviation > 6) return 'negative'
  return deviation < 2 && hasUniformCoverage ? 'positive' : 'warning'
}

/** Gives the calibrator the samples that are no outliers, and returns their points. */
function selectSamples(samples: Samples, offset: Offset): Point[] {
  const all = samples.map(pointOf)
  const points = filterOutliers(all, offset)
  // The kept points are the same objects in the same order.
  const kept: CompassSample[] = []
  all.forEach((point, index) => point === points[kept.length] && kept.push(samples[index]))
  calibrator.addData(kept, false)
  return points
}

function findNormals2D(): Normals {
  // For the centre of the samples that are left.
  calibrator.calculateEllipse()
  return calibrator.calculateNormals2D() ?? fail('Unable to calculate normals')
}

function findNormals3D(offset: Offset): Normals {
  return calibrator.calculateNormals3D(offset) ?? fail('Unable to calculate 3D normals')
}

function toOffset({ x, y, z }: Point, { magnetometer, mode3D, offsetZ }: FitSettings): Offset {
  // Adding 0 makes 0 of -0.
  const negate = (value: number) => magnetometer.roundEstimate(-value) + 0
  return [negate(x), negate(y), mode3D ? negate(z) : offsetZ]
}

const leastCountOf = ({ magnetometer, mode3D }: FitSettings) => magnetometer.leastCount[mode3D ? 'in3D' : 'in2D']

function fail(message: string): never {
  throw new Error(message)
}
