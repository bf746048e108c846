import { explainFailure } from '@/instruments/objects/explain-failure'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'

export interface StepFailure {
  failure: unknown
  /** For the user. */
  reason: string
}

/** Takes every step, whatever became of the one before, and gives the first failure. */
export async function takeEveryStep(
  instrument: OrvexInstrument,
  steps: (() => unknown)[],
): Promise<StepFailure | undefined> {
  let first: StepFailure | undefined
  for (const step of steps) {
    // All instruments share one device: the rest would go to whichever was connected meanwhile.
    if (useInstrumentStore().instrument !== instrument) break
    try {
      await step()
    } catch (failure) {
      // Asked at once: the instrument remembers only its last refusal.
      first ??= { failure, reason: await explainFailure(instrument, failure) }
    }
  }
  return first
}
