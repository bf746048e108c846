import { messageOf } from '@/base/failures'
import type { Instrument } from './class-lookup'
import { OrvexInstrument } from './orvex-instrument'

/** Why something failed: in the instrument's own words when it refused and still answers, else in the failure's. */
export async function explainFailure(instrument: Instrument | undefined, failure: unknown): Promise<string> {
  const message = messageOf(failure)
  // Unless the instrument has refused, its last error is that of some earlier command.
  const isRefusal = /ERROR|CLI command failed/.test(message)
  if (!isRefusal || !(instrument instanceof OrvexInstrument)) return message
  return (await instrument.getError().catch(() => '')) || message
}

export interface Failed {
  cause: unknown
  /** For the user. */
  reason: string
}

/** Undefined when the step went well. The reason is asked for at once: the instrument remembers only its last refusal. */
export async function attempt(instrument: Instrument, step: () => Promise<unknown>): Promise<Failed | undefined> {
  try {
    await step()
    return undefined
  } catch (cause) {
    return { cause, reason: await explainFailure(instrument, cause) }
  }
}
