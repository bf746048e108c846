import { settings } from '@/base/settings'
import { openDialog } from '@/components/open-dialog'
import { useAppStore } from '@/instruments/stores/app-store'
import { checkSoftwareUpdate } from '@/instruments/update/update-check'
import { openUpdateDialog, setUpdateDialog } from '@/instruments/update/update-dialog'
import { features } from '../features'
import type { BootContext } from './boot-context'

/** Shows what is new until the user has closed it once for the running version. */
export async function versionCheck({ router }: BootContext): Promise<void> {
  if (useAppStore().seenLatestReleaseLog()) return
  // The first navigation closes every dialog, and closing this one counts as having read it.
  await router.isReady()
  await openDialog(features.ReleaseLogDialog, { newVersion: true })
}

/** Offers a newer version. Nothing waits for the answer: a ship has no network, and the attempt takes its time. */
export function updateCheck({ router }: BootContext): void {
  setUpdateDialog(features.UpdateDialog)
  if (!settings.updateListUrl) return
  void offerUpdate().catch(failure => console.error('The update could not be offered:', failure))

  async function offerUpdate() {
    const { isLatest, message, url, info, version } = await checkSoftwareUpdate(useAppStore().swVersion)
    if (isLatest !== false) return
    await router.isReady()
    openUpdateDialog({ isFirmware: false, isLatest, message, url, info, version: `Version: ${version}` })
  }
}
