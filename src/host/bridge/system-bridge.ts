/*
 * Passes requests for links, the file manager, system details and TLS to the host. The first three
 * share one remote, while each TLS agent has its own. Failures differ: openURL turns them into
 * false, openFileExplorer only logs them, and the others hand them to the caller.
 */
import { createRemote, type Remote } from '@/host/bridge/channel'
import type { BridgeApi } from '@/host/protocol'

let system: Remote | undefined
/**
 * Made on first use and then kept, as nothing here releases it.
 */
const getSystem = () => (system ??= createRemote('system'))

export const urlBridge: BridgeApi['urlBridge'] = {
  async openURL(url) {
    console.log('openURL: ', url)
    try {
      return (await getSystem().call('openUrl', url)) === true
    } catch (error) {
      console.error('The link could not be opened:', error)
      return false
    }
  },
}

export const fileExplorerBridge: BridgeApi['fileExplorerBridge'] = {
  openFileExplorer(path) {
    console.log('FileExplorer: ', path)
    getSystem()
      .call('showInFileManager', path)
      .catch(error => console.debug('The file manager did not open:', error))
  },
}

export const os: BridgeApi['os'] = {
  getOs: () => getSystem().call('describeSystem') as Promise<Record<string, unknown>>,
}

export const tlsBridge: BridgeApi['tlsBridge'] = {
  /** The certificates are always checked, whatever the mode says. */
  Agent() {
    // Belongs to this agent alone, so destroy frees it without touching other agents.
    const agent = createRemote('tls')
    return {
      request: (
        url: string,
        options?: { method?: string; headers?: Record<string, string>; body?: Uint8Array | string },
      ) => agent.call('request', url, options),
      destroy: () => agent.release(),
    }
  },
}
