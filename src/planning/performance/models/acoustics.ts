import { degToRad } from '@/base/angles'
import { wholePart } from '../../document/rounding'
import {
  beamAngleDeg,
  heads,
  idealCorrelation,
  nominalBandwidth,
  pingOverheadS,
  soundSpeed,
  type Head,
} from './constants'

export interface Cells {
  cells: number
  cellSize: number
  blanking: number
}

const beamAngle = degToRad(beamAngleDeg)

export function nearestHead(kiloHertz: number): Head {
  const distance = (head: Head) => Math.abs(head.kiloHertz - kiloHertz)
  return heads.reduce((best, head) => (distance(head) < distance(best) ? head : best))
}

/** In s: to the end of the last cell and back. */
export function pingTime({ cells, cellSize, blanking }: Cells): number {
  return echoTime(blanking + (cells + 1) * cellSize)
}

/** In s: the pulse that fills a cell. */
export const pulseTime = (cellSize: number) => (2 * cellSize) / soundSpeed

export function echoTime(rangeM: number): number {
  return (2 * Math.max(0, rangeM)) / soundSpeed + pingOverheadS
}

/** A count of pings is whole and at least 1, whatever was typed. */
export function pingsWithin(availableS: number, pingS: number): number {
  const pings = wholePart(availableS / pingS)
  return Number.isFinite(pings) ? Math.max(1, pings) : 1
}

/** To the nearest: rounded down, a load would sink a little with every edit. */
export function pingsAtLoad(loadPercent: number, maxPings: number): number {
  return Math.max(1, Math.round((loadPercent / 100) * maxPings))
}

/** The standard deviation of one ping's velocity along a beam, in m/s: the estimate from a pair of pulses. */
export function singlePingPrecision(
  cellSize: number,
  velocityRange: number,
  [bandwidth, signalToNoiseDb, frequencyHz, speed]: readonly [number, number, number, number, ...unknown[]],
): number {
  const independentSamples = Math.max(1, (2 * cellSize * bandwidth * frequencyHz) / speed)
  const correlation = idealCorrelation / (1 + 10 ** (-signalToNoiseDb / 10))
  return (Math.abs(velocityRange) / Math.PI) * Math.sqrt((1 / correlation ** 2 - 1) / (2 * independentSamples))
}

export const horizontalFactor = (beams: number) => (beams < 3 ? 1 : Math.sqrt(2 / beams) / Math.sin(beamAngle))

export const verticalFactor = (beams: number) => (beams < 3 ? 1 : 1 / (Math.sqrt(beams) * Math.cos(beamAngle)))

/** Where spreading and absorption have used up what the head has at its nominal range, plus the gains of this plan. */
export function nominalRange(kiloHertz: number, cellSize: number, levelDb: number, bandwidth: number): number {
  const { absorptionDbPerM, nominalRangeM, nominalCellM } = nearestHead(kiloHertz)
  const lossDb = (range: number) => 20 * Math.log10(range) + 2 * absorptionDbPerM * range
  const gainDb = levelDb + 10 * Math.log10(cellSize / nominalCellM) + 10 * Math.log10(nominalBandwidth / bandwidth)
  const affordableDb = lossDb(nominalRangeM) + gainDb
  let [near, far] = [0, 100 * nominalRangeM]
  while (far - near > 1e-4) {
    const middle = (near + far) / 2
    if (lossDb(middle) < affordableDb) near = middle
    else far = middle
  }
  return near
}

/** In m/s; the lag is the distance between the two pulses. */
export function coherentVelocityRange(kiloHertz: number, lagM: number): number {
  return kiloHertz > 0 && lagM > 0 ? soundSpeed ** 2 / (8 * 1000 * kiloHertz * lagM) : 0
}

/** In m, by the formula of Fofonoff and Millard (1983) for an ocean of 0 °C and 35 ppt. */
export function waterDepth(dbar: number, latitudeDeg: number): number {
  const x = Math.sin(degToRad(latitudeDeg)) ** 2
  const gravity = 9.780318 * (1 + (5.2788e-3 + 2.36e-5 * x) * x) + 1.092e-6 * dbar
  return ((((-1.82e-15 * dbar + 2.279e-10) * dbar - 2.2512e-5) * dbar + 9.72659) * dbar) / gravity
}
