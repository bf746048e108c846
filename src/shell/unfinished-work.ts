import { Lang } from 'quasar'
import { useI18n } from 'vue-i18n'
import { unfinishedWorkMessages } from '@/i18n/shell/unfinished-work-messages'
import { useAppStore } from '@/instruments/stores/app-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { confirmDialog } from './confirm-dialog'
import { features } from './features'

/**
 * For the buttons that end the link or the application. The function that it gives ends a compass calibration, so that
 * the instrument has its offsets back, asks where the instrument would be left unfit, and tells whether to go on.
 */
export function useUnfinishedWork(): () => Promise<boolean> {
  const { t } = useI18n({ useScope: 'local', messages: unfinishedWorkMessages })
  const appStore = useAppStore()
  const instrumentStore = useInstrumentStore()

  const ask = (work: 'upgrade' | 'calibration') =>
    confirmDialog(t(`${work}.title`), t(`${work}.message`), t('goOn'), Lang.props.label.cancel, { isDestructive: true })

  return async () => {
    if (appStore.isUpdatingFw) {
      if (!(await ask('upgrade'))) return false
      // Or its page would have the browser ask once more.
      appStore.isUpdatingFw = false
    }
    if (instrumentStore.isStreamingCalibration) await features.stopCalibration()
    return !instrumentStore.isStreamingCalibration || ask('calibration')
  }
}
