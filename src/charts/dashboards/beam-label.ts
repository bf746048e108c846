/**
 * Turns a beam's index, counted from 0, into a label counted from 1.
 */
export function beamLabel(beamIndex: number): string {
  return `Beam ${beamIndex + 1}`
}
