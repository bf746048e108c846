import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import type { Translate } from '@/i18n/messages'
import { LogMap, logger } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { hasOpenLink } from '@/instruments/objects/class-lookup'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { useDownloadDataStore, type DownloadMessages } from '../download-data-store'
import { isGroup, sumSizes, type DownloadRow } from '../recorder-files'
import { downloadDatasetZip } from '../transfer/dataset-zip'
import { chooseDownloadTarget, confirmReplacing, type DownloadTarget } from '../transfer/download-target'
import { createFileDownloader } from '../transfer/file-downloader'
import { isNameTooLong, requireDownloads } from '../transfer/serial-download'

/** The item that is being fetched, and its place in the download. */
interface Position {
  item: DownloadRow
  index: number
  items: readonly DownloadRow[]
}

/** Downloads files or datasets one after the other into one folder. It is cancelled when its page goes away. */
export function useBulkDownload(t: Translate) {
  const store = useDownloadDataStore()
  const instrumentStore = useInstrumentStore()
  const transfer = { progress: ref(0), isCanceled: ref(false) }
  const { downloadOneFile, dropFtpClient } = createFileDownloader(transfer, t)
  /** From the question for the folder on. */
  const isDownloading = ref(false)
  const position = shallowRef<Position>()
  let isPageGone = false

  async function downloadSelectedRows(items: readonly DownloadRow[]): Promise<void> {
    if (isDownloading.value) return
    isDownloading.value = true
    transfer.isCanceled.value = false
    try {
      const target = await askForTarget()
      if (!target || isPageGone) return
      if (!(await confirmReplacing(items, target, t))) cancel()
      store.clearDownloadMessages()
      await useRunningWork().run({ name: 'download', needs: 'link', cancel }, () =>
        downloadAll(items, target).then(tell),
      )
    } finally {
      isDownloading.value = false
      position.value = undefined
    }
  }

  async function askForTarget(): Promise<DownloadTarget | undefined> {
    try {
      return await chooseDownloadTarget(t)
    } catch (failure) {
      if ((failure as Error).name === 'AbortError') return undefined
      tell({ message: t('content.errorOccurredWhen'), details: [describe(failure)], color: 'negative' })
      return undefined
    }
  }

  async function downloadAll(items: readonly DownloadRow[], target: DownloadTarget): Promise<DownloadMessages> {
    const total = items.length
    const details: string[] = []
    let downloaded = 0
    for (const [index, item] of items.entries()) {
      if (transfer.isCanceled.value) break
      transfer.progress.value = 0
      position.value = { item, index, items }
      try {
        await downloadItem(item, target)
        store.noteDownloaded(isGroup(item) ? item.files : [item])
        downloaded++
      } catch (failure) {
        if (transfer.isCanceled.value) break
        const reason = isLinkLost() ? t('content.connectionLost') : describe(failure)
        details.push(`${item.fullFilename}: ${reason}`)
        reportFailure(failure, LogMap.FILE_DOWNLOAD_ERROR, undefined, false)
      }
    }
    const counts = { downloaded, total, failed: details.length }
    if (transfer.isCanceled.value)
      return { message: t('content.downloadAllCanceled', counts), details, color: 'warning' }
    if (details.length === 0) return { message: t('content.downloadAllComplete', counts), details, color: 'positive' }
    return { message: t('content.downloadAllPartial', counts), details, color: downloaded > 0 ? 'warning' : 'negative' }
  }

  async function downloadItem(item: DownloadRow, target: DownloadTarget): Promise<void> {
    if (!isGroup(item)) return downloadOneFile(item, target)
    if (instrumentStore.isVirtual) throw new Error(t('content.fileDownloadFromVirtual'))
    const tooLong = item.files.find(isNameTooLong)
    if (tooLong) throw new Error(t('content.memberNameTooLong', { fileName: tooLong.fullFilename }))
    return downloadDatasetZip(requireDownloads(instrumentStore.instrument), item, transfer, target)
  }

  function tell(messages: DownloadMessages): void {
    store.updateDownloadMessages(messages)
    if (isPageGone || !instrumentStore.isConnectedInstrument) warnOf(messages)
  }

  // A download fails by a pulled cable sooner than the link is known to be gone.
  watch(
    () => instrumentStore.isConnectedInstrument,
    isConnected => !isConnected && store.downloadMessages.details.length > 0 && warnOf(store.downloadMessages),
  )

  function isLinkLost(): boolean {
    const { instrument } = instrumentStore
    return !instrument || (!instrument.isVirtual && !hasOpenLink(instrument))
  }

  const describe = (failure: unknown) => (failure instanceof Error ? failure.message : t('content.unknownError'))

  function cancel(): void {
    if (position.value) console.log('Download has been canceled')
    // First, or the loop would take the closed client for a failure and open the next.
    transfer.isCanceled.value = true
    dropFtpClient()
  }

  onScopeDispose(() => {
    isPageGone = true
    cancel()
  })

  return {
    isDownloading,
    isCanceled: transfer.isCanceled,
    /** Undefined unless a transfer runs. */
    progress: computed(() => {
      if (!position.value) return undefined
      const { item, index, items } = position.value
      const { size = 0, fullFilename: fileName } = item
      const label = t('content.downloadAllProgress', { current: index + 1, total: items.length, fileName })
      const received = sumSizes(items.slice(0, index)) + Math.min(transfer.progress.value, size)
      return { label, received, size: sumSizes(items) }
    }),
    downloadSelectedRows,
    cancel,
  }
}

/** Who has left the page, or sees it covered, must not believe that the data is on disk. */
function warnOf({ message, color }: DownloadMessages): void {
  if (color === 'positive') return
  void logger.genericLog(message, { code: LogMap.FILE_DOWNLOAD_ERROR, level: 'ERROR', notifyUser: true })
}
