/*
 * Turns a stream of spectra into the datasets, axis ranges and cursor values that the views of a
 * spectrum dashboard share. The first usable spectrum creates the store and thereby fixes the bin
 * axis and the number of beams; until then the datasets are undefined and the series lists empty.
 * A batch is copied, added to both means and to the history, and then written out once. The order
 * matters, because the cursors must lie on the axis before the history reads them, and the
 * datasets are written from what the history holds.
 */
import { computed, ref, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import type { AxisRange, ChartSeries, HeatmapSeries } from '../../chart-types'
import type { XYDataSet } from '../../data/xy-data-set'
import { BeamHistory, copyBeam, createBeamDataSet, perBeam, stepOfAxis, type BeamSample } from '../beam-history'
import { beamLabel } from '../beam-label'
import { computeDistribution } from './distribution'
import { SpectrumMean, WindowMean } from './spectrum-mean'
import { spectrumChartsResetCounter, type BeamReading, type SpectrumSample } from './spectrum-state'

/**
 * Counts from 1: index 0 gives amplitudeBeam1. These names are the column keys of the datasets,
 * and the series mappings refer to them.
 */
export function amplitudeBeamField(beamIndex: number): string {
  return `amplitudeBeam${beamIndex + 1}`
}

/** A time cursor farther than this outside the history leaves the slice as it is. */
const sliceReachMs = 500

interface SpectrumDataOptions {
  axisLimits: MaybeRefOrGetter<{ frequency?: AxisRange; amplitude: AxisRange }>
  /** What a paused window shows is not dropped. */
  isPaused?: MaybeRefOrGetter<boolean>
}

/** Everything that a spectrum dashboard draws, made from a stream of spectra, and the cursors that its views share. */
export function useSpectrumDashboardData({ axisLimits, isPaused = false }: SpectrumDataOptions) {
  // Set once, by the first usable spectrum. The computed datasets below depend on this ref alone;
  // new values reach them by writes into the same dataset objects.
  const store = shallowRef<Store>()
  const beamCount = computed(() => store.value?.beamKeys.length ?? 0)
  const view = {
    xLineValueFrequency: ref<number | null>(),
    yData: shallowRef<BeamReading[]>(),
    yLineValue: ref(0),
    xLineValueTime: ref(2000),
    xRangeTop: shallowRef<AxisRange>({ start: 0, end: 1 }),
    xRangeBottom: shallowRef<AxisRange>({ start: 0, end: 1 }),
    axisAmplitudeRangeTop: shallowRef<AxisRange>({ start: 0, end: 1 }),
    axisAmplitudeRangeBottom: shallowRef<AxisRange>({ start: 0, end: 1 }),
    heatmapXRange: ref(60_000),
    /** Where the time axes stand during a pause. */
    pausedXRange: shallowRef<AxisRange>(),
    histogramYRange: shallowRef<AxisRange>({ start: 0, end: 100 }),
    yStartStepHeatMap: { start: 0, step: 1 },
    dataFrequencyRange: shallowRef<AxisRange>(),
  }

  // Two copies, so that the top and bottom charts share no range object.
  function showFrequencies(range: AxisRange) {
    view.xRangeTop.value = { ...range }
    view.xRangeBottom.value = { ...range }
  }

  function showAmplitudes(range: AxisRange) {
    view.axisAmplitudeRangeTop.value = { ...range }
    view.axisAmplitudeRangeBottom.value = { ...range }
  }

  function applyAxisLimits() {
    const { frequency, amplitude } = toValue(axisLimits)
    showAmplitudes(amplitude)
    // Once a spectrum has come, its own bins decide the frequency range, and a change of the
    // limits moves only the amplitudes.
    if (store.value || !frequency) return
    showFrequencies(frequency)
    // A plain object, changed in place: nothing that reads it is notified.
    view.yStartStepHeatMap.start = frequency.start
  }

  // Replaces the provisional frequency range by that of the data. An axis of 10, 12, 14 gives the
  // range 10 to 14 and a heatmap that starts at 10 with step 2.
  function begin(first: SpectrumSample) {
    const created = createStore(first)
    const { axis } = created
    view.dataFrequencyRange.value = { start: axis[0], end: axis[axis.length - 1] }
    showFrequencies(view.dataFrequencyRange.value)
    Object.assign(view.yStartStepHeatMap, { start: axis[0], step: stepOfAxis(axis) })
    return (store.value = created)
  }

  // Spectra without bins or beams are skipped. The others are taken to be in time order and to
  // have the bins of the first spectrum: their own frequency arrays are not looked at again.
  function addMultipleData(samples: readonly SpectrumSample[]) {
    const usable = samples.filter(sample => sample.frequency.length > 0 && sample.amplitudes.length > 0)
    if (usable.length === 0) return
    const target = store.value ?? begin(usable[0])
    const { axis, beamKeys, history, windowMean, cumulativeMean } = target
    // Checked for the whole batch before any of it is added, so a wrong beam count leaves the
    // means and the history as they were.
    if (usable.some(sample => sample.amplitudes.length !== beamKeys.length)) {
      throw new Error('samples input does not match schema')
    }
    // The caller may fill the same arrays again for its next spectrum, so the history must not
    // hold on to them.
    const copies = usable.map(({ ts, amplitudes }): BeamSample => {
      return { ts, axis, beams: amplitudes.map(values => copyBeam(values, axis.length)) }
    })
    // The means need every sample, although the datasets show just the state after the last one.
    for (const copy of copies) {
      windowMean.add(copy)
      cumulativeMean.add(copy)
    }

    const middle = axis[Math.floor(axis.length / 2)]
    // Written as a negation so that NaN is replaced too. The initial 0 lies outside an axis of 10
    // to 14 and becomes 12, while a cursor within the axis stays where the user put it.
    if (!(view.yLineValue.value >= axis[0] && view.yLineValue.value <= axis[axis.length - 1]))
      view.yLineValue.value = middle
    // Fills in a missing cursor only. One outside the axis is kept, and readCursor clamps it.
    view.xLineValueFrequency.value ??= middle
    const { yLineValue, heatmapXRange } = view
    // The cursor is passed along with the new samples, so a move of yLineValue shows in the time
    // series from the next spectrum on.
    history.add(copies, { cursor: yLineValue.value, spanMs: heatmapXRange.value, isPaused: toValue(isPaused) })
    // After history.add, since it reads the newest spectrum. The watcher below covers just the
    // moves of the cursor.
    readCursor()
    writeDatasets(target, view.xLineValueTime.value)
  }

  function readCursor() {
    const newest = store.value?.history.newest
    const cursor = view.xLineValueFrequency.value
    // With a single bin or a step of 0 there is nothing to divide by, and the last reading stays.
    if (!newest || typeof cursor !== 'number' || newest.axis.length < 2 || stepOfAxis(newest.axis) === 0) return
    // On an axis of 10, 12, 14 a cursor at 12.9 gives 2.9 / 2 = 1.45 and so bin 1; one at 99 gives
    // 45, which is clamped to 2.
    const nearest = Math.round((cursor - newest.axis[0]) / stepOfAxis(newest.axis))
    const bin = Math.max(0, Math.min(newest.axis.length - 1, nearest))
    view.yData.value = newest.beams.map((values, beam) => ({ name: beamLabel(beam), values: [values[bin]] }))
  }

  // By their numbers: the state changes for many other reasons, and none of them may undo the user's zoom.
  watch(() => JSON.stringify(toValue(axisLimits)), applyAxisLimits, { immediate: true })
  // A moved cursor is read again at once from the newest spectrum, even when no new one comes.
  watch(view.xLineValueFrequency, readCursor)

  // One series per beam, in the order of beamKeys. The callers supply what differs: which column
  // goes on which axis.
  const seriesOf = <Series>(describe: (field: string) => Series) =>
    computed(() => store.value?.beamKeys.map((field, beam) => ({ label: beamLabel(beam), ...describe(field) })) ?? [])

  return {
    ...view,
    addData: (sample: SpectrumSample) => addMultipleData([sample]),
    addMultipleData,
    showFrequencies,
    showAmplitudes,
    beamCount,
    spectrumChartsResetCounter,
    datasetContinuous: computed(() => store.value?.continuous),
    datasetAvgLast60: computed(() => store.value?.avgLast60),
    datasetAvgCumulative: computed(() => store.value?.avgCumulative),
    heatMapDataset: computed(() => store.value?.history.heatMapDataset),
    atTimeDataset: computed(() => store.value?.atTime),
    atRangeDataset: computed(() => store.value?.history.atRangeDataset),
    histogramDataset: computed(() => store.value?.histogram),
    lineSeriesTop: seriesOf<Omit<ChartSeries, 'label'>>(y => ({ mapping: { x: 'frequency', y } })),
    heatmapSeries: seriesOf<Omit<HeatmapSeries, 'label'>>(values => ({ mapping: { x: 'x', values } })),
    sliceSeries: seriesOf<Omit<ChartSeries, 'label'>>(x => ({ mapping: { x, y: 'frequency' } })),
    timeSeries: seriesOf<Omit<ChartSeries, 'label'>>(y => ({ mapping: { x: 'ts', y } })),
    histogramSeries: seriesOf<Omit<ChartSeries, 'label'>>(y => ({
      mapping: { x: 'x', y },
      curvePreprocessing: { type: 'step', step: 'after' },
      isFilled: true,
    })),
  }
}

export type SpectrumDashboardData = ReturnType<typeof useSpectrumDashboardData>

type Store = ReturnType<typeof createStore>

/** The first spectrum settles the beams and the bins. */
function createStore({ frequency, amplitudes }: SpectrumSample) {
  const beamKeys = amplitudes.map((_, beam) => amplitudeBeamField(beam))
  // The axis is copied as well, so that the caller's array cannot move the bins later. The means
  // get their size here and cannot take another bin count afterwards.
  return {
    axis: Float64Array.from(frequency),
    beamKeys,
    history: new BeamHistory(beamKeys),
    windowMean: new WindowMean(beamKeys.length, frequency.length),
    cumulativeMean: new SpectrumMean(beamKeys.length, frequency.length),
    continuous: createBeamDataSet('frequency', beamKeys),
    avgLast60: createBeamDataSet('frequency', beamKeys),
    avgCumulative: createBeamDataSet('frequency', beamKeys),
    atTime: createBeamDataSet('frequency', beamKeys),
    histogram: createBeamDataSet('x', beamKeys),
  }
}

/** Once for a whole batch: only its last state can be seen. */
function writeDatasets(store: Store, cursorTime: number) {
  const { axis, beamKeys, history } = store
  const { oldest, newest } = history
  if (!oldest || !newest) return
  // Writing from the start would keep an old tail, but the axis never changes its length, so each
  // write covers the whole column.
  const write = (dataset: XYDataSet, valuesOf: (beam: number) => ArrayLike<number>) =>
    dataset.writeSamples({ frequency: axis, ...perBeam(beamKeys, valuesOf) })

  write(store.continuous, beam => newest.beams[beam])
  write(store.avgLast60, beam => store.windowMean.meansOf(beam))
  write(store.avgCumulative, beam => store.cumulativeMean.meansOf(beam))

  // For a history from 0 to 4950 ms the cursor may stand from -500 up to, but not at, 5450.
  // Outside that, atTime is not written and keeps the last slice.
  const isInReach = cursorTime >= oldest.ts - sliceReachMs && cursorTime < newest.ts + sliceReachMs
  const slice = isInReach ? history.nearestTo(cursorTime) : undefined
  if (slice) write(store.atTime, beam => slice.beams[beam])

  // The bars count the values of the time series, the amplitudes at the yLineValue cursor over
  // time, not those of one spectrum. Hence this follows history.add.
  const series = history.atRangeDataset.readBack().data
  const { x, percentages } = computeDistribution(beamKeys.map(key => series[key]))
  store.histogram.writeSamples({ x, ...perBeam(beamKeys, beam => percentages[beam]) })
}
