import { shallowReactive } from 'vue'
import { sleep } from '@/base/timing'
import { createFieldDrawing } from '../charts/field-drawing'
import { useSeriesChart } from '../charts/use-series-chart'
import { compensateTilt, pointOf, withoutOffset, type CompassSample } from '../fit/compass-sample'
import { createStepFilter, type Magnetometer } from '../fit/magnetometers'
import { finalCalculation, findCoverage, refitOffsets } from '../fit/offset-estimate'
import type { Coverage, FitSettings, Verdict } from '../fit/offset-estimate'
import { magnitude, noOffset, type Offset } from '../fit/points'

const mostSamples = 10_000
const drawingIntervalMs = 200

/** Completes after the next frame, not in it: a refit and the painting of thousands of points would add up. */
const passFrame = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))

/** The samples of one turn of the instrument, their charts, and the offset that they give. It sends nothing. */
export function createCompassTurn(magnetometer: Magnetometer, getSettings: () => FitSettings) {
  const field = createFieldDrawing(magnetometer.axisRange.idle)
  const normals = useSeriesChart({
    seriesLabels: ['Normals', 'Corrected', 'Smoothed'],
    seriesColors: ['#FF0000', '#6495ED', '#4caf50'],
  })
  const readings = shallowReactive({
    sampleCount: 0,
    current: undefined as CompassSample | undefined,
    calculatedOffset: noOffset,
    deviationText: '--.--',
    verdict: 'negative' as Verdict,
    /** Whether deviation and verdict come from a calculation. */
    isJudged: false,
    /** That calculation found too few samples in some direction. */
    isIncomplete: false,
  })

  // Not reactive: a refit goes through all of them.
  let samples: CompassSample[] = []
  /** The same of the raw field: whatever offsets were in force, a file gives whole new ones. */
  let rawSamples: CompassSample[] = []
  let stepFilter = createStepFilter(magnetometer)
  let drawnCount = 0
  let refitMark = 0
  let drawnAt = -Infinity

  /** Other samples, or none. The charts keep their drawing. */
  function reset(newSamples: CompassSample[] = []): void {
    samples = newSamples
    rawSamples = [...newSamples]
    stepFilter = createStepFilter(magnetometer)
    drawnCount = refitMark = 0
    drawnAt = -Infinity
    Object.assign(readings, { sampleCount: samples.length, verdict: 'negative', isJudged: false, isIncomplete: false })
  }

  function clearCharts(axisRange = magnetometer.axisRange.first): void {
    field.clearData(axisRange)
    normals.clearRaw()
  }

  /** For each sample of a stream, in which the instrument has added `inForce`. */
  function take(received: CompassSample, levels: boolean, inForce: Offset): void {
    if (samples.length >= mostSamples) return
    const level = (sample: CompassSample) => (levels ? compensateTilt(sample) : sample)
    const sample = level(received)
    if (!stepFilter(sample)) return
    rawSamples.push(level(withoutOffset(received, inForce)))
    const count = samples.push(sample)
    if (performance.now() - drawnAt < drawingIntervalMs && count < mostSamples) return
    drawnAt = performance.now()
    try {
      drawNewSamples(count)
      if (count === 1 || count === 10 || count - refitMark >= magnetometer.refitStep) refit(count)
      showCoverage(count)
    } catch (failure) {
      // It must not end the stream, whose samples are good.
      console.error('The compass samples could not be drawn', failure)
    }
  }

  /** Draws the samples as if they were arriving. */
  async function replay(isAborted: () => boolean): Promise<void> {
    for (let count = 1; count <= samples.length && !isAborted(); count++) {
      drawNewSamples(count)
      if (count === 1 || count === 10 || count % 100 === 0) {
        refit(count)
        showCoverage(count)
      }
      if (count % 10 === 0) await passFrame()
    }
    field.clearLineSeries()
  }

  /** Judges all samples and draws the result. Throws when they give none. */
  async function calculate(): Promise<void> {
    readings.sampleCount = samples.length
    const result = finalCalculation(samples, readings.calculatedOffset, getSettings())
    const { offset, deviation, verdict, fit } = result
    Object.assign(readings, { calculatedOffset: offset, deviationText: deviation.toFixed(2), verdict, isJudged: true })
    readings.isIncomplete = !result.coverage.hasUniformCoverage
    readings.current = samples.at(-1)
    // The charts' share gets a task of its own.
    await sleep(0)
    drawMarkers(result.coverage)
    if ('radii' in fit) {
      field.updateConfidenceEllipsoid(fit)
    } else {
      field.updateConfidenceEllipse(fit.outline)
      field.updateCorrectedData(fit.corrected)
    }
    normals.clearRaw()
    normals.updateData(result.series)
  }

  function drawNewSamples(count = samples.length): void {
    const { mode3D } = getSettings()
    const { step } = magnetometer.axisRange
    const magnitudes: number[] = []
    for (const point of samples.slice(drawnCount, count).map(pointOf)) {
      const size = magnitude(mode3D ? point : { ...point, z: 0 })
      if (size > field.scene.value.range && size < Infinity) field.setAxisLimits(Math.ceil(size / step) * step)
      field.updateData(point)
      magnitudes.push(size)
    }
    normals.updateData([magnitudes, [], []])
    drawnCount = count
    Object.assign(readings, { sampleCount: samples.length, current: samples[count - 1] })
  }

  function refit(count: number) {
    readings.calculatedOffset = refitOffsets(samples.slice(0, count), readings.calculatedOffset, getSettings())
    refitMark = count
  }

  function showCoverage(count: number) {
    drawMarkers(findCoverage(samples.slice(0, count).map(pointOf), readings.calculatedOffset, getSettings()))
  }

  function drawMarkers({ counts, threshold, coveredCount, hasUniformCoverage }: Coverage) {
    field.updateMarkers(counts, field.scene.value.range / 2, threshold)
    const offsets = readings.calculatedOffset.map(value => value.toFixed(4))
    console.debug(`[CC] dist: ${counts} covered: ${coveredCount} uniform: ${hasUniformCoverage} offsets: ${offsets}`)
  }

  const getRawSamples = (): readonly CompassSample[] => rawSamples
  return { field, normals, readings, getRawSamples, reset, clearCharts, take, drawNewSamples, replay, calculate }
}
