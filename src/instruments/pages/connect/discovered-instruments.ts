/*
 * Derives what the list of found instruments shows from the identity that each one announces.
 * Label, serial number and firmware depend on whether an instrument sits behind a board, whose
 * `BBP` fields then describe it. The same functions serve as sort keys and as the base of the
 * check for support, so display, order and filter agree.
 */
import { formatIpv4, isBehindBoard, isPellixType } from '@/base/network-identity'
import type { DiscoveredInstrument, InstrumentIdentity } from '@/host/protocol'

type SortableColumn = 'Name' | 'Instrument' | 'SerialNo' | 'Firmware'

/**
 * In lower case, as the label is lowered before the search.
 */
const supportedFamilyWords = ['welm', 'ondrel', 'pellix', '2d']

/** Outside the developer mode the application connects to these alone. */
export function isSupported(identity: InstrumentIdentity): boolean {
  const label = instrumentLabel(identity).toLowerCase()
  return supportedFamilyWords.some(word => label.includes(word))
}

export function instrumentLabel(identity: InstrumentIdentity): string {
  // Gives one name to all variants: 'Pellix2' is shown as 'Pellix'.
  if (isPellixType(identity.instrumentType)) return 'Pellix'
  return isBehindBoard(identity) ? (identity.BBPName ?? '') : identity.instrumentType
}

export function instrumentSerial(identity: InstrumentIdentity): string {
  return isBehindBoard(identity) ? (identity.BBPSerialNo ?? '') : identity.serialNo
}

export function instrumentFirmware(identity: InstrumentIdentity): string {
  if (isBehindBoard(identity)) return `${identity.BBPFirmwareVersion}_${identity.BBPFirmwareMinorVersion}`
  // 'FW: 2.14, build 7' becomes '2.14'.
  return identity.firmwareVersion.replace('FW: ', '').split(/[ ,]/)[0]
}

export const getAddress = (identity: InstrumentIdentity) => formatIpv4(identity.ipAddress)

export function truncateLabel(text: string, limit = 12): string {
  return text.length > limit ? `${text.slice(0, limit)}...` : text
}

const sortKeys: Record<SortableColumn, (identity: InstrumentIdentity) => string> = {
  Name: ({ dataName }) => dataName.toLowerCase(),
  Instrument: identity => instrumentLabel(identity).toLowerCase(),
  SerialNo: instrumentSerial,
  Firmware: instrumentFirmware,
}

/** By character codes. Equal rows keep their order of arrival, falling too. */
export function sortDiscovered(
  rows: readonly DiscoveredInstrument[],
  column: string,
  isDescending: boolean,
): DiscoveredInstrument[] {
  const getKey = sortKeys[column as SortableColumn]
  // An unknown column keeps the order of arrival, but still gives a new array.
  if (!getKey) return [...rows]
  const direction = isDescending ? -1 : 1
  return rows.toSorted((a, b) => {
    const [first, second] = [getKey(a.instrument), getKey(b.instrument)]
    // Equal keys must give 0 in both directions: the stable sort then keeps their order, which
    // reversing a sorted list would not.
    return first === second ? 0 : first < second ? -direction : direction
  })
}
