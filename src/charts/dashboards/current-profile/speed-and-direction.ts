import { normalizeAngle } from '@/base/angles'
import { beamLabel } from '../beam-label'

/** Per cell. Direction is counted from East towards North. Outside ENU there is neither: all is NaN. */
export function getSpeedAndDirectionSafe(
  east: ArrayLike<number> | null | undefined,
  north: ArrayLike<number> | null | undefined,
  coordinateSystem: string | undefined,
): { speed: Float32Array; direction: Float32Array } | undefined {
  if (!east?.length || east.length !== north?.length) return undefined
  const speed = new Float32Array(east.length).fill(NaN)
  const direction = speed.slice()
  if (coordinateSystem !== 'ENU') return { speed, direction }
  try {
    for (let cell = 0; cell < east.length; cell++) {
      speed[cell] = Math.sqrt(east[cell] ** 2 + north[cell] ** 2)
      // A hair below 360 becomes 360 itself in 32 bits.
      direction[cell] = Math.fround(normalizeAngle((Math.atan2(north[cell], east[cell]) * 180) / Math.PI)) % 360
    }
  } catch (error) {
    console.error('[TvCurrentProfileDashboard] getSpeedAndDirectionSafe failed', error)
    speed.fill(NaN)
    direction.fill(NaN)
  }
  return { speed, direction }
}

/** Switches both charts off for data that are not in ENU, and says so once. */
export function disableSpeedAndDirection(
  state: { showSpeed?: boolean; showDirection?: boolean },
  coordinateSystem: string,
  translate: (key: string) => string,
  report?: (message: string) => void,
): void {
  if (coordinateSystem === 'ENU' || !(state.showSpeed || state.showDirection)) return
  state.showSpeed = false
  state.showDirection = false
  report?.(`${translate('DfCommon.Velocity.speedAndDirectionNotSupported')} (${coordinateSystem})`)
}

/** The names of the velocity components. */
export function coordinateAxisNames(coordinateSystem: string, beamCount = 4): string[] {
  switch (coordinateSystem.toUpperCase()) {
    case 'BEAM':
      return Array.from({ length: beamCount }, (_, beam) => beamLabel(beam))
    case 'VEHICLE':
    case 'XYZ':
      return ['X', 'Y', 'Z']
    case 'ENU':
      return ['East', 'North', 'Up']
    case 'NED':
      return ['North', 'East', 'Down']
    default:
      return ['-', '-', '-']
  }
}
