// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { afterEach, expect, test } from 'vitest'
import { nextTick } from 'vue'
import { quasarOptions } from '@/components/quasar'
import { createAppI18n } from '@/i18n/create-i18n'
import ChartLine from '../line/ChartLine.vue'
import { makeTestProfile } from './current-profile/test-profiles'
import TvCurrentProfileDashboard from './current-profile/TvCurrentProfileDashboard.vue'
import { triggerSpectrumChartsReset } from './spectrum/spectrum-state'
import TvEchosounderDashboard from './spectrum/TvEchosounderDashboard.vue'
import TvSpectrumDashboard from './spectrum/TvSpectrumDashboard.vue'

// A dashboard left mounted could still react in a later test: `triggerSpectrumChartsReset`, for
// one, takes no argument that would single out a dashboard.
enableAutoUnmount(afterEach)
/**
 * A function, so that `createAppI18n` runs anew for each mount. The language test builds its own
 * options because it needs the i18n at hand to switch the locale.
 */
const global = () => ({ plugins: [[Quasar, quasarOptions] as never, createAppI18n()] })
/**
 * One beam of three bins: `amplitudes` has a list per beam, and the value at frequency 20 is 2.
 */
const spectrum = { ts: 1000, frequency: [10, 20, 30], amplitudes: [[1, 2, 3]] }
const chartsOf = (dashboard: VueWrapper) => dashboard.findAllComponents(ChartLine).map(({ vm }) => vm)

/** Each line chart's title, and in brackets that of its x axis where it is drawn. */
function describeCharts(dashboard: VueWrapper) {
  // The axis is looked up through `chart`, which may not exist yet; then the title stands alone.
  return chartsOf(dashboard).map(({ title, chart }) =>
    chart?.x.look.isVisible ? `${title} [${chart.x.look.title}]` : title,
  )
}

// Of two charts above each other, only the lower is expected to draw the frequency axis. The
// echosounder is expected to show no averages, even where its state asks for them.
test.each([
  [TvSpectrumDashboard, {}, ['Realtime [Frequency]']],
  [TvSpectrumDashboard, { showCumulativeAverage: true }, ['Realtime', 'Average (Cumulative) [Frequency]']],
  [TvEchosounderDashboard, { showLast60Average: true, showCumulativeAverage: true }, ['Realtime [Distance]']],
  [
    TvEchosounderDashboard,
    { showRealtime: false, showProjectionsAndDistribution: true },
    ['Slice @ 3s [Amplitude]', 'Time Series @ 20.0 mm []', 'Distribution [Amplitude]'],
  ],
])('a dashboard of spectra shows the charts of its state (%#)', async (component, state, charts) => {
  // The cast lets one table hold components with different props; it has no effect at run time.
  const dashboard = mount(component as typeof TvSpectrumDashboard, { props: { state }, global: global() })
  // Without data, a dashboard of spectra has no line charts at all, unlike the profile dashboard,
  // which tests below mount without data.
  expect(chartsOf(dashboard)).toEqual([])
  await dashboard.setProps({ data: spectrum })
  expect(describeCharts(dashboard)).toEqual(charts)
})

test('the frequency cursor is reported, is drawn only beside the table, and the box survives every rebuild', async () => {
  const dashboard = mount(TvSpectrumDashboard, {
    props: { data: spectrum, state: { showThresholdBox: true } },
    global: global(),
  })
  // The number of cursor handles in the whole dashboard, then the number of layers in the first
  // chart. The threshold box accounts for the second layer: with an empty state, one remains.
  const drawn = () => [dashboard.findAll('[role=slider]').length, chartsOf(dashboard)[0].chart?.layers.length]
  await nextTick()
  // `isTableOpen` was not passed, yet the handle is expected: leaving it out counts as open.
  expect(drawn()).toEqual([1, 2])
  // Reported exactly once, at the middle one of the three bins. Of the values below, only the last
  // report counts, so earlier ones are allowed.
  expect(dashboard.emitted('update:xPos')).toEqual([[20]])
  expect(dashboard.emitted('update:yData')?.at(-1)).toEqual([[{ name: 'Beam 1', values: [2] }]])
  await dashboard.setProps({ isDarkTheme: true })
  expect(drawn()).toEqual([1, 2])
  await dashboard.setProps({ isTableOpen: false })
  expect(drawn()).toEqual([0, 2])
  await dashboard.setProps({ state: {} })
  expect(drawn()).toEqual([0, 1])
})

