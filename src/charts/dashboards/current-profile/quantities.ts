/*
 * Decides which charts a current profile gets and how their series are named. The entries of
 * `quantities` tie each chart to its switch in the dashboard's state; `listShownQuantities` picks
 * from them, and `nameSeries` then adapts the beams' series to one quantity.
 */
import type { ChartSeries } from '../../chart-types'
import { chartSeriesColors } from '../../plot/theme'
import type { CurrentProfileDashboardState } from './current-profile-state'
import { coordinateAxisNames } from './speed-and-direction'

/** In the order of their charts. */
export const quantities = {
  velocity: { title: 'Velocity', unit: 'm/s', flag: 'showVelocity' },
  speed: { title: 'Speed', unit: 'm/s', flag: 'showSpeed' },
  direction: { title: 'Direction', unit: 'deg', flag: 'showDirection' },
  amplitude: { title: 'Amplitude', unit: 'dB', flag: 'showAmplitude' },
  correlation: { title: 'Correlation', unit: '%', flag: 'showCorrelation' },
} as const
export type Quantity = keyof typeof quantities

/**
 * A flag alone is not enough for speed and direction: both also need ENU, in upper or lower case.
 */
export function listShownQuantities(state: CurrentProfileDashboardState, coordinateSystem: string): Quantity[] {
  const isEnu = coordinateSystem.toUpperCase() === 'ENU'
  return (Object.keys(quantities) as Quantity[]).filter(
    name => state[quantities[name].flag] && (isEnu || (name !== 'speed' && name !== 'direction')),
  )
}

/** The three series of the beams, as a quantity names and colours them. */
export function nameSeries<Mapping>(
  name: Quantity,
  beams: readonly ChartSeries<Mapping>[],
  coordinateSystem: string,
): readonly ChartSeries<Mapping>[] {
  switch (name) {
    case 'velocity':
      // Without the 3, BEAM would yield four names, and the fourth series would have a label but
      // no mapping.
      return coordinateAxisNames(coordinateSystem, 3).map((label, beam) => ({ ...beams[beam], label }))
    case 'speed':
      // All three beams hold the same field here, so the first one's mapping is enough.
      return [{ ...beams[0], label: 'Speed', color: chartSeriesColors[3] }]
    case 'direction':
      return [{ ...beams[0], label: 'Direction', color: chartSeriesColors[4] }]
    default:
      return beams
  }
}
