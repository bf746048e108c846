import { createMagnetometer, readMagnetometer, type Magnetometer } from '../../../simulator/instrument/magnetometer'
import type { CompassSample } from './fit/compass-sample'
import { noOffset, type Offset } from './fit/points'

/** For tests: what a simulated instrument with the bias 120, −80, 35 sends in so many seconds; a turn takes 25. */
export function simulateTurn(seconds: number, orders: Partial<Magnetometer> = {}, inForce: Offset = noOffset) {
  const magnetometer = { ...createMagnetometer('ondrel2'), ...orders }
  return Array.from({ length: 20 * seconds }, (_, index): CompassSample => {
    const { field, ...attitude } = readMagnetometer(magnetometer, index / 20, [...inForce])
    const [calHx, calHy, calHz] = field.map(Math.round)
    return { calHx, calHy, calHz, ...attitude, orientation: magnetometer.isLookingDown ? 5 : 4 }
  })
}
