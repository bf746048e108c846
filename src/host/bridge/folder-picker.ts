import { hostRemote } from '@/host/bridge/host-bridge'

/** Lets the browser show its folder picker, which it refuses while the host answers the page's file inputs. */
export function installFolderPicker(): void {
  const pickFolder = window.showDirectoryPicker?.bind(window)
  if (!pickFolder) return
  window.showDirectoryPicker = async options => {
    await hostRemote.call('answerFileInputs', false)
    return pickFolder(options).finally(() => hostRemote.call('answerFileInputs', true))
  }
}
