import type { Firmware } from '../firmware/firmware'
import type { PeerScript } from '../peer/peer'
import type { Source } from '../records/plan'
import type { Clock } from './clock'
import type { Magnetometer } from './magnetometer'
import type { Recorder } from './recorder'
import type { Group } from './settings'

/** What instruments answer to a state query. */
export const states = { bootloader: 0, measuring: 1, command: 2, retrieval: 4, confirmation: 5 } as const
export type State = keyof typeof states

/** An instrument without its cables. */
export interface Instrument {
  readonly name: string
  readonly serialNumber: number
  readonly state: State
  enter(state: State): void
  /** Called after each change of state. */
  stateChanged?: (state: State) => void
  /** When the measurement begins: at once, or at the time that a deployment was given. */
  readonly start: Date
  /** How its commands are told apart. */
  readonly form: Pick<PeerScript, 'unterminated' | 'interrupt' | 'bypass'>
  /** By group and name, as they stand in replies: `settings.get('PLAN')?.get('SO')?.value`. */
  readonly settings: ReadonlyMap<string, Group>
  readonly recorder: Recorder
  readonly clock: Clock
  /** The first generation can't be upgraded. */
  readonly firmware?: Firmware
  /** How it is turned for a compass calibration, which the first generation lacks too. */
  readonly magnetometer?: Magnetometer
  readonly logs: Map<string, string[]>
  /** Bits per second of its serial line. */
  getRate(): number
  answer(command: string, isNmea: boolean): string | undefined
  /** Makes this its answer to the next query for its error; the first generation has none. */
  keepError?(reason: string): void
  /** Does what a command has to wait with until its reply is out. */
  replied(): void
  /** Wakes it, as a new network connection does. */
  wake(): void
  /** What it measures now, and where its records go. */
  measure(): { sources: Source[]; opening?: Buffer; isSending: boolean; file?: string }
  /** Forgets what was not saved. */
  restart(): void
}
