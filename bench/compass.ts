/**
 * The longest task of the page while a compass calibration collects, refits and judges 10,000 samples, and while it
 * replays them. Run with: npx tsx bench/compass.ts
 */
import { join } from 'node:path'
import { startConnecting } from '../e2e/helpers/connecting'

const wantedMs = 100
const slowly = { timeout: 180_000 }

for (const mode3D of [false, true]) {
  const user = await startConnecting('network')
  try {
    await measure(user, mode3D)
  } finally {
    await user.stop()
  }
}

async function measure(user: Awaited<ReturnType<typeof startConnecting>>, mode3D: boolean) {
  const { page, button, application } = user
  // Noise makes each sample of a level turn far enough from the last to be kept.
  await user.plugIn({ family: 'ondrel2', speed: 40, magnetometer: mode3D ? { path: 'tumbling' } : { noise: 4 } })
  await user.connect()
  await button('Disconnect').waitFor(slowly)
  await page.evaluate(() => void (location.hash = '/calibration/compass'))
  if (mode3D) {
    await page.getByRole('checkbox', { name: '3D' }).click()
    await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  }
  const file = join(application.folder, 'turn.compass')
  await application.answerDialog(file)
  await page.getByRole('checkbox', { name: 'Save data to file' }).click()
  await page.getByRole('checkbox', { name: 'Save data to file', checked: true }).waitFor()

  async function report(name: string, work: () => Promise<void>) {
    // The browser tells only of tasks over 50 ms.
    const durations = await page.evaluateHandle(() => {
      const found: number[] = []
      const observer = new PerformanceObserver(list => found.push(...list.getEntries().map(task => task.duration)))
      observer.observe({ type: 'longtask' })
      return found
    })
    await work()
    await button('Update').waitFor(slowly)
    await page.waitForTimeout(500)
    const found = await durations.jsonValue()
    const longest = found.length > 0 ? `${Math.max(...found).toFixed(0)} ms` : 'under 50 ms'
    const overCount = found.filter(ms => ms > wantedMs).length
    console.log(`${mode3D ? '3D' : '2D'} ${name}: longest task ${longest}, ${overCount} over the wanted ${wantedMs} ms`)
  }

  await report('stream', async () => {
    await button('Start').click()
    await page.locator('td', { hasText: /^10000$/ }).waitFor(slowly)
    await button('Stop').click()
  })
  await button('Cancel').click()
  await button('Start').waitFor()
  await report('replay', () => page.locator('input[type=file]').setInputFiles(file))
}
