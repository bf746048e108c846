import type { Instrument } from '@/instruments/objects/class-lookup'

/** What this page reads of an instrument's configuration. */
export interface LiveConfig {
  plan?: { filename?: string; serialOutputEnabled?: boolean; profileInterval?: number; burstInterval?: number }
  avg?: { averageInterval?: number; numPings?: number }
  spectrumSettings?: { enable?: boolean }
  velocity?: { samplingRate?: number }
  burst?: { numSamples?: number; samplingRate?: number; duration?: number; measurementInterval?: number } & Partial<
    Record<(typeof measuringParts)[number] | 'useProbeCheck' | 'useSpectrum', boolean>
  >
}

const measuringParts = [
  'useVelocity',
  'useAhrs',
  'useEcho',
  'useInternalSensors',
  'altimeter',
  'externalSensor',
] as const

export const configOf = (instrument: Instrument) => instrument.config.value as LiveConfig

/** A Pellix2 that is set up for diagnostics, or to measure nothing, sends nothing that this page could show. */
export function isValidLiveDataConfig(instrument: Instrument | undefined): boolean {
  if (instrument?.type !== 'pellix2') return true
  const { burst } = configOf(instrument)
  if (!burst || burst.useProbeCheck || burst.useSpectrum) return false
  return measuringParts.some(part => burst[part])
}
