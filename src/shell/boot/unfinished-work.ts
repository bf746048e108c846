import { watch } from 'vue'
import { LogMap } from '@/instruments/logging/logger'
import { reportSuccess } from '@/instruments/logging/report-success'
import { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useOwedSettings } from '@/instruments/running-work/owed-settings'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { sayOfWork, warnOfWork } from '@/instruments/running-work/work-texts'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { features } from '../features'

/** Whoever connects again after a broken test, diagnostics or calibration may deploy without ever opening their pages. */
export function mendUnfinishedWork(): void {
  const store = useInstrumentStore()
  watch(
    () => store.eState === 'Command' && store.instrument,
    async instrument => {
      // One that was measuring is in command mode before it is read, and is shown anew afterwards.
      if (!(instrument instanceof OrvexInstrument) || !instrument.isConnected.value || !instrument.isInitialized) return
      await giveSettingsBack(instrument)
      await features.restoreCompassOffsets()
    },
  )
}

async function giveSettingsBack(instrument: OrvexInstrument): Promise<void> {
  const name = useOwedSettings().takeUp(instrument)
  if (!name) return
  const undoing = await useRunningWork().run({ name, needs: 'instrument', isBrief: true }, () =>
    features.undo[name](instrument),
  )
  const message = `${sayOfWork('leftUnfinished', name)} ${sayOfWork(undoing ?? 'notUndone', name)}`
  if (undoing === 'undone') reportSuccess(message, LogMap.COMMAND_OK)
  else warnOfWork(message)
}
