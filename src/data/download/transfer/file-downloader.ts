import { settings } from '@/base/settings'
import type { FtpClient } from '@/host/protocol'
import type { Translate } from '@/i18n/messages'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import type { RecorderFile } from '../recorder-files'
import type { DownloadTarget } from './download-target'
import { closeFtpClient, ftpDownloadFile, openFtpClient } from './ftp-download'
import { downloadFileRange, isNameTooLong } from './serial-download'
import { failIfCanceled, type Transfer } from './transfer'

interface FileDownloader {
  /** Fetches the file the way that the instrument and its link allow. */
  downloadOneFile(file: RecorderFile, target: DownloadTarget): Promise<void>
  /** Also breaks a running FTP transfer off. */
  dropFtpClient(): void
}

const refusedLogin = /^530\b/

/** Whether the current instrument's files come from its file server. */
export function isReachedByFtp(): boolean {
  const { onNetworkConnection, instrument } = useInstrumentStore()
  return onNetworkConnection || instrument?.type === 'pellix2'
}

export function createFileDownloader(transfer: Transfer, t: Translate): FileDownloader {
  const instrumentStore = useInstrumentStore()
  let keptClient: FtpClient | undefined

  async function downloadOneFile(file: RecorderFile, target: DownloadTarget): Promise<void> {
    if (file.size === undefined) throw new Error(t('content.invalidFileSize'))
    if (instrumentStore.connectedTo === 'virtual') throw new Error(t('content.fileDownloadFromVirtual'))
    if (!isReachedByFtp()) {
      if (isNameTooLong(file)) throw new Error(t('content.nameTooLong'))
      return downloadFileRange(file, 0, file.size, transfer, target)
    }
    if (!('directoryPath' in target)) throw new Error(t('content.downloadAllUnavailableWeb'))
    await downloadByFtp(file, target.directoryPath)
  }

  async function downloadByFtp(file: RecorderFile, folder: string): Promise<void> {
    // A Pellix2 wants no login, and one session for all its files.
    const isPellix = instrumentStore.instrument?.type === 'pellix2'
    try {
      keptClient ??= await (isPellix ? openFtpClient() : openFtpClient(settings.ftpUserName, settings.ftpPassword))
      // A cancel during the login found no client to close.
      failIfCanceled(transfer)
      await ftpDownloadFile(keptClient, file, transfer.progress, folder)
    } catch (failure) {
      dropFtpClient()
      const isRefused = !isPellix && failure instanceof Error && refusedLogin.test(failure.message)
      throw isRefused ? new Error(t('content.ftpLoginRefused')) : failure
    }
    if (!isPellix) dropFtpClient()
  }

  function dropFtpClient(): void {
    if (keptClient) closeFtpClient(keptClient)
    keptClient = undefined
  }

  return { downloadOneFile, dropFtpClient }
}
