import type { FamilyId } from '@/commands/types'
import type { LiveConfig } from '../start/live-config'

export interface Burst {
  seconds: number
  sampleCount: number
}

/** The bursts of an instrument that rests between them: its charts then show one burst. Undefined when it never rests. */
export function findSeparateBurst(type: FamilyId, { plan, burst, velocity }: LiveConfig): Burst | undefined {
  if (!plan || !burst) return undefined
  const isPellix = type === 'pellix2'
  if (!isPellix && type !== 'ondrel2' && type !== 'welm2') return undefined
  const { numSamples = 0, samplingRate = 1, duration = 0 } = burst
  const seconds = isPellix ? duration : numSamples / samplingRate
  const isContinuousBurst = seconds === (isPellix ? burst.measurementInterval : plan.burstInterval)
  if (isContinuousBurst || !(seconds > 0 && seconds < Infinity)) return undefined
  return { seconds, sampleCount: isPellix ? seconds * (velocity?.samplingRate ?? 1) : numSamples }
}
