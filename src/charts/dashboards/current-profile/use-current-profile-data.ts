import { ref, shallowRef, toValue, watch, type MaybeRefOrGetter, type Ref } from 'vue'
import type { AxisRange, ChartSeries, HeatmapSeries } from '../../chart-types'
import {
  BeamHistory,
  copyBeam,
  createBeamDataSet,
  isSameAxis,
  perBeam,
  stepOfAxis,
  type BeamSample,
} from '../beam-history'
import { beamLabel } from '../beam-label'
import type { CurrentProfileDashboardState, CurrentProfileSample } from './current-profile-state'

export type BeamField = Exclude<keyof CurrentProfileSample, 'ts' | 'range' | 'coordinateSystem'>

const beamKeys = ['beam1', 'beam2', 'beam3']

/** The cursors and ranges that the charts of all quantities have in common. */
type SharedRangeState = ReturnType<typeof createRangeState>

function createRangeState() {
  return {
    /** The far end first. */
    yRange: shallowRef<AxisRange>({ start: 60, end: 0 }),
    yLineValue: ref(2),
    axisRangeRange: shallowRef<AxisRange>({ start: 0, end: 60 }),
    heatmapXRange: ref(60_000),
    /** Where the time axes stand during a pause. */
    pausedXRange: shallowRef<AxisRange>(),
    xLineValueTime: ref(2000),
    yStartStepHeatMap: { start: 0, step: 1 },
    rangeStep: ref(1),
  }
}

interface CurrentProfileDataOptions {
  beamFields?: readonly BeamField[]
  /** The instance that is given none makes it, sets it from its samples, and must be fed first. */
  sharedRangeState?: SharedRangeState
  /** What a paused window shows is not dropped. */
  isPaused?: MaybeRefOrGetter<boolean>
}

/** One quantity of a stream of profiles: as a heatmap, as the profile at a time, and as the time series of a cell. */
export function useCurrentProfileData(options: CurrentProfileDataOptions = {}) {
  const { beamFields = ['amplitudeBeam1', 'amplitudeBeam2', 'amplitudeBeam3'], isPaused = false } = options
  const shared = options.sharedRangeState ?? createRangeState()
  const history = new BeamHistory(beamKeys)
  const atTimeDataset = createBeamDataSet('range', beamKeys)
  /** More than one where an instrument takes turns between two configurations. */
  const axes: BeamSample['axis'][] = []
  let shownProfile: BeamSample | undefined

  function copy(sample: CurrentProfileSample): BeamSample {
    let axis = axes.find(known => isSameAxis(known, sample.range))
    if (!axis) axes.push((axis = Float64Array.from(sample.range)))
    // Speed and direction name one field three times.
    const copies = new Map([...new Set(beamFields)].map(field => [field, copyBeam(sample[field], sample.range.length)]))
    return { ts: sample.ts, axis, beams: beamFields.flatMap(field => copies.get(field) ?? []) }
  }

  function addMultipleData(samples: readonly CurrentProfileSample[]) {
    const copies = samples.filter(sample => sample.range.length > 0).map(copy)
    if (copies.length === 0) return
    if (!options.sharedRangeState)
      copies.forEach((sample, i) => followCells(shared, sample.axis, !history.newest && i === 0))
    const { yLineValue, heatmapXRange } = shared
    history.add(copies, { cursor: yLineValue.value, spanMs: heatmapXRange.value, isPaused: toValue(isPaused) })
    showProfile()
  }

  function showProfile() {
    const profile = history.nearestTo(shared.xLineValueTime.value)
    if (!profile || profile === shownProfile) return
    shownProfile = profile
    atTimeDataset.setSamples({ range: profile.axis, ...perBeam(beamKeys, beam => profile.beams[beam]) })
  }

  watch(shared.xLineValueTime, showProfile, { flush: 'sync' })

  const seriesOf = <Mapping>(mappingOf: (key: string) => Mapping) =>
    beamKeys.map((key, beam) => ({ label: beamLabel(beam), mapping: mappingOf(key) }))

  return {
    ...shared,
    sharedRangeState: shared,
    addData: (sample: CurrentProfileSample) => addMultipleData([sample]),
    addMultipleData,
    atTimeDataset,
    atRangeDataset: history.atRangeDataset,
    heatMapDataset: history.heatMapDataset,
    heatmapSeries: seriesOf(values => ({ x: 'x', values })) as HeatmapSeries[],
    sliceSeries: seriesOf(x => ({ x, y: 'range' })) as ChartSeries[],
    timeSeries: seriesOf(y => ({ x: 'ts', y })) as ChartSeries[],
  }
}

export type CurrentProfileData = ReturnType<typeof useCurrentProfileData>

function followCells(shared: SharedRangeState, range: ArrayLike<number>, isFirst: boolean) {
  const [near, far] = [range[0], range[range.length - 1]]
  if (isFirst) {
    shared.axisRangeRange.value = { start: near, end: far }
    shared.yRange.value = { start: far, end: near }
    shared.rangeStep.value = stepOfAxis(range)
    Object.assign(shared.yStartStepHeatMap, { start: near, step: shared.rangeStep.value })
  }
  const cursor = shared.yLineValue.value
  if (isFirst || cursor > far || cursor < near) shared.yLineValue.value = range[Math.floor(range.length / 2)]
}

/** The value axis of each quantity. Any change of the state's limits puts all five back. */
export function useCurrentProfileValueRanges(state: Readonly<Ref<CurrentProfileDashboardState>>) {
  const names = ['velocity', 'speed', 'direction', 'amplitude', 'correlation'] as const
  const limitsOf = (name: (typeof names)[number]) => ({
    start: state.value[`${name}Min`],
    end: state.value[`${name}Max`],
  })
  const ranges = {
    velocityValueRange: shallowRef<AxisRange>(limitsOf('velocity')),
    speedValueRange: shallowRef<AxisRange>(limitsOf('speed')),
    directionValueRange: shallowRef<AxisRange>(limitsOf('direction')),
    amplitudeValueRange: shallowRef<AxisRange>(limitsOf('amplitude')),
    correlationValueRange: shallowRef<AxisRange>(limitsOf('correlation')),
  }

  function applyStateValueRanges() {
    for (const name of names) ranges[`${name}ValueRange`].value = limitsOf(name)
  }

  watch(() => JSON.stringify(names.map(limitsOf)), applyStateValueRanges)
  return { ...ranges, applyStateValueRanges }
}
