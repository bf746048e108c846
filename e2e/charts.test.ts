/*
 * These tests work the charts of a gallery page with a real mouse and check what comes of it:
 * values the page publishes as JSON in a data-bound attribute, texts, and pixels of the canvas.
 * One gallery serves all tests, while open gives each test a page and an error list of its own.
 * Most positions are fractions of the plot, which pointIn turns into page coordinates. Since
 * charts redraw in their own time, results are mostly polled.
 */
import type { Locator, Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { startChartGallery, type ChartGallery } from './helpers/chart-gallery'

let gallery: ChartGallery
let page: Page
let errors: string[]
// void drops the value of the assignment, because Vitest would take a function returned from this
// hook for a teardown.
beforeAll(async () => void (gallery = await startChartGallery()))
afterAll(() => gallery?.stop())
afterEach(async () => {
  await page.close()
  // Fails a test whose page reported an error, even if its own expectations held. This is how the
  // tests notice errors thrown while drawing.
  expect(errors).toEqual([])
})

const poll = <T>(read: () => Promise<T>) => expect.poll(read)
const figure = (name: string | RegExp) => page.getByRole('figure', { name, exact: true }).first()
/**
 * The whole layout around a figure, which also holds its buttons and cursor table. These lie
 * outside the figure itself.
 */
const chartOf = (name: string | RegExp) =>
  page.locator('.chart-layout', { has: page.getByRole('figure', { name, exact: true }) }).first()
const readBound = async () => JSON.parse((await page.locator('[data-bound]').getAttribute('data-bound'))!)

async function open(address: string, options?: Parameters<ChartGallery['open']>[1]) {
  ;({ page, errors } = await gallery.open(address, options))
  // A chart can be aimed at only once its plot has a width. The check of the length matters, since
  // every is true for an empty list.
  await poll(() => page.$$eval('.u-over', plots => plots.length > 0 && plots.every(plot => plot.clientWidth > 0))).toBe(
    true,
  )
}

/** A point of the plot, in fractions from its bottom left corner. */
async function pointIn(chart: Locator, x: number, y: number): Promise<[number, number]> {
  const box = (await chart.locator('.u-over').boundingBox())!
  // Page coordinates grow downwards, so y is turned round: 0.2 lies 80% down the box. Fractions
  // outside 0 to 1 are allowed and lead out of the plot.
  return [box.x + box.width * x, box.y + box.height * (1 - y)]
}

async function drag(chart: Locator, from: [number, number], to: [number, number], button: 'left' | 'right' = 'left') {
  await page.mouse.move(...(await pointIn(chart, ...from)))
  await page.mouse.down({ button })
  // Several steps give the chart moves in between, as a hand would, and not a single jump.
  await page.mouse.move(...(await pointIn(chart, ...to)), { steps: 3 })
  await page.mouse.up({ button })
}

/** How many pixels of the chart's canvas are near the colour. */
function countPixels(chart: Locator, color: number[]) {
  return chart.locator('canvas').evaluate((canvas: HTMLCanvasElement, wanted) => {
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
    let count = 0
    for (let i = 0; i < data.length; i += 4) {
      // Four bytes make a pixel: red, green, blue and alpha. Mostly transparent ones are skipped,
      // and each channel may differ by up to 11, so a green of 99 accepts 88 to 110. That lets
      // slightly blended edges count too.
      if (data[i + 3] > 128 && wanted.every((value, channel) => Math.abs(data[i + channel] - value) < 12)) count++
    }
    return count
  }, color)
}

/** Drawings of all charts in so many frames. */
function countDrawings(frames: number) {
  // Counts calls of clearRect, taking each as one drawing, by replacing the method on the
  // prototype that all canvases share. Calls must not overlap: a second one would save the
  // counting version as the original and put it back at the end.
  return page.evaluate(async count => {
    const { prototype } = CanvasRenderingContext2D
    const { clearRect } = prototype
    let drawings = 0
    prototype.clearRect = function (...box) {
      drawings++
      clearRect.apply(this, box)
    }
    for (let i = 0; i < count; i++) await new Promise(requestAnimationFrame)
    prototype.clearRect = clearRect
    return drawings
  }, frames)
}

/**
 * The tolerance is in units of the axis and strict: near(50) takes 49.5 but not 51.
 */
const near = (value: number) => expect.toSatisfy(actual => Math.abs(actual - value) < 1, `near ${value}`)
const coral = [255, 99, 97]

test('lines, band and axes answer the mouse, within their limits', async () => {
  await open('#lines')
  const chart = figure('Markers')
  // The band starts at 40 to 60 on an axis of 0 to 100. Grabbed in its middle and moved by 10, it
  // keeps its length and becomes 50 to 70.
  await drag(chart, [0.5, 0.2], [0.6, 0.2])
  await poll(readBound).toMatchObject({ xBandValue: { start: near(50), end: near(70) } })
  // This takes the end of the band, now at 70, towards 30. It stops at the start, 50, so that the
  // band never turns inside out.
  await drag(chart, [0.7, 0.2], [0.3, 0.2])
  await poll(readBound).toMatchObject({ xBandValue: { start: near(50), end: near(50) } })
  // The vertical line is pulled far out of the plot and stops at the end of the axis, 100. Moving
  // lines must not zoom, so xRange stays whole.
  await drag(chart, [0.2, 0.2], [1.5, 0.2])
  await drag(chart, [0.1, 17 / 24], [0.1, 0.25])
  await poll(readBound).toMatchObject({ xLineValue: 100, yLineValue: near(-6), xRange: { start: 0, end: 100 } })

  // Begun on free ground, a drag with the left button zooms to the stretch it covers.
  await drag(chart, [0.1, 0.9], [0.3, 0.6])
  await poll(readBound).toMatchObject({ xRange: { start: near(10), end: near(30) } })
  // The right button pans. Moving by 0.8 of a range of 20 would give -6 to 14, but the range stops
  // at 0 and keeps its length.
  await drag(chart, [0.1, 0.9], [0.9, 0.9], 'right')
  await poll(readBound).toMatchObject({ xRange: { start: near(0), end: near(20) } })
  // The wheel zooms about the mouse, which the last drag left at 0.9, so at 18. The length shrinks
  // from 20 to about 16.7, which gives 18 - 0.9 * 16.7 = 3 and 18 + 0.1 * 16.7 = 19.7.
  await page.mouse.wheel(0, -100)
  await poll(readBound).toMatchObject({ xRange: { start: near(3), end: near(19.7) } })
  // None of the drags so far may count as a click.
  expect((await readBound()).click).toBeUndefined()

  await chartOf('Markers').getByRole('button', { name: 'Reset chart' }).click()
  await poll(readBound).toMatchObject({
    xRange: { start: 0, end: 100 },
    xLineValue: 20,
    xBandValue: { start: 40, end: 60 },
  })
  await page.keyboard.down('Control')
  await page.mouse.click(...(await pointIn(chart, 0.8, 0.25)))
  await poll(readBound).toMatchObject({ click: { x: near(80), y: near(-6), hasCtrl: true } })
})

test('the wheel scrolls a page that is longer than its frame, and zooms there with Ctrl', async () => {
  await open('#lines')
  // Makes the content twice as high as its frame, so that the wheel has something to scroll.
  await page.locator('main').evaluate(main => {
    main.style.overflow = 'auto'
    ;(main.firstElementChild as HTMLElement).style.height = '200%'
  })
  await page.mouse.move(...(await pointIn(figure('Markers'), 0.5, 0.5)))
  await page.keyboard.down('Control')
  await page.mouse.wheel(0, -100)
  // The same zoom about the middle: 100 shrinks to about 83, which leaves 8 to 92.
  await poll(readBound).toMatchObject({ xRange: { start: near(8), end: near(92) } })
  await page.keyboard.up('Control')
  await page.mouse.wheel(0, 100)
  await poll(() => page.locator('main').evaluate(main => main.scrollTop)).toBeGreaterThan(50)
  // Scrolling must leave the range as the zoom with Ctrl had set it.
  expect((await readBound()).xRange.start).toEqual(near(8))
})

test('cursors read the data, and a shared one shows in both charts', async () => {
  await open('#lines')
  await page.mouse.move(...(await pointIn(figure('Markers'), 0.08, 0.1)))
  await poll(() => chartOf('Markers').locator('.chart-cursor__table').innerText()).toMatch(
    /Sine\s+8\.41\s+Cosine\s+3\.24/,
  )

  // The mouse is over Pressure, but the text is read from Temperature.
  await page.mouse.move(...(await pointIn(figure('Pressure'), 0.1, 0.1)))
  await poll(() => chartOf('Temperature').innerText()).toMatch(/Temperature\s+18\.\d+\s+28 Mar 2026, 11:\d\d/)
  await page.mouse.move(0, 0)
  await poll(() => page.locator('.chart-cursor, .chart-timestamp').count()).toBe(0)
})

test('a hidden line stays hidden through a change of theme, on a sharp canvas', async () => {
  await open('#lines', { deviceScaleFactor: 2 })
  const chart = figure('Markers')
  expect(await chart.locator('canvas').evaluate((canvas: HTMLCanvasElement) => canvas.width / canvas.clientWidth)).toBe(
    2,
  )
  // Coral must be there first, or its absence at the end would prove nothing.
  await poll(() => countPixels(chart, coral)).toBeGreaterThan(500)
  await chartOf('Markers').getByRole('button', { name: 'Cosine' }).click()
  await page.getByRole('switch', { name: 'Dark' }).click()
  // White pixels show that the dark theme has been drawn. Counting coral earlier could still meet
  // the old picture.
  await poll(() => countPixels(chart, [255, 255, 255])).toBeGreaterThan(100)
  expect(await countPixels(chart, coral)).toBe(0)
  expect(await chart.getByRole('slider').count()).toBe(4)
})

test('a heatmap follows its tabs, its mask and its colour bar', async () => {
  await open('#heatmaps')
  const [chart, frame] = [figure('Masked'), chartOf('Masked')]
  const readCell = () => frame.locator('.chart-cursor__table').innerText()
  // Has to be called again after a click on a button, since that takes the mouse off the chart and
  // its cursor with it.
  const pointAtTop = async () => page.mouse.move(...(await pointIn(chart, 0.5, 0.99)))
  await frame.getByRole('button', { name: 'North' }).click()
  await pointAtTop()
  await poll(readCell).toMatch(/Velocity\s+NaN/)
  await frame.getByRole('button', { name: 'Hide mask' }).click()
  await pointAtTop()
  await poll(readCell).toMatch(/Velocity\s+0\.93 m\/s/)

  const yellow = [253, 231, 37]
  const before = await countPixels(chart, yellow)
  await frame.getByRole('button', { name: 'Right click on colorbar to edit' }).click({ button: 'right' })
  // With the maximum lowered to 0, far more cells get the yellow of the scale's upper end. The
  // reset must restore the very same number of pixels.
  await page.getByLabel('Max', { exact: true }).fill('0')
  await poll(() => countPixels(chart, yellow)).toBeGreaterThan(60_000)
  await page.getByRole('button', { name: 'Reset values' }).click()
  await poll(() => countPixels(chart, yellow)).toBe(before)
})

test('odd data neither throw nor hang, and what can be drawn is', async () => {
  await open('#odd-data')
  for (const name of ['One point', 'Infinities', 'Span 0', 'Negative span', 'Jumps back']) {
    // The message names the figure, as the loop would otherwise not tell which one failed.
    await expect.poll(() => countPixels(figure(name), [51, 118, 189]), { message: name }).toBeGreaterThan(8)
  }
  for (const chart of await page.getByRole('figure').all()) {
    await page.mouse.move(...(await pointIn(chart, 0.5, 0.5)))
    await page.mouse.wheel(0, -200)
  }
})

test('the band of the range selector keeps its length at the end of the data', async () => {
  await open('#range')
  // Days since 1 May 2026, as Date.UTC counts months from 0. Day 30 is therefore 31 May.
  const readDays = async () =>
    (await readBound()).map((time: number) => Math.round((time - Date.UTC(2026, 4, 1)) / 86_400_000))
  await page.getByRole('checkbox').first().click()
  await poll(readDays).toEqual([3, 24])
  // The band is 21 days long. Pulled far to the right, it stops at day 30 and moves its start to
  // 9, and is not cut short.
  await drag(page.getByRole('figure'), [0.5, 0.5], [0.99, 0.5])
  await poll(readDays).toEqual([9, 30])
  expect(await page.getByLabel('End Time', { exact: true }).inputValue()).toBe('2026-05-31 00:00:00')
  // A drag that ends left of the plot clears the selection: the bound value is an empty array and
  // the box is no longer checked.
  await drag(page.getByRole('figure'), [0.3, 0.5], [-0.03, 0.5])
  await poll(readBound).toEqual([])
  expect(await page.getByRole('checkbox').first().isChecked()).toBe(false)
})

test('the cursors of a dashboard move all its charts; paused or hidden, it draws nothing', async () => {
  await open('#profiles')
  const sliceTitle = () => figure(/^Slice/).getAttribute('aria-label')
  await drag(figure('Speed'), [0.3, 0.496], [0.3, 1])
  await poll(() => page.getByRole('figure', { name: /Time Series @ 0\.\d m/ }).count()).toBe(5)
  // Proves that drawings are counted while data stream, which gives the zeros below their meaning.
  await poll(() => countDrawings(30)).toBeGreaterThan(0)

  await page.locator('main').evaluate(main => (main.style.display = 'none'))
  await poll(() => countDrawings(30)).toBe(0)
  await page.locator('main').evaluate(main => (main.style.display = ''))
  await page.getByRole('button', { name: 'Pause data stream' }).click()
  await poll(() => countDrawings(30)).toBe(0)

  const before = await sliceTitle()
  // The stream is still paused here, so the new title can only come from the moved cursor.
  await drag(figure('Speed'), [58 / 60, 0.3], [0.5, 0.3])
  await poll(sliceTitle).not.toBe(before)
})

test('the profiles go on while the heatmaps, which set their time, are scrolled out of sight', async () => {
  await open('#profiles')
  await page.setViewportSize({ width: 500, height: 800 })
  // At this width the heatmap lies wholly to the right of the window.
  await poll(async () => (await figure('Speed').boundingBox())!.x).toBeGreaterThan(500)
  const sliceTitle = () => figure(/^Slice/).getAttribute('aria-label')
  // Each round reads the title and waits for another one. Two rounds show that time goes on, and
  // not just that one late update came through.
  for (let second = 0; second < 2; second++) await poll(sliceTitle).not.toBe(await sliceTitle())
})

test('dashboards that come and go leave nothing behind', async () => {
  await open('?history=0.2#echosounder')
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable')
  const cycle = (count: number) =>
    page.evaluate(async rounds => {
      // Every twentieth round shows the profiles and the others the echosounder, each followed by
      // an empty scene. Waiting for data-scene makes sure that a scene was really mounted before
      // the next replaces it, and one more frame lets it draw.
      for (let round = 0; round < rounds; round++) {
        for (const scene of [round % 20 === 0 ? 'profiles' : 'echosounder', 'nothing']) {
          location.hash = scene
          while (document.querySelector('main')?.dataset.scene !== scene) await new Promise(requestAnimationFrame)
          if (scene !== 'nothing') await new Promise(requestAnimationFrame)
        }
      }
    }, count)
  async function measure() {
    // Collects garbage first, so that the figures count what is still held and not what merely
    // awaits collection.
    for (let i = 0; i < 2; i++) await session.send('HeapProfiler.collectGarbage')
    const { metrics } = await session.send('Performance.getMetrics')
    return Object.fromEntries(metrics.map(({ name, value }) => [name, value]))
  }

  // A first run takes the one-time costs, such as caches and compiled code, out of the comparison.
  await cycle(20)
  const before = await measure()
  // If each of the 57 echosounder rounds among these left 100 kB, the heap would grow by 5.7 MB,
  // well over the limit below.
  await cycle(60)
  const after = await measure()
  expect([after.JSEventListeners, after.Nodes]).toEqual([before.JSEventListeners, before.Nodes])
  // Compiled code and the page's history grow a little; one dashboard that stays weighs more than 100 kB.
  expect(after.JSHeapUsedSize - before.JSHeapUsedSize).toBeLessThan(2_000_000)
  // Request ids rise by one with each call, so the gap between two of them, less one, is the
  // number of requests made by others within 200 ms. Ids 7 and 8 give 0: no animation loop is left
  // running.
  const framesAskedFor = await page.evaluate(async () => {
    const first = requestAnimationFrame(() => {})
    await new Promise(resolve => setTimeout(resolve, 200))
    return requestAnimationFrame(() => {}) - first - 1
  })
  expect(framesAskedFor).toBe(0)
})
