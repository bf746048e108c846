import { formatIpv4, isBehindBoard, isPellixType, type DiscoveredIdentity } from '@/base/network-identity'

/** What an instrument, or the network board in front of it, says of itself. */
export interface InstrumentIdentity extends DiscoveredIdentity {
  serialNo: string
  /** The first number of the dotted address is the highest byte. */
  ipAddress: number
  /** It asks for a login. */
  passwordProtected: boolean
  firmwareVersion: string
  /** Its name on the network. */
  dataName: string
  // Of the instrument behind the board; from data version 2 on, but only version 4 fills them in as the user knows them.
  BBPFirmwareVersion?: string
  BBPFirmwareMinorVersion?: number
  BBPSerialNo?: string
  BBPName?: string
}

export interface DiscoveredEntry {
  ident: number
  instrument: InstrumentIdentity
}

export type SortableColumn = 'Name' | 'Instrument' | 'SerialNo' | 'Firmware'

const supportedFamilyWords = ['welm', 'ondrel', 'pellix', '2d']

/** Outside the developer mode the application connects to these alone. */
export function isSupported(identity: InstrumentIdentity): boolean {
  const label = getInstrumentLabel(identity).toLowerCase()
  return supportedFamilyWords.some(word => label.includes(word))
}

export function getInstrumentLabel(identity: InstrumentIdentity): string {
  if (isPellixType(identity.instrumentType)) return 'Pellix'
  return isBehindBoard(identity) ? (identity.BBPName ?? '') : identity.instrumentType
}

export function getInstrumentSerial(identity: InstrumentIdentity): string {
  return isBehindBoard(identity) ? (identity.BBPSerialNo ?? '') : identity.serialNo
}

export function getInstrumentFirmware(identity: InstrumentIdentity): string {
  if (isBehindBoard(identity)) return `${identity.BBPFirmwareVersion}_${identity.BBPFirmwareMinorVersion}`
  return identity.firmwareVersion.replace('FW: ', '').split(/[ ,]/)[0]
}

export const getAddress = (identity: InstrumentIdentity) => formatIpv4(identity.ipAddress)

export function truncateLabel(text: string, limit = 12): string {
  return text.length > limit ? `${text.slice(0, limit)}...` : text
}

const sortKeys: Record<SortableColumn, (identity: InstrumentIdentity) => string> = {
  Name: ({ dataName }) => dataName.toLowerCase(),
  Instrument: identity => getInstrumentLabel(identity).toLowerCase(),
  SerialNo: getInstrumentSerial,
  Firmware: getInstrumentFirmware,
}

/** By character codes. Equal rows keep their order of arrival, falling too. */
export function sortDiscovered(
  rows: readonly DiscoveredEntry[],
  column: string,
  isDescending: boolean,
): DiscoveredEntry[] {
  const getKey = sortKeys[column as SortableColumn]
  if (!getKey) return [...rows]
  const direction = isDescending ? -1 : 1
  return rows.toSorted((a, b) => {
    const [first, second] = [getKey(a.instrument), getKey(b.instrument)]
    return first === second ? 0 : first < second ? -direction : direction
  })
}
