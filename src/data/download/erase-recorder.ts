import type { Ref } from 'vue'
import type { Translate } from '@/i18n/messages'
import { LogMap, logger } from '@/instruments/logging/logger'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { confirmDialog } from '@/shell/confirm-dialog'
import { requireRecorder, useDownloadDataStore } from './download-data-store'

const eraseTimeoutMs = 10_000

/** Asks, erases and lists anew. Fails only for an instrument that can't be erased here; all else the user is told. */
export async function confirmEraseRecorder(t: Translate, isErasing: Ref<boolean>): Promise<void> {
  const instrument = requireRecorder()
  if (instrument.type === 'drussel') throw new Error('Instrument is drussel')
  const question = [t('content.confirm'), t('content.thisWillErase'), t('common.ok'), t('common.cancel')] as const
  if (!(await confirmDialog(...question, { isDestructive: true }))) return

  isErasing.value = true
  try {
    await instrument.eraseFiles({ timeout: eraseTimeoutMs })
    void logger.genericLog('Logger successfully erased!', { code: LogMap.FORMAT_RECORDER_OK, notifyUser: true })
    await useDownloadDataStore().readFiles()
  } catch (failure) {
    const message = `Error when erasing recorder: ${await explain(failure, instrument)}`
    void logger.genericLog(message, { code: LogMap.FORMAT_RECORDER_FAILED, level: 'ERROR', notifyUser: true })
  } finally {
    isErasing.value = false
  }
}

async function explain(failure: unknown, instrument: OrvexInstrument): Promise<string> {
  const text = failure instanceof Error ? failure.message : String(failure)
  // Unless the instrument has refused, its last error is that of some earlier command.
  return text.includes('ERROR') ? instrument.getError().catch(() => text) : text
}
