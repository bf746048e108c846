/*
 * Builds the entries of the chart menus for the velocity and the sensor pages. Each entry holds a
 * ref into the page state that was passed in, so switching a chart writes straight to that state
 * and no event or copy is needed. What the stream lacks turns into a note on the entry and doesn't
 * remove it; cells, the gyro and external sensors decide whether their entries exist at all.
 */
import { toRef, type Ref } from 'vue'
import type { Translate } from '@/i18n/messages'
import { switchOf, type SensorName } from '../sensors/sensor-chart-settings'
import type { SensorPageState, VelocityPageState } from '../store/page-states'

export interface ChartSwitch {
  title: string
  isDisplayed: Ref<boolean>
  hasSeparatorAfter?: boolean
  /** Why the chart would stay empty. */
  note?: string
}

/** What the stream lacks and brings. */
interface SensorHints {
  noPressure: boolean
  noCompass: boolean
  noAhrs: boolean
  externalMeasurements: { label: string }[]
}

export function listVelocitySwitches(state: VelocityPageState, hasCells: boolean): ChartSwitch[] {
  // The type admits just keys that begin with "show", so another setting can't end up as a switch.
  // toRef links both ways and needs the reactive object itself, not a copy.
  const entry = (title: string, name: keyof VelocityPageState & `show${string}`) => ({
    title,
    isDisplayed: toRef(state, name),
  })
  // Without cells the heatmap and the profile are left out. The separator belongs to Direction, so
  // it stays in either case.
  return [
    entry('Amplitude', 'showAmplitude'),
    entry('Correlation', 'showCorrelation'),
    entry('Velocity', 'showVelocity'),
    entry('Speed', 'showSpeed'),
    { ...entry('Direction', 'showDirection'), hasSeparatorAfter: true },
    ...(hasCells ? [entry('Heatmap', 'showHeatmap'), entry('Profile', 'showProfile')] : []),
    entry('Time Series', 'showTimeSeries'),
  ]
}

export function listSensorSwitches(state: SensorPageState, hints: SensorHints, t: Translate): ChartSwitch[] {
  const text = (key: string) => t(`DfCommon.Sensor.${key}`)
  // The third argument of toRef makes a switch that the state lacks read as false. `title`
  // defaults to the translated name; external sensors pass their own.
  const entry = (name: SensorName, note?: string, title = text(name)) => ({
    title,
    isDisplayed: toRef(state, switchOf(name), false),
    note,
  })
  const noCompass = hints.noCompass ? text('noCompassDataIncluded') : undefined
  const noAhrs = hints.noAhrs ? text('noAhrsDataIncluded') : undefined
  // At most three are listed, numbered from 1: index 0 uses the switch of externalSensor1. The
  // switch belongs to the position, so another sensor in the same place takes over its setting.
  const external = hints.externalMeasurements
    .slice(0, 3)
    .map(({ label }, index) => entry(`externalSensor${index + 1}` as SensorName, undefined, label))
  // The external sensors depend on the `showGyro` key as well: a state without it lists neither
  // them nor the gyro, whatever the hints say.
  return [
    entry('accelerometer', noCompass),
    entry('magnetometer', noCompass),
    entry('heading', noAhrs),
    entry('pitchAndRoll', noAhrs),
    ...('showGyro' in state ? [entry('gyro', noAhrs, t('Df8.gyro')), ...external] : []),
    entry('pressure', hints.noPressure ? text('noPressureDataIncluded') : undefined),
    entry('battery'),
    entry('temperature'),
    entry('soundSpeed'),
  ]
}
