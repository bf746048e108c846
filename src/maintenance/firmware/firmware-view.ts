import type { FamilyId } from '@/commands/types'

type FirmwareView = 'noInstrument' | 'virtual' | 'upgrade' | 'wrongBaudRate' | 'notSupported'

export interface FirmwareFacts {
  instrument: { type: FamilyId; isVirtual: boolean } | undefined
  isConnectedInstrument: boolean
  isUpdatingFw: boolean
  isReconnecting: boolean
  /** Of the last serial link; a network link leaves it as it was. */
  baudRate: number
}

const upgradableTypes: readonly FamilyId[] = ['ondrel2', 'welm2', 'pellix2', 'horizontalProfiler2D', 'veyra', 'dvl']
/** The only rate that the bootloader speaks. */
const bootloaderBaudRate = 115_200

/** The upgrade, or why there is none. */
export function chooseFirmwareView({ instrument, ...facts }: FirmwareFacts): FirmwareView {
  if (!instrument || (!facts.isConnectedInstrument && !facts.isUpdatingFw)) return 'noInstrument'
  if (instrument.isVirtual) return 'virtual'
  if (!facts.isReconnecting && !upgradableTypes.includes(instrument.type)) return 'notSupported'
  return facts.baudRate === bootloaderBaudRate ? 'upgrade' : 'wrongBaudRate'
}
