import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { isSnap } from '@/host/installed-programs.mjs'

/**
 * The folder for this browser's profile. A snap may not write to hidden folders of the home, as the usual one is. What
 * it has stored then stays there for every other browser too, or its user would miss his plans.
 */
export function findProfile(browser: string, usual: string, home = homedir()): string {
  const snapped = join(home, 'snap/chromium/common/quorvane')
  return isSnap(browser) || existsSync(snapped) ? snapped : usual
}