test('a reset undoes the zoom, and shows one second at least', async () => {
  const state = { showProjectionsAndDistribution: true, historyLength: 0 }
  const dashboard = mount(TvSpectrumDashboard, { props: { data: spectrum, state }, global: global() })
  // The skipped entry is the slice, which stands between the realtime chart and the time series.
  const [realtime, , timeSeries] = chartsOf(dashboard)
  realtime.chart?.x.setInterval({ start: 12, end: 13 })
  // Lets the zoom settle first, so that the reset has something to undo.
  await nextTick()
  triggerSpectrumChartsReset()
  await nextTick()
  // The frequency axis is back at its full 10 to 30. A history length of 0 would give the time
  // axis no width, so 1000 ms is expected instead.
  expect([realtime.chart?.x.interval, timeSeries.$props.xInterval]).toEqual([{ start: 10, end: 30 }, 1000])
})

// The lists run from top to bottom: velocity, then speed where the system is ENU, then
// correlation, which is on by default. An unknown system still gets its velocity chart, with
// dashes for names.
test.each([
  ['enu', ['East North Up', 'Speed', 'Beam 1 Beam 2 Beam 3']],
  ['BEAM', ['Beam 1 Beam 2 Beam 3', 'Beam 1 Beam 2 Beam 3']],
  ['Unknown', ['- - -', 'Beam 1 Beam 2 Beam 3']],
])('profiles in %s have their series, and only the lowest chart its time axis', (coordinateSystem, labels) => {
  const state = { showSpeed: true, showAmplitude: false }
  const charts = chartsOf(mount(TvCurrentProfileDashboard, { props: { coordinateSystem, state }, global: global() }))
  expect(charts.map(({ series }) => series.map(entry => entry.label).join(' '))).toEqual(labels)
  // `findIndex` returns the first chart with a visible axis. If that is the last one, no chart
  // above it draws an axis.
  expect(charts.findIndex(({ chart }) => chart?.x.look.isVisible)).toBe(labels.length - 1)
})

test('titles, axes and legends follow a change of language', async () => {
  const i18n = createAppI18n()
  const options = { global: { plugins: [[Quasar, quasarOptions] as never, i18n] } }
  const state = { showAmplitude: false, showCorrelation: false }
  const dashboards = [
    mount(TvSpectrumDashboard, {
      props: { data: spectrum, state: { showProjectionsAndDistribution: true } },
      ...options,
    }),
    mount(TvCurrentProfileDashboard, { props: { coordinateSystem: 'ENU', state }, ...options }),
  ]
  // Switched only after mounting, so a text that was translated once and then kept would fail
  // here.
  i18n.global.locale.value = 'de'
  await flushPromises()
  const texts = dashboards
    .flatMap(chartsOf)
    .map(({ title, chart, series }) => [title, chart?.y.look.title, series[0].label])
  // The last row belongs to the profile dashboard. It has no data, so its cursor still stands at
  // the initial 2 m.
  expect(texts).toEqual([
    ['Echtzeit', 'Amplitude', 'Strahl 1'],
    ['Schnitt @ 3s', 'Frequenz', 'Strahl 1'],
    ['Zeitreihe @ 20.0 kHz', 'Amplitude', 'Strahl 1'],
    ['Verteilung', 'Anteil', 'Strahl 1'],
    ['Zeitreihe @ 2.0 m', 'Geschwindigkeit', 'Ost'],
  ])
})

// A two-beam record repeats beam 2 as beam 3, so a third series would draw the same values twice.
test('two beams have no third series', () => {
  const props = { coordinateSystem: 'ENU', beamCount: 2, state: { showAmplitude: false } }
  const charts = chartsOf(mount(TvCurrentProfileDashboard, { props, global: global() }))
  expect(charts.map(({ series }) => series.map(entry => entry.label).join(' '))).toEqual([
    'East North',
    'Beam 1 Beam 2',
  ])
})

test('without a heatmap, the profiles follow the newest sample', async () => {
  const props = { data: makeTestProfile(5000), state: { showProfile: true, showTimeSeries: false } }
  const dashboard = mount(TvCurrentProfileDashboard, { props, global: global() })
  expect(describeCharts(dashboard)).toEqual(
    ['Velocity', 'Amplitude', 'Correlation'].map(name => `Slice @ 7s [${name}]`),
  )
  // One minute later than the first profile. The check covers the title and the data: cell 0 of a
  // velocity is the negative of its time, here -65,000.
  await dashboard.setProps({ data: makeTestProfile(65_000) })
  const [velocity] = chartsOf(dashboard)
  expect([velocity.title, velocity.dataset.getColumn('beam1')?.[0]]).toEqual(['Slice @ 1m 5s', -65_000])
})
