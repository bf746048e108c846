import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { placeProfile } from '@/host/window/profile'

const [snap, chrome] = ['/snap/bin/chromium', '/usr/bin/google-chrome']

let home: string
beforeEach(async () => void (home = await mkdtemp(join(tmpdir(), 'home-'))))
afterEach(() => rm(home, { recursive: true }))

const [usual, snapped] = ['.local/share/quorvane', 'snap/chromium/common/quorvane']
const place = (browser: string) => placeProfile(browser, join(home, usual), home)
const readPlan = (profile: string) => readFile(join(profile, 'Default/plan'), 'utf8')
async function store(folder: string, plan: string) {
  await mkdir(join(home, folder, 'Default'), { recursive: true })
  await writeFile(join(home, folder, 'Default/plan'), plan)
}

it('keeps what is stored from browser to browser, and out of the hidden folder for the snap', async () => {
  expect(await place(chrome)).toBe(join(home, usual))
  expect(await place(snap)).toBe(join(home, snapped))
  await store(usual, 'mine')
  for (const [browser, folder] of [
    [chrome, usual],
    [snap, snapped],
    [snap, snapped],
    [chrome, usual],
  ]) {
    const profile = await place(browser)
    expect([profile, await readPlan(profile)]).toEqual([join(home, folder), 'mine'])
  }
})

it.each([snap, chrome])(
  "stays with the snap's profile when an older application made another, for %s",
  async browser => {
    await store(snapped, 'mine')
    await store(usual, 'old')
    expect(await readPlan(await place(browser))).toBe('mine')
  },
)
