import { existsSync } from 'node:fs'
import { mkdir, rename } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { isSnap } from '@/host/installed-programs.mjs'

/**
 * The folder for this browser's profile. A snap may not write to hidden folders of the home, as the usual one is, and
 * whoever removes the snap removes its own folder too. So what the pages have stored moves to where the browser wants
 * it. Only for who holds the lock, which stays in the usual folder.
 */
export async function placeProfile(browser: string, usual: string, home = homedir()): Promise<string> {
  const snapped = join(home, 'snap/chromium/common/quorvane')
  const [wanted, other] = isSnap(browser) ? [snapped, usual] : [usual, snapped]
  if (hasStored(other) && !hasStored(wanted)) {
    await mkdir(wanted, { recursive: true, mode: 0o700 })
    await rename(join(other, 'Default'), join(wanted, 'Default'))
  }
  // With something in both, the snap's is the newer one: an older application knows only the usual place.
  return hasStored(snapped) ? snapped : wanted
}

const hasStored = (profile: string) => existsSync(join(profile, 'Default'))
