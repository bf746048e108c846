import { useRouter } from 'vue-router'
import { closesWithOk, confirmDialog } from '@/components/confirm-dialog'
import { usePlanningI18n } from '@/i18n/planning/planning-messages'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { explainFailure } from '@/instruments/objects/explain-failure'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import type { WorkName } from '@/instruments/running-work/work-texts'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import type { InductiveModemImpedance } from '../document/deployment'
import { isCommandReady } from '../saving/instrument-access'
import { useConfirmWavesDepth } from '../saving/use-confirm-waves-depth'
import { useSaveConfiguration } from '../saving/use-save-configuration'
import { usePlanningStore } from '../store/planning-store'
import CheckInductiveModem from './CheckInductiveModem.vue'
import DeploymentSummary from './DeploymentSummary.vue'
import { describeTimeToStart, startDeployment, type Start } from './start-deployment'
import { useStartStore } from './start-store'

/** The two things that can be done with a finished plan. Both need an instrument that takes commands. */
export function useDeploymentActions() {
  const { t, locale } = usePlanningI18n()
  const router = useRouter()
  const instrumentStore = useInstrumentStore()
  const store = usePlanningStore()
  const startStore = useStartStore()
  const saveConfiguration = useSaveConfiguration(t)
  const confirmWavesDepth = useConfirmWavesDepth(t)

  const isReady = (instrument: OrvexInstrument) =>
    instrument === instrumentStore.instrument && isCommandReady(instrument)

  return {
    startDeployment: () => run('start', deploy, LogMap.COMMAND_ERROR, 'Could not start deployment.'),
    saveAndTest: () => run('save', saveAndTest, LogMap.PLANNING_SAVE_ERROR, 'Could not save to instrument.'),
  }

  async function run(
    name: WorkName,
    action: (instrument: OrvexInstrument) => Promise<void>,
    code: number,
    lead: string,
  ) {
    const { instrument } = instrumentStore
    if (!isCommandReady(instrument)) return
    await startStore.runAlone(name, async () => {
      try {
        await action(instrument)
      } catch (failure) {
        await report(instrument, failure, code, lead)
        // The reply to its start was lost: every page would take it for deployed, and only another connect can tell.
        if (instrument.readiness.value === 'deployed') await disconnect(instrument)
      }
    })
  }

  async function deploy(instrument: OrvexInstrument) {
    // The save passes over such an instrument without a word, and it would start on whatever settings it has.
    if (!store.getInstrumentConfiguration()) throw new Error('Deployments of this kind of instrument cannot be planned')
    const start: Start = {
      t,
      confirm: confirmDialog,
      confirmWavesDepth,
      testImpedance,
      confirmDeploymentSummary: () => closesWithOk({ component: DeploymentSummary }),
      isReady: () => isReady(instrument),
      async onChecked() {
        startStore.deploying = true
        // Until the start command is taken: in the next run the instrument's own settings would have no start time.
        await store.noteWriting(instrument, store.deployment)
      },
      save: () => saveConfiguration(false, true),
    }
    const startTime = await startDeployment(instrument, store.deployment, start)
    if (!startTime) return
    await store.noteWritten(instrument)
    void tellSuccess(instrument, startTime)
  }

  async function saveAndTest(instrument: OrvexInstrument) {
    startStore.testing = true
    if ((await saveConfiguration(true, false)) && isReady(instrument)) await router.push({ name: 'testInstrument' })
  }

  function testImpedance(instrument: OrvexInstrument) {
    const keep = (result: InductiveModemImpedance) => (store.inductiveModemImpedance = result)
    const componentProps = { instrument, 'onUpdate:inductiveModemImpedance': keep }
    return closesWithOk({ component: CheckInductiveModem, componentProps })
  }

  async function tellSuccess(instrument: OrvexInstrument, startTime: Date) {
    const duration = describeTimeToStart(startTime, t, locale.value)
    const isAcknowledged = await closesWithOk({
      title: t('planningContent.deploy'),
      // Only texts of our own stand in it.
      html: true,
      message: `${t('planningContent.successfulDeployment')}<br><br>${t('planningContent.timeToStart', { duration })}`,
      ok: { label: t('planningContent.ok'), color: 'secondary', unelevated: true, noCaps: true },
    })
    if (!isAcknowledged) return
    await disconnect(instrument)
    await router.push({ name: 'connection' })
  }
}

async function disconnect(instrument: OrvexInstrument) {
  try {
    if (instrument.isConnected.value) await instrument.device.disconnect()
  } catch (failure) {
    await report(instrument, failure, LogMap.COMMAND_ERROR, 'Could not disconnect from instrument.')
  }
}

async function report(instrument: OrvexInstrument, failure: unknown, code: number, lead: string) {
  const reason = await explainFailure(instrument, failure)
  reportFailure(failure, code, `${lead} ${reason}`)
}
