import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { findProfile } from '@/host/window/profile'

it("keeps out of the hidden folder for the snap, and stays with the snap's profile in another browser", async () => {
  const home = await mkdtemp(join(tmpdir(), 'home-'))
  const usual = join(home, '.local/share/quorvane')
  const snapped = join(home, 'snap/chromium/common/quorvane')
  const find = (browser: string) => findProfile(browser, usual, home)
  expect([find('/usr/bin/google-chrome'), find('/snap/bin/chromium')]).toEqual([usual, snapped])
  await mkdir(snapped, { recursive: true })
  expect(find('/usr/bin/google-chrome')).toBe(snapped)
  await rm(home, { recursive: true })
})
