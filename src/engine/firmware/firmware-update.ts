import type { Ref } from 'vue'
import type { Device } from '@/engine/link/device'
import type { Protocol } from '@/engine/protocol/protocol'
import type { FirmwareFile } from './firmware-file'

/** What an update is given, and what it lets the page see while it runs. */
export interface FirmwareUpdate {
  file: FirmwareFile
  /** From 0 to about 1. */
  progress: Ref<number>
  /** Read before each packet; the update then ends with a failure. */
  abort: Readonly<Ref<boolean>>
  /** Steps are only ever set, in the order of their listing. */
  updateFlags: Ref<FirmwareStepFlags>
}

export type FirmwareStepFlags = ReturnType<typeof createStepFlags>

export const createStepFlags = () => ({
  started: false,
  fwMode: false,
  uploadingDone: false,
  verifiedFw: false,
  /** On network links only; the steps behind it on serial links only. */
  restarted: false,
  formatted: false,
  loadedDefault: false,
  loadedScript: false,
  savedConfig: false,
  done: false,
})

/** What the updaters need of an instrument. */
export interface UpdatableInstrument {
  readonly device: Device
  readonly protocol: Protocol | undefined
  /** The state's name. */
  readonly eState: { readonly value: unknown }
}

export function requireProtocol({ device, protocol }: UpdatableInstrument): Protocol {
  if (!device.isConnected) throw new Error('device is not connected')
  if (!protocol) throw new Error('protocol is not defined')
  return protocol
}

/** The last chance to keep a damaged package away from the instrument. */
export function requireIntactFile({ data, fileOk }: FirmwareFile): void {
  if (fileOk === false || data.length === 0) {
    throw new Error('This firmware package is invalid and cannot be uploaded')
  }
}

export function throwIfAborted(abort: FirmwareUpdate['abort']): void {
  if (abort.value) throw new Error('The firmware update was aborted')
}
