import { Bandwidth } from '@/instruments/planning-types/enumerations'
import type { Deployment } from '../document/deployment'
import type { AveragePing, Reception } from './module-interfaces'

/** The runs of arguments that several operations of the modules share. */

/** As a share of the frequency; bursts always use it. */
export const broadBandwidth = 0.25
export const narrowBandwidth = 0.0625

/** In m/s along a beam: what the automatic load aims at. */
export const wantedPrecision = 0.01

export const bandwidthValue = (selection: string) => (selection === Bandwidth.Broad ? broadBandwidth : narrowBandwidth)

export const pellixBandwidthCode = (selection: string) =>
  selection === Bandwidth.Broad ? 1 : selection === Bandwidth.Ultra ? 2 : 0

export function averagePing(
  { context, settings }: Deployment,
  multiplexer = 0,
  hasBurst = context.application.waveMeasurements.value,
): AveragePing {
  const { cellSize, numCells, blankingDistance, numBeams } = settings.average
  // A Veyra is never set to a burst that would share the average's time.
  const sharesTime = hasBurst && context.instrument.type.value !== 'veyra'
  const cells = [cellSize.value, numCells.value, blankingDistance.value] as const
  return [...cells, multiplexer, numBeams.value, false, false, sharesTime, 0, false]
}

/** Precisions are given for 20 dB over the noise and a sound speed of 1500 m/s. */
export function reception(bandwidth: number, kiloHertz: number, beams: number): Reception {
  return [bandwidth, 20, 1000 * kiloHertz, 1500, beams, undefined]
}
