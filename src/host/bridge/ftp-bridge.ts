/*
 * Opens an FTP session in the host and wraps it as a client object for the page. Each client has
 * its own remote, so sessions share no state and closing one leaves the others alone. Login comes
 * first, and the client is handed over even when it failed.
 */
import { createRemote } from '@/host/bridge/channel'
import type { BridgeApi, FtpProgress } from '@/host/protocol'

export const ftpBridge: BridgeApi['ftpBridge'] = {
  async getClient(host, user, password, verbose) {
    console.log('connect to ftp')
    const remote = createRemote('ftp')
    let reportProgress: ((progress: FtpProgress) => void) | undefined
    // Progress that arrives before a handler is set is dropped.
    remote.on('progress', progress => reportProgress?.(progress as FtpProgress))
    try {
      await remote.call('access', { host, user, password, isVerbose: verbose })
    } catch (error) {
      // The client's later operations fail with this error.
      console.error('FTP connection failed:', error)
    }
    return {
      list: () => remote.call('list') as Promise<unknown[]>,
      downloadTo: (localPath, remotePath, leastSize = 0) => remote.call('downloadTo', localPath, remotePath, leastSize),
      downloadToDirectory: (directory, fileName, remotePath, leastSize = 0) =>
        remote.call('downloadToDirectory', directory, fileName, remotePath, leastSize),
      uploadFrom: (localPath, remotePath) => remote.call('uploadFrom', localPath, remotePath),
      // After this, further operations on the client reject, since the remote is released.
      close: () => remote.release(),
      trackProgress(handler) {
        // Set before the call, so that the first report finds it. A later handler replaces this
        // one.
        reportProgress = handler
        remote.call('trackProgress').catch(error => console.error('FTP progress is not reported:', error))
      },
    }
  },
}
