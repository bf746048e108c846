/*
 * Turns spectrum records into chart samples and passes them to a buffered history. Each new latest
 * record goes through `take`, which converts it, sets the page's frequency range and advances the
 * history, while `readHistory` converts the records still held. Both use `toSample`, and so share
 * the start, step and bin count that a record told last.
 */
import { toRef, watch } from 'vue'
import type { SpectrumSample } from '@/charts/dashboards/spectrum/spectrum-state'
import type { Translate } from '@/i18n/messages'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import type { LiveInstrument } from '@/instruments/objects/class-lookup'
import { useBufferedHistory } from '@/live/records/buffered-history'
import { collectSamplesInRange, readRawSafe, recordAt, toFloat32Array } from '@/live/records/columns'
import type { SpectrumRecord } from '@/live/records/records'
import { useLatestRecord } from '@/live/records/subscriptions'
import { createRangeAxisCache } from '@/live/velocity/velocity-samples'
import { useDiagnosticsStore } from '../store/diagnostics-store'

/** The instrument's spectra as samples for the dashboard: all that are held at first and after a pause, else the newest. */
export function useSpectrumFeed({ data, type }: Pick<LiveInstrument, 'data' | 'type'>, t: Translate) {
  const store = useDiagnosticsStore()
  const state = store.spectrumPageState
  const latest = useLatestRecord(data, 'SpectrumDataV3')
  const { getRangeAxis } = createRangeAxisCache()

  // What a record doesn't tell stays as it was.
  let startHz = 1000 * (state.minFrequency ?? 0)
  // In Hz, like the start. The page state and the range axis take kHz.
  let stepHz = 2000
  let bins = type === 'pellix2' ? 1024 : 512

  // A record without frequency data is passed over before it can change the shared values.
  function toSample({ dateTime, spectrumData, beamsAndBins }: SpectrumRecord): SpectrumSample | undefined {
    if (!spectrumData.frequencyData) return undefined
    startHz = spectrumData.startFrequency ?? startHz
    stepHz = spectrumData.stepFrequency ?? stepHz
    bins = beamsAndBins.numberOfBins ?? bins
    return {
      ts: dateTime.getTime(),
      frequency: getRangeAxis(bins, startHz / 1000, stepHz / 1000),
      amplitudes: spectrumData.frequencyData.map(beam => toFloat32Array(beam)),
    }
  }

  // A failure is reported and gives an empty list, so the caller needs no handling of its own.
  function readHistory(from?: number, to?: number): SpectrumSample[] {
    try {
      const held = readRawSafe(data, 'SpectrumDataV3')
      return collectSamplesInRange(held, (columns, index) => toSample(recordAt(columns, index)), from, to)
    } catch (failure) {
      reportFailure(failure, LogMap.UPDATE_DATA_FAILED, t('Logger.couldNotLoadSpectrum'))
      return []
    }
  }

  const history = useBufferedHistory({
    isPaused: toRef(store, 'isPaused'),
    getLatestTimestamp: () => latest.value?.dateTime.getTime(),
    readHistory,
  })

  // The shared values are this record's once `toSample` has run. The range is stored before the
  // history advances, as `readHistory` converts other records and may change them.
  function take(record: SpectrumRecord | undefined): void {
    try {
      const sample = record && toSample(record)
      if (!sample) return
      store.isLookingForData = false
      state.minFrequency = startHz / 1000
      // From 0 with 512 bins of 2000 Hz this gives 1024 kHz, the end of the last bin.
      state.maxFrequency = (startHz + stepHz * bins) / 1000
      history.advance(sample, sample.ts)
    } catch (failure) {
      reportFailure(failure, LogMap.UPDATE_DATA_FAILED, t('Logger.couldNotUpdateDashboard'))
    }
  }

  // A record that is there already is taken at once, without waiting for the next.
  watch(latest, take, { immediate: true })
  return { latest, ...history }
}
