import { describe, expect, it } from 'vitest'
import { simulateTurn } from '../test-turn'
import { compensateTilt, pointOf } from './compass-sample'
import { octantCoverage, quadrantCoverage } from './coverage'
import { ellipsePolygon, fitEllipse } from './ellipse'
import { fitEllipsoid } from './ellipsoid'
import { createStepFilter, magnetometerOf } from './magnetometers'
import { medianFilter } from './normals'
import { finalCalculation, judge, refitOffsets, type FitSettings } from './offset-estimate'
import { filterOutliers, noOffset, type Point } from './points'

const near = (values: object) =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, expect.closeTo(value, 4)]))
const around = (count: number) => Array.from({ length: count }, (_, k) => (2 * Math.PI * k) / count)
const settings: FitSettings = { magnetometer: magnetometerOf('ondrel2'), mode3D: false, verify: false, offsetZ: 35 }

describe('fits', () => {
  // Circles and upright ellipses have no xy term, and their eigenvectors come in another order.
  it.each([
    [300, 200, 30, 60],
    [300, 200, 120, 60],
    [200, 300, 0, 36],
    [300, 200, 45, 40],
    [250, 250, 0, 24],
    [250, 250, 0, 360],
  ])('find the ellipse of %d by %d, turned by %d°, through %d points', (a, b, degrees, count) => {
    const [cos, sin] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)]
    const points = around(count)
      .map(angle => [a * Math.cos(angle), b * Math.sin(angle)])
      .map(([u, v]) => ({ x: 40 + u * cos - v * sin, y: -60 + u * sin + v * cos }))
    const fit = fitEllipse(points)!
    expect(fit).toMatchObject(near({ x: 40, y: -60 }))
    for (const { x, y } of ellipsePolygon(fit.x, fit.y, fit.a, fit.b, fit.theta)) {
      const [u, v] = [(x - 40) * cos + (y + 60) * sin, (y + 60) * cos - (x - 40) * sin]
      expect(Math.hypot(u / a, v / b)).toBeCloseTo(1, 5)
    }
  })

  const surface = (radiusAt: (height: number) => number): Point[] =>
    [-0.9, -0.4, 0.1, 0.5, 0.8].flatMap(height =>
      around(7).map(angle => ({
        x: 10 + 80 * radiusAt(height) * Math.cos(angle),
        y: -20 + 120 * radiusAt(height) * Math.sin(angle),
        z: 5 + 100 * height,
      })),
    )

  it('find an ellipsoid, and none in a hyperboloid, in too few points or in what is no number', () => {
    const points = surface(height => Math.sqrt(1 - height ** 2))
    expect(fitEllipsoid(points)).toEqual({
      center: near({ x: 10, y: -20, z: 5 }),
      radii: near({ x: 120, y: 100, z: 80 }),
    })
    const spoilt = [...points, { x: NaN, y: 0, z: 0 }]
    for (const other of [surface(height => Math.sqrt(1 + height ** 2)), points.slice(0, 8), spoilt]) {
      expect(fitEllipsoid(other)).toBeUndefined()
    }
    expect(fitEllipse(spoilt)).toBeUndefined()
  })
})

it('counts zero to the negative side, and wants every quadrant and octant filled', () => {
  const fill = (counts: number[]) =>
    counts.flatMap((count, index) => Array<Point>(count).fill({ x: 5 + (index & 1), y: index & 2, z: index & 4 }))
  expect(quadrantCoverage(fill([21, 20, 22, 19]), [-5, 0, 0])).toMatchObject({
    quadrants: [21, 20, 22, 19],
    coveredCount: 3,
    hasUniformCoverage: false,
  })
  const octants = [40, 41, 42, 43, 44, 45, 46, 840]
  expect(octantCoverage(fill(octants), [-5, 0, 0])).toMatchObject({
    octants,
    hasUniformCoverage: true,
    hasBalancedCoverage: false,
  })
})

it('drops outliers, samples that have not moved, and spikes', () => {
  const along = (...values: number[]) => values.map(x => ({ x, y: 0, z: 0 }))
  const steady = [99, 101, 99, 101, 99, 101, 99, 101]
  expect(filterOutliers(along(...steady, 150), noOffset)).toEqual(along(...steady))
  expect(filterOutliers(along(90, -110), [10, 0, 0])).toEqual([])

  const stepFilter = createStepFilter(settings.magnetometer)
  const kept = [100, 104, 105, 1000, 1020, 1021].filter(calHx => stepFilter({ calHx, calHy: 0, calHz: 0 }))
  expect(kept).toEqual([100, 105, 1000, 1021])

  expect(medianFilter([1, 90, 3, 10, 5, 6])).toEqual([3, 6.5, 5, 6, 5.5, 6])
  expect(() => medianFilter([1], 4)).toThrow('Window size must be odd.')
})

it.each([false, true])('levels a swaying instrument (looking down: %s)', isLookingDown => {
  for (const sample of simulateTurn(5, { sway: 25, isLookingDown, bias: [0, 0, 0], noise: 0 })) {
    const { x, y, z } = pointOf(compensateTilt(sample))
    expect(Math.hypot(Math.hypot(x, y) - 250, z - (isLookingDown ? -310 : 310))).toBeLessThan(1)
  }
})

describe('the final calculation', () => {
  const calculate = (samples: ReturnType<typeof simulateTurn>, changes: Partial<FitSettings> = {}) => {
    const all = { ...settings, ...changes }
    const kept = samples.filter(createStepFilter(all.magnetometer))
    return finalCalculation(kept, refitOffsets(kept, noOffset, all), all)
  }

  it.each([
    [{ roundness: 0.99 }, 'positive', 0.8],
    [{ roundness: 0.95 }, 'warning', 3.6],
    [{ roundness: 0.88 }, 'negative', 9],
    [{ turns: 0.5 }, 'warning', 0.5],
  ])('calls a level turn with %j %s', (orders, verdict, deviation) => {
    const result = calculate(simulateTurn(30, orders))
    expect(result).toMatchObject({ verdict, deviation: expect.closeTo(deviation, 0) })
    if (!('turns' in orders)) expect(result.offset).toEqual([-120, 80, 35])
  })

  it('finds all three offsets of a tumbled instrument, in spite of a spike', () => {
    const samples = simulateTurn(60, { path: 'tumbling' }).with(500, { calHx: 3000, calHy: 0, calHz: 0 })
    expect(calculate(samples, { mode3D: true })).toMatchObject({ verdict: 'positive', offset: [-120, 80, -35] })
  })

  it('verifies the field as it is, not as it could be', () => {
    expect(calculate(simulateTurn(30), { verify: true }).verdict).toBe('negative')
    expect(calculate(simulateTurn(30, {}, [-120, 80, 35]), { verify: true }).verdict).toBe('positive')
  })

  it('has its limits at 2 and 6 per cent', () => {
    const verdicts = [1.99, 2, 6, 6.01, NaN].map(deviation => judge(deviation, true))
    expect(verdicts).toEqual(['positive', 'warning', 'warning', 'negative', 'warning'])
  })

  it('says when there is nothing to fit', () => {
    expect(() => calculate([{}])).toThrow('Empty data set')
    const onALine = [1, 2, 3, 4].map(k => ({ calHx: 100 * k, calHy: 0, calHz: 0 }))
    expect(() => calculate(onALine)).toThrow('Unable to calculate ellipse')
  })
})
