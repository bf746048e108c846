/*
 * Builds the handler for the sensor charts from a page state, the translations and the external
 * measurements at hand. One list of sensor names fixes the order, and texts, ranges and switches
 * are all mapped over it, so that the same position means the same chart in each. `getHandler`
 * joins them for a start; the other getters give single parts for later updates.
 */
import type { Translate } from '@/i18n/messages'
import type { ExternalMeasurement } from '../records/external-sensors'
import type { SensorPageState } from '../store/page-states'
import type { HistoryChartParams, HistoryChartsHandler } from './history-charts'

/** The id of the element that holds the charts. */
export const chartId = 'SensorDataDashboard'

/**
 * The order is that of the charts on the page, and `sensorObjectsToLists` must deliver its lists
 * in the same one.
 */
const commonSensors = [
  'accelerometer',
  'magnetometer',
  'pitchAndRoll',
  'heading',
  'battery',
  'pressure',
  'temperature',
  'soundSpeed',
] as const
const externalSensors = ['externalSensor1', 'externalSensor2', 'externalSensor3'] as const
/**
 * The external sensors have to stay last, for `getSwitches` cuts the list off by position.
 */
const df8Sensors = [...commonSensors, 'gyro', ...externalSensors] as const

/** A page state has a switch and a range under each of these names. */
export type SensorName = (typeof df8Sensors)[number]

/**
 * Eight common sensors and the gyro come before it, so this is 9.
 */
export const firstExternalChart = df8Sensors.indexOf('externalSensor1')

/**
 * `pitchAndRoll` becomes `showPitchAndRoll`.
 */
export const switchOf = (name: SensorName) =>
  `show${name[0].toUpperCase()}${name.slice(1)}` as `show${Capitalize<SensorName>}`

/** The sensor charts of a page, from the top; each function reads the state and the language as they are then. */
export function useSensorChartSettings(state: SensorPageState, t: Translate, getExternal: () => ExternalMeasurement[]) {
  // The presence of the key decides, not its value: a gyro chart that is switched off still means
  // Df8.
  const isDf8 = 'showGyro' in state
  const names: readonly SensorName[] = isDf8 ? df8Sensors : commonSensors

  // Holds no y bounds, so as a change to existing charts it leaves their ranges alone.
  function getTexts() {
    const looks = describeSensors(t, isDf8, getExternal())
    return { xTitle: t('DfCommon.Sensor.timeS'), historyChartParams: names.map(name => looks[name]) }
  }
  const getRanges = () => names.map(name => ({ yMin: state[`${name}Min`], yMax: state[`${name}Max`] }))
  // External charts without a measurement are switched off, not left out, because the number of
  // charts is fixed. With two measurements the limit is 11, which hides the third external chart
  // at index 11. The common sensors lie below 9 and depend on their switch alone.
  const getSwitches = () =>
    names.map((name, index) => Boolean(state[switchOf(name)]) && index < firstExternalChart + getExternal().length)

  function getHandler(): HistoryChartsHandler {
    const { xTitle, historyChartParams } = getTexts()
    const ranges = getRanges()
    return {
      xTitle,
      historyChartParams: historyChartParams.map((params, index) => ({ ...params, ...ranges[index] })),
      historyLength: state.historyLength,
      switches: getSwitches(),
    }
  }

  return { getHandler, getTexts, getRanges, getSwitches }
}

function describeSensors(
  t: Translate,
  isDf8: boolean,
  external: ExternalMeasurement[],
): Record<SensorName, HistoryChartParams> {
  const text = (key: string) => t(`DfCommon.Sensor.${key}`)
  const axes = (yTitle: string, yUnit: string) => ({
    yTitle,
    yUnit,
    seriesLabels: ['xAxis', 'yAxis', 'zAxis'].map(text),
  })
  // Without a colour the chart falls back on its palette.
  const single = (yTitle: string, yUnit: string, color?: string, label = yTitle) => ({
    yTitle,
    yUnit,
    seriesLabels: [label],
    seriesColors: color ? [color] : undefined,
  })
  // Numbers count from 1. The substitute texts fill the charts that have no measurement.
  const externalValue = (number: number, color: string) => {
    const found = external.at(number - 1)
    return single(
      found?.label ?? `External Sensor Value${number}`,
      found?.unit ?? '',
      color,
      found?.label ?? `Value${number}`,
    )
  }
  return {
    accelerometer: axes(text('accelerometer'), 'g'),
    magnetometer: axes(text('magnetometer'), isDf8 ? 'Gs' : ''),
    pitchAndRoll: {
      yTitle: text('pitchAndRoll'),
      yUnit: 'deg',
      seriesLabels: [text('pitch'), text('roll')],
      seriesColors: ['#ff0000', '#ff00ff'],
    },
    heading: single(text('heading'), 'deg', '#20ba45'),
    battery: single(text('battery'), 'V', undefined, text('batteryVoltage')),
    pressure: single(text('pressure'), 'dBar', '#1976d2'),
    temperature: single(text('temperature'), '°C', '#ff0000'),
    soundSpeed: single(text('soundSpeed'), 'm/s', '#20ba45'),
    gyro: axes(t('Df8.gyro'), '°/s'),
    externalSensor1: externalValue(1, '#795548'),
    externalSensor2: externalValue(2, '#9c27b0'),
    externalSensor3: externalValue(3, '#3f51b5'),
  }
}
