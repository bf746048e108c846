/*
 * Lets one start routine and one stop routine serve both measurements: they take an entry and use
 * its strings as keys into the diagnostics store, its codes for reporting and its mark for what
 * the script left switched on. `startOrStop` describes the work itself, and callers spread it and
 * add the phase.
 */
import type { FamilyId } from '@/commands/types'
import { LogMap } from '@/instruments/logging/logger'
import type { Work } from '@/instruments/running-work/running-work'

/** The two measurements start and stop alike; each has its own fields in the diagnostics store. */
export const measurements = {
  spectrum: {
    isPlaying: 'isPlayingSpectrum',
    pageState: 'spectrumPageState',
    startScript: 'startSpectrumScript',
    stopScript: 'stopSpectrumScript',
    /** What its script has switched on. */
    getMark: (type: FamilyId): Record<string, Record<string, boolean>> =>
      type === 'pellix2' ? { burst: { useSpectrum: true } } : { spectrumSettings: { enable: true } },
    startFailureCode: LogMap.START_SPECTRUM_FAILED,
    stopFailureCode: LogMap.STOP_SPECTRUM_FAILED,
  },
  probeCheck: {
    isPlaying: 'isPlayingProbeCheck',
    pageState: 'probeCheckPageState',
    startScript: 'startProbeCheckScript',
    stopScript: 'stopProbeCheckScript',
    getMark: (): Record<string, Record<string, boolean>> => ({ burst: { useProbeCheck: true } }),
    startFailureCode: LogMap.START_PROBE_CHECK_FAILED,
    stopFailureCode: LogMap.STOP_PROBE_CHECK_FAILED,
  },
} as const

export const startOrStop: Work = { name: 'diagnostics', needs: 'instrument', page: 'diagnostics', isBrief: true }

/**
 * `as const` keeps the key names literal, so `store[measurement.pageState]` is typed as those
 * fields and not as a lookup by any string.
 */
export type Measurement = (typeof measurements)[keyof typeof measurements]
