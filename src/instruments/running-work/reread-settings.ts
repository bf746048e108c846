import { LogMap } from '../logging/logger'
import { reportFailure } from '../logging/report-failure'
import { hasOpenLink, type LiveInstrument } from '../objects/class-lookup'
import { writtenBack } from '../objects/configuration'
import { useInstrumentStore } from '../stores/instrument-store'

/** Defaults and scripts change settings unseen, and planning must not show the old plan as the instrument's. */
export async function rereadSettings(instrument: LiveInstrument): Promise<void> {
  if (!hasOpenLink(instrument)) return
  try {
    await useInstrumentStore().updateInstrument()
  } catch (failure) {
    // The end of the link is told by itself.
    const isNews = hasOpenLink(instrument)
    reportFailure(failure, LogMap.INSTRUMENT_UPDATE_FAILED, 'Updating instrument failed', isNews)
    forgetSettings(instrument)
  }
  if (instrument.readiness.value !== 'ready') forgetSettings(instrument)
}

/** For an instrument that can't be asked now. Planning asks for what is missing, and saves no plan without it. */
export function forgetSettings(instrument: LiveInstrument): void {
  const instrumentStore = useInstrumentStore()
  if (instrumentStore.instrument !== instrument) return
  // The line's settings stay: no script has changed them, and they tell when the instrument falls asleep.
  const { instrument: _line, ...measuring } = writtenBack(instrument.config.value, false)
  // Or planning would ask for them for ever.
  if (Object.keys(measuring).length === 0) return
  const kept = Object.entries(instrument.config.value).filter(([name]) => !(name in measuring))
  instrument.config.value = Object.fromEntries(kept)
  // All is read again when it next enters command mode.
  instrument.isInitialized = false
  instrumentStore.settingsRevision++
}
