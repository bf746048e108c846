import { closesWithOk, confirmDialog } from '@/components/confirm-dialog'
import type { Translate } from '@/i18n/messages'
import { LogMap, logger } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { reportSuccess } from '@/instruments/logging/report-success'
import { runUnattended } from '@/instruments/objects/connected-instrument'
import { explainFailure } from '@/instruments/objects/explain-failure'
import { requireSameInstrument } from '@/instruments/running-work/same-instrument'
import { sayOfWork } from '@/instruments/running-work/work-texts'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { deepCopy } from '../document/field'
import { usePlanningStore } from '../store/planning-store'
import ConfirmCommands from './ConfirmCommands.vue'
import { isCommandReady } from './instrument-access'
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

  /** They could erase the recorder, and he may never have seen them. */
  async function confirmFileCommands(): Promise<boolean> {
    const componentProps = { commands: planningStore.deployment.customCommands.value }
    const isConfirmed = await closesWithOk({ component: ConfirmCommands, componentProps })
    if (isConfirmed) planningStore.acceptFileCommands()
    return isConfirmed
  }

  return async function saveConfiguration(notifyUser: boolean, uploadDeployFile: boolean): Promise<boolean> {
    if (planningStore.deploymentBuilder.hasAlerts() && !(await confirmAlerts())) return false
    if (planningStore.hasFileCommands() && !(await confirmFileCommands())) return false
    if (planningStore.isSavingDeploymentConfiguration) return false
    const { instrument } = instrumentStore
    if (!isCommandReady(instrument)) return true

    planningStore.isSavingDeploymentConfiguration = true
    let isBegun = false
    try {
      planningStore.updateDeploymentInfo()
      const configuration = planningStore.getInstrumentConfiguration()
      if (!configuration) return true
      // The user can go on editing during the minute that this may take.
      const document = deepCopy(planningStore.deployment)
      await requireSameInstrument(instrument)
      await writeDeployment(instrument, document, configuration, {
        withDeployFile: uploadDeployFile,
        onClockSet: news => reportSuccess(news, LogMap.UPDATE_TIME_OK),
        async onBegin() {
          isBegun = true
          await planningStore.noteWriting(instrument, document)
        },
      })
      // A start, which alone brings the file, is done only when it has begun.
      if (!uploadDeployFile) await planningStore.noteWritten(instrument)
      const code = LogMap.PLANNING_SAVE_OK
      runUnattended(logger.genericLog('Instrument configured (but not started).', { code, notifyUser }))
      return true
    } catch (failure) {
      const reason = await explainFailure(instrument, failure)
      const explained = isBegun ? `${reason.replace(/\.$/, '')}. ${sayOfWork('save.cost', 'save')}` : reason
      reportFailure(failure, LogMap.PLANNING_SAVE_ERROR, `Could not configure instrument. ${explained}`)
      return false
    } finally {
      planningStore.isSavingDeploymentConfiguration = false
    }
  }
}
