import { writtenBack } from '@/instruments/objects/configuration'
import type { LiveInstrument } from '@/instruments/objects/class-lookup'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'

/** Scripts change settings unseen, and planning must not show the old plan as the instrument's. */
export async function rereadSettings(instrument: LiveInstrument): Promise<void> {
  try {
    await useInstrumentStore().updateInstrument()
  } catch (failure) {
    forgetSettings(instrument)
    throw failure
  }
  if (instrument.eState.value !== 'Command') forgetSettings(instrument)
}

/** For an instrument that can't be asked now. Planning asks for what is missing, and saves no plan without it. */
export function forgetSettings(instrument: LiveInstrument): void {
  const instrumentStore = useInstrumentStore()
  if (instrumentStore.instrument !== instrument) return
  // The line's settings stay: no script has changed them, and they tell when the instrument falls asleep.
  const { instrument: _line, ...measuring } = writtenBack(instrument.config.value, false)
  const kept = Object.entries(instrument.config.value).filter(([name]) => !(name in measuring))
  instrument.config.value = Object.fromEntries(kept)
  // All is read again when it next enters command mode.
  instrument.isInitialized = false
  instrumentStore.settingsRevision++
}
