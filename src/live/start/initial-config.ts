import type { Instrument } from '@/instruments/objects/class-lookup'
import { profilerTypes } from '../records/profilers'

/** The settings that a function test changes and gives back. Those that a family lacks are undefined. */
export interface InitialInstrumentConfig {
  filename?: string
  isSerialOutputEnabled: boolean
  isSpectrumEnabled: boolean
  measurementInterval?: number
  averageInterval?: number
  numberOfPings?: number
}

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

export function readInitialInstrumentConfig(instrument: Instrument | undefined): InitialInstrumentConfig {
  if (!instrument || instrument.isVirtual || instrument.family !== 'ORVEX') {
    return { isSerialOutputEnabled: false, isSpectrumEnabled: false }
  }
  const { type } = instrument
  const { plan, avg, spectrumSettings } = configOf(instrument)
  const hasPlan = type !== 'drussel' && type !== 'dvl'
  return {
    filename: hasPlan ? plan?.filename : undefined,
    isSerialOutputEnabled: hasPlan && Boolean(plan?.serialOutputEnabled),
    isSpectrumEnabled: type !== 'drussel' && type !== 'pellix2' && Boolean(spectrumSettings?.enable),
    ...(profilerTypes.includes(type) && {
      measurementInterval: plan?.profileInterval,
      averageInterval: avg?.averageInterval,
      numberOfPings: avg?.numPings,
    }),
  }
}

/** A Pellix2 that is set up for diagnostics, or to measure nothing, sends nothing that this page could show. */
export function isValidLiveDataConfig(instrument: Instrument | undefined): boolean {
  if (instrument?.type !== 'pellix2') return true
  const { burst } = configOf(instrument)
  if (!burst || burst.useProbeCheck || burst.useSpectrum) return false
  return measuringParts.some(part => burst[part])
}
