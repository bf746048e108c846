import { toRef, type Ref } from 'vue'
import { disableSpeedAndDirection } from '@/charts/dashboards/current-profile/speed-and-direction'
import type { Translate } from '@/i18n/messages'
import { LogMap, logger } from '@/instruments/logging/logger'
import type { LiveInstrument } from '@/instruments/objects/class-lookup'
import { useVelocityHistory } from '../records/buffered-history'
import { collectSamplesInRange, readRawSafe, recordAt } from '../records/columns'
import { requireProfiler } from '../records/profilers'
import type { Columns, Df8Record, ProfileRecord } from '../records/records'
import type { VelocityPageState } from '../store/page-states'
import { feedDashboard, onRedraw } from '../store/pause-and-redraw'
import { useTestInstrumentStore } from '../store/test-instrument-store'
import {
  buildDf3VelocitySample,
  createRangeAxisCache,
  df8VelocitySample,
  type VelocityChartSample,
} from './velocity-samples'

export type VelocityFeed = ReturnType<typeof useVelocityHistory<VelocityChartSample>>

interface FeedOptions<Shown> {
  instrument: LiveInstrument
  /** What the view shows now; it stands still during a pause. */
  shown: Readonly<Ref<Shown | undefined>>
  state: VelocityPageState
  t: Translate
}

/**
 * The samples of a profiler's records for the current-profile dashboard. Bursts and averages may come as one class, each
 * with cells and coordinates of its own: it gets the bursts, which have the lower id, and averages until one comes.
 */
export function useProfileFeed(
  className: 'VelocityDataV3' | 'CurrentProfileDataV7',
  { instrument, shown, state, t }: FeedOptions<ProfileRecord>,
): VelocityFeed {
  requireProfiler(instrument)
  const rangeAxes = createRangeAxisCache()
  const toSample = (record: ProfileRecord) => buildDf3VelocitySample(record, rangeAxes.getRangeAxis)
  const feed: VelocityFeed = useVelocityHistory({
    isPaused: toRef(useTestInstrumentStore(), 'isPaused'),
    getLatestTimestamp: () => shown.value?.dateTime.getTime(),
    readHistory(from, to) {
      const held: Columns<ProfileRecord> | undefined = readRawSafe(instrument.data, className)
      const { value: drawnId } = feed.recordId
      const read = (columns: Columns<ProfileRecord>, index: number) =>
        columns.id[index] === drawnId ? toSample(recordAt(columns, index)) : undefined
      return collectSamplesInRange(held, read, from, to)
    },
  })
  feedDashboard(shown, {
    take(record) {
      const { value: drawnId = Infinity } = feed.recordId
      if (record.id > drawnId) return
      if (record.id < drawnId) feed.reset()
      feed.recordId.value = record.id
      followCoordinateSystem(feed, record.beamsCoordsCells.coordinateSystem, state, t)
      feed.beamCount.value = record.beamsCoordsCells.numberOfBeams === 2 ? 2 : 3
      if (record.beamsCoordsCells.numberOfCells <= 1) state.showProfile = false
      feed.advance(toSample(record), record.dateTime.getTime())
    },
    reset() {
      feed.reset()
      feed.recordId.value = undefined
      rangeAxes.reset()
    },
  })
  return feed
}

/** The same of a Pellix2's batches. While they play only the last record of each is drawn; histories bring all. */
export function usePointFeed({ instrument, shown, state, t }: FeedOptions<Columns<Df8Record>>): VelocityFeed {
  const feed = useVelocityHistory({
    isPaused: toRef(useTestInstrumentStore(), 'isPaused'),
    readHistory: (from, to) =>
      collectSamplesInRange(readRawSafe(instrument.data, 'TavrelDataFormat8'), df8VelocitySample, from, to),
  })
  feedDashboard(shown, {
    take(batch) {
      const last = batch.dateTime.length - 1
      if (!batch.includedData[last].velocityIncluded) return void (state.showSensorData = true)
      followCoordinateSystem(feed, batch.status[0].coordinateSystem, state, t)
      feed.advance(df8VelocitySample(batch, last), batch.dateTime[last].getTime())
    },
    reset: feed.reset,
  })
  return feed
}

/** Switches on the views that suit the instrument, now and after every redraw, which first calls `resetState`. */
export function useVelocityViews(instrument: LiveInstrument, state: VelocityPageState, resetState: () => void): void {
  const hasCells = !instrument.isCurrentMeter && instrument.type !== 'pellix2'
  const fitViews = () => {
    state.showProfile = hasCells
    state.showHeatmap &&= hasCells
  }
  fitViews()
  onRedraw(() => {
    resetState()
    fitViews()
  })
}

function followCoordinateSystem(feed: VelocityFeed, system: string, state: VelocityPageState, t: Translate): void {
  feed.coordinateSystem.value = system
  disableSpeedAndDirection(state, system, t, message => {
    void logger.genericLog(message, { level: 'DEBUG', code: LogMap.CONVERT_DATA_FAILED, notifyUser: true })
  })
}
