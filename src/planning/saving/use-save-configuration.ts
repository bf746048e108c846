import { confirmDialog } from '@/components/confirm-dialog'
import type { Translate } from '@/i18n/messages'
import { LogMap, logger } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { runUnattended } from '@/instruments/objects/connected-instrument'
import { explainFailure } from '@/instruments/objects/explain-failure'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { deepCopy } from '../document/field'
import { usePlanningStore } from '../store/planning-store'
import { isCommandReady } from './instrument-access'
import { toDateTimeText } from './instrument-clock'
import { writeDeployment } from './write-deployment'

/**
 * Gives the save of the store's plan to the instrument. Its result is false when the user declined, when another save
 * runs, and after a failure, which it has told the user itself: the instrument may then be on factory settings, and must
 * not be started. Without an instrument that takes a plan it does nothing, and its result is true.
 */
export function useSaveConfiguration(t: Translate) {
  const planningStore = usePlanningStore()
  const instrumentStore = useInstrumentStore()

  const confirmAlerts = () =>
    confirmDialog(
      t('planningContent.confirm'),
      t('planningContent.confFirmSaveConfig'),
      t('planningContent.save'),
      t('planningContent.discard'),
    )

  return async function saveConfiguration(notifyUser: boolean, uploadDeployFile: boolean): Promise<boolean> {
    if (planningStore.deploymentBuilder.hasAlerts() && !(await confirmAlerts())) return false
    if (planningStore.isSavingDeploymentConfiguration) return false
    const { instrument } = instrumentStore
    if (!isCommandReady(instrument)) return true

    planningStore.isSavingDeploymentConfiguration = true
    try {
      planningStore.updateDeploymentInfo()
      const configuration = planningStore.getInstrumentConfiguration()
      if (!configuration) return true
      // The user can go on editing during the minute that this may take.
      const document = deepCopy(planningStore.deployment)
      const onClockSet = (time: Date) => reportClock(time, document.useUTC.value)
      await writeDeployment(instrument, document, configuration, { withDeployFile: uploadDeployFile, onClockSet })
      const code = LogMap.PLANNING_SAVE_OK
      runUnattended(logger.genericLog('Instrument configured (but not started).', { code, notifyUser }))
      return true
    } catch (failure) {
      const reason = await explainFailure(instrument, failure)
      reportFailure(failure, LogMap.PLANNING_SAVE_ERROR, `Could not configure instrument. ${reason}`)
      return false
    } finally {
      planningStore.isSavingDeploymentConfiguration = false
    }
  }
}

function reportClock(time: Date, utc: boolean) {
  const text = `Instrument clock set to ${toDateTimeText(time, utc)}${utc ? ' (UTC)' : ''}`
  runUnattended(logger.genericLog(text, { code: LogMap.UPDATE_TIME_OK, notifyUser: true }))
}
