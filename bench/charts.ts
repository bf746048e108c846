/**
 * Frames a second of the live dashboards without a graphics card, against an empty animation loop in the same browser.
 * Run with: npx tsx bench/charts.ts
 */
import { startChartGallery } from '../e2e/helpers/chart-gallery'

const scenes = [
  { scene: 'spectrum', name: 'spectrum dashboard, 7 charts of 3 × 2048 bins at 20 Hz', wantedPercent: 85 },
  { scene: 'profiles', name: 'profile dashboard, 15 charts of 128 cells at 16 Hz', wantedPercent: 85 },
  { scene: 'profiles', query: '?cells=1023', name: 'the same of 1023 cells', wantedPercent: 85 },
  { scene: 'sensors', name: '12 sensor charts at 64 Hz', wantedPercent: 70 },
]

const gallery = await startChartGallery()
try {
  for (const { scene, query, name, wantedPercent } of scenes) {
    // The empty loop is measured anew right before each scene, so that both sides of a ratio meet
    // the machine in about the same state.
    const empty = await measure('nothing')
    const { framesPerSecond, busyPercent } = await measure(scene, query)
    const percent = (framesPerSecond / empty.framesPerSecond) * 100
    console.log(
      `${name}: ${percent.toFixed(0)} % of an empty loop (wanted: ${wantedPercent} %), ` +
        `${framesPerSecond.toFixed(0)} frames/s, thread ${busyPercent.toFixed(0)} % busy`,
    )
  }
} finally {
  await gallery.stop()
}

async function measure(scene: string, query = '') {
  const { page, errors } = await gallery.open(`${query}#${scene}`)
  const session = await page.context().newCDPSession(page)
  // With threadTicks the task times count the thread's own running time, not the time it waits
  // while others run.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  const readBusySeconds = async () =>
    (await session.send('Performance.getMetrics')).metrics.find(metric => metric.name === 'TaskDuration')?.value ?? NaN
  const countFrames = (seconds: number) =>
    page.evaluate(async ms => {
      // A frame counts once its callback has run. The clock is read between frames, so the last
      // one may end a little after the time is up.
      let frames = 0
      for (const end = performance.now() + ms; performance.now() < end; frames++)
        await new Promise(requestAnimationFrame)
      return frames
    }, seconds * 1000)

  const seconds = scene === 'nothing' ? 2 : 6
  // A warm-up whose count is dropped, so that loading and first drawing stay out of the figures.
  await countFrames(1.5)
  const busyBefore = await readBusySeconds()
  const frames = await countFrames(seconds)
  // The metric adds up from the start, hence the difference: 1.5 s more over 6 s make the thread
  // 25 % busy.
  const busy = (await readBusySeconds()) - busyBefore
  await page.close()
  // A scene that broke may draw little and so look fast; its figures must not be returned.
  if (errors.length > 0) throw new Error(`The scene "${scene}" failed: ${errors[0]}`)
  return { framesPerSecond: frames / seconds, busyPercent: (busy / seconds) * 100 }
}
