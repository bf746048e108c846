import { OrvexInstrumentState, TesselInstrumentState } from '@/base/instrument-states'

/** What the guards look at, each time a guarded operation is called. */
interface GuardedInstrument {
  readonly isConnected: { readonly value: boolean }
  /** The state's name. */
  readonly eState: { readonly value: unknown }
}

type Operation = (this: GuardedInstrument, ...args: never[]) => Promise<unknown>

/** Gives an operation that refuses, as a rejection and before its first step, while the instrument isn't ready for it. */
type Guard = <Guarded extends Operation>(operation: Guarded) => Guarded

export const notConnected = 'Not connected to instrument'

export const requireConnected = createGuard(({ isConnected }) => isConnected.value === true, notConnected)

export const requireCommandMode = createGuard(
  ({ eState }) => eState.value === OrvexInstrumentState[OrvexInstrumentState.Command],
  'Instrument is not in command mode',
)

export const requireTesselCommandMode = createGuard(
  ({ eState }) => eState.value === TesselInstrumentState[TesselInstrumentState.Command],
  'Instrument is not in command mode',
)

export const requireMeasurementMode = createGuard(
  ({ eState }) => eState.value === TesselInstrumentState[TesselInstrumentState.Measurement],
  'Instrument is not in measurement mode',
)

/**
 * Guards methods of a class; call it once, right below the class. The first guard is tested first:
 *
 *     guardOperations(SomeInstrument, [requireConnected, requireCommandMode], ['start', 'deploy'])
 */
export function guardOperations<Instrument extends GuardedInstrument>(
  instrumentClass: { readonly prototype: Instrument },
  guards: readonly Guard[],
  names: readonly (keyof Instrument & string)[],
): void {
  const prototype = instrumentClass.prototype as unknown as Record<string, Operation>
  for (const name of names) {
    if (!Object.hasOwn(prototype, name)) throw new Error(`The class has no operation ${name} of its own to guard`)
    prototype[name] = guards.reduceRight((operation, guard) => guard(operation), prototype[name])
  }
}

function createGuard(isReady: (instrument: GuardedInstrument) => boolean, refusal: string): Guard {
  return <Guarded extends Operation>(operation: Guarded) =>
    async function (this: GuardedInstrument, ...args: never[]) {
      if (!isReady(this)) throw new Error(refusal)
      return operation.apply(this, args)
    } as Guarded
}
