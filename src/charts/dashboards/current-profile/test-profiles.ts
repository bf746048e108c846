import type { CurrentProfileSample } from './current-profile-state'

/** Twenty cells from 1 m to 10.5 m. An amplitude is the time plus the cell's index; a velocity is its negative. */
export function makeTestProfile(ts: number): CurrentProfileSample {
  const range = Array.from({ length: 20 }, (_, cell) => 1 + cell / 2)
  const up = range.map((_, cell) => ts + cell)
  const down = up.map(value => -value)
  return {
    ts,
    range,
    coordinateSystem: 'ENU',
    amplitudeBeam1: up,
    amplitudeBeam2: up,
    amplitudeBeam3: up,
    correlationBeam1: up,
    correlationBeam2: up,
    correlationBeam3: up,
    velocityBeam1: down,
    velocityBeam2: down,
    velocityBeam3: down,
  }
}
