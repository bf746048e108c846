import type { Ref } from 'vue'
import { confirmDialog } from '@/components/confirm-dialog'
import type { Translate } from '@/i18n/messages'
import { LogMap, logger } from '@/instruments/logging/logger'
import { reportSuccess } from '@/instruments/logging/report-success'
import { explainFailure } from '@/instruments/objects/explain-failure'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { requireSameInstrument } from '@/instruments/running-work/same-instrument'
import { requireRecorder, useDownloadDataStore } from './download-data-store'

const eraseTimeoutMs = 10_000

/** Asks, erases and lists anew. Fails only for an instrument that can't be erased here; all else the user is told. */
export async function confirmEraseRecorder(t: Translate, isErasing: Ref<boolean>): Promise<void> {
  const instrument = requireRecorder()
  if (instrument.type === 'drussel') throw new Error('Instrument is drussel')
  const { hiddenCount } = useDownloadDataStore()
  const hidden = hiddenCount > 0 ? `\n\n${t('content.hiddenFiles', { count: hiddenCount })}` : ''
  const message = t('content.thisWillErase') + hidden
  const question = [t('content.confirm'), message, t('common.ok'), t('common.cancel')] as const
  if (!(await confirmDialog(...question, { isDestructive: true }))) return

  isErasing.value = true
  try {
    const work = { name: 'reset', needs: 'instrument', page: 'downloadData' } as const
    const erase = async () => {
      await requireSameInstrument(instrument)
      return instrument.eraseFiles({ timeout: eraseTimeoutMs })
    }
    if (!(await useRunningWork().run(work, erase))) return
    reportSuccess('Logger successfully erased!', LogMap.FORMAT_RECORDER_OK)
    await useDownloadDataStore().readFiles()
  } catch (failure) {
    const message = `Error when erasing recorder: ${await explainFailure(instrument, failure)}`
    void logger.genericLog(message, { code: LogMap.FORMAT_RECORDER_FAILED, level: 'ERROR', notifyUser: true })
  } finally {
    isErasing.value = false
  }
}
