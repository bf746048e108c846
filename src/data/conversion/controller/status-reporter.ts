import { ConversionState } from '@/data/workers/conversion-config'

export interface StatusCallbacks {
  onProgressChange?: (fraction: number) => void
  onStatusChange?: (text: string) => void
  onWorkingChange?: (isWorking: boolean) => void
}

interface StatusReporter {
  reportState(state: ConversionState): void
  reportProgress(fraction: number): void
}

const statuses: Record<ConversionState, { text: string; isWorking: boolean }> = {
  [ConversionState.loading]: { text: 'Loading File(s)', isWorking: true },
  [ConversionState.canceled]: { text: 'Canceled', isWorking: false },
  [ConversionState.converting]: { text: 'Converting Data', isWorking: true },
  [ConversionState.saving]: { text: 'Saving', isWorking: true },
  [ConversionState.done]: { text: 'Done', isWorking: false },
  [ConversionState.failed]: { text: 'Operation Failed', isWorking: false },
}

const progressIntervalMs = 200
const resetDelayMs = 1000

export function createStatusReporter(callbacks: StatusCallbacks): StatusReporter {
  let lastProgressAt = -Infinity
  let resetTimer: ReturnType<typeof setTimeout> | undefined

  return {
    reportState(state) {
      const { text, isWorking } = statuses[state]
      // What was to tidy up after the last piece of work must not hit the next one.
      clearTimeout(resetTimer)
      if (state === ConversionState.loading || state === ConversionState.converting) callbacks.onProgressChange?.(0)
      callbacks.onStatusChange?.(text)
      callbacks.onWorkingChange?.(isWorking)
      if (isWorking) return
      resetTimer = setTimeout(() => {
        callbacks.onProgressChange?.(0)
        if (state === ConversionState.done) callbacks.onStatusChange?.('')
      }, resetDelayMs)
    },
    reportProgress(fraction) {
      const now = performance.now()
      if (fraction < 1 && now - lastProgressAt < progressIntervalMs) return
      lastProgressAt = now
      callbacks.onProgressChange?.(Math.min(fraction, 1))
    },
  }
}
