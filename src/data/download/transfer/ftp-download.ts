import type { Ref } from 'vue'
import type { FtpClient } from '@/host/protocol'
import { useConnectionStore } from '@/instruments/stores/connection-store'
import type { RecorderFile } from '../recorder-files'
import { chooseSavePath } from './download-target'

/** A client for the connected instrument's file server. A refused login shows only in its first transfer. */
export async function openFtpClient(user?: string, password?: string): Promise<FtpClient> {
  const connection = useConnectionStore().getConnection()
  if (connection?.type !== 'NETWORK') throw new Error('Unable to find connection info')
  if (!window.ftpBridge) throw new Error('FTP is available only in the desktop application')
  return window.ftpBridge.getClient(connection.connectOptions.host, user, password, true)
}

/** Without a folder the user is asked where to save. Closing the client breaks the transfer off. */
export async function ftpDownloadFile(
  client: FtpClient,
  file: RecorderFile,
  progress: Ref<number>,
  folder?: string,
): Promise<void> {
  const { fullFilename, size = 0 } = file
  const destination = folder ?? (await chooseSavePath(file))
  if (!destination) throw new Error('Download cancelled - no destination selected')
  client.trackProgress(({ bytes }) => {
    progress.value = bytes
    console.log(`${fullFilename}: ${bytes} bytes`)
  })
  try {
    if (folder) await client.downloadToDirectory(folder, fullFilename, fullFilename, size)
    else await client.downloadTo(destination, fullFilename, size)
  } catch (failure) {
    console.error('Could not download file', failure)
    throw failure
  }
}

export function closeFtpClient(client: FtpClient): void {
  client.close()
  console.log('FTP connection closed')
}
