import type { BurstSettings } from '../document/deployment'
import { roundTo } from '../document/rounding'
import { configuredNumber, configuredValue, type InstrumentSnapshot } from '../document/snapshot'
import type { EngineContext } from './engine-context'
import { clampWithStray } from './field-rules'

/** Where a Welm2 looks for waves, by the instrument's depth and the tidal range, and back. All in m. */

type Geometry = ReturnType<typeof waveGeometry>

interface Site {
  depth: number
  tide: number
}

const distances = ['blankingDistance', 'altimeterStart', 'altimeterEnd'] as const

export const usualTide = 1
const largestTide = 20
/** The most by which a distance was surely rounded up: an exact half may have gone either way. */
const roundedUp = 0.0499

/** The cells begin halfway up at low tide, and the altimeter's window has room for tide and waves on both sides. */
export function waveGeometry({ depth, tide }: Site) {
  const end = 1.2 * (depth + 0.5 * tide) + 6
  return {
    blankingDistance: roundTo(0.5 * (depth - tide), 1),
    altimeterStart: roundTo(2 * depth - end, 1),
    altimeterEnd: roundTo(end, 1),
  }
}

/**
 * An instrument keeps neither depth nor tide, and every update aims it anew by them: so the plan takes the two that lead
 * to what it is set to.
 */
export function setSiteFromAltimeter({ document, snapshot }: EngineContext): void {
  const configured = configuredGeometry(snapshot)
  if (!configured) return
  const sites = [1, 2].flatMap(decimals => listSites(configured, decimals))
  const findWithin = (tolerance: number) =>
    sites.find(site => misfit(waveGeometry(site), configured, document.settings.burst) <= tolerance)
  // None fits a window that was set by hand: then its end decides.
  const { depth, tide } = findWithin(0) ?? findWithin(0.15) ?? sites[0]
  document.context.environment.mountingDepth.value = depth
  document.context.environment.tidalRange.value = tide
}

function configuredGeometry(snapshot: InstrumentSnapshot): Geometry | undefined {
  const isAimed = configuredValue(snapshot, 'plan', 'burstEnabled') && configuredValue(snapshot, 'burst', 'altimeter')
  if (snapshot.type !== 'welm2' || !isAimed) return undefined
  const [blankingDistance, altimeterStart, altimeterEnd] = distances.map(name =>
    configuredNumber(snapshot, 'burst', name),
  )
  if (blankingDistance === undefined || altimeterStart === undefined || altimeterEnd === undefined) return undefined
  return { blankingDistance, altimeterStart, altimeterEnd }
}

/**
 * Every tide, the usual one first, with the least depth that rounds to each distance. Where a depth fits all three, one of
 * these does; a distance that a limit has cut off tells nothing.
 */
function listSites(configured: Geometry, decimals: number): Site[] {
  const perMetre = 10 ** decimals
  const [blanking, start, end] = distances.map(name => configured[name] - roundedUp)
  const tides = Array.from({ length: largestTide * perMetre + 1 }, (_, step) => step / perMetre)
  return [usualTide, ...tides].flatMap(tide =>
    [(end - 6) / 1.2 - 0.5 * tide, (start + 6 + 0.6 * tide) / 0.8, 2 * blanking + tide].map(least => ({
      depth: Math.max(0, Math.ceil(least * perMetre) / perMetre),
      tide,
    })),
  )
}

function misfit(aimed: Geometry, configured: Geometry, burst: BurstSettings): number {
  const bounded = (name: keyof Geometry) => clampWithStray(aimed[name], burst[name].min, burst[name].max)
  return Math.max(...distances.map(name => Math.abs(bounded(name) - configured[name])))
}
