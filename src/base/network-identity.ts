/** Layout of an instrument's answer to a discovery request; each one has the fields of those before it. */
export enum DiscoveryDataVersion {
  V1 = 1,
  V2 = 2,
  V4 = 4,
}

/** The part of a discovery reply that tells which instrument sent it. */
interface DiscoveredIdentity {
  dataVersion: DiscoveryDataVersion
  instrumentType: string
  serialNo: string | number
  /** Serial number of the instrument behind the network board, from V4 on. */
  BBPSerialNo?: string | number
}

/** Dotted text of an address whose most significant byte comes first; signed and unsigned numbers are alike. */
export function formatIpv4(address: number): string {
  return [24, 16, 8, 0].map(shift => (address >>> shift) & 0xff).join('.')
}

/** Compares without surrounding blanks and leading zeros; `wanted` is already without them. */
export function isSameSerialNumber(value: string | number, wanted: string): boolean {
  return (
    String(value)
      .trim()
      .replace(/^0+(?=\d)/, '') === wanted
  )
}

/** True for the Pellix of both generations, however discovery or a form names it. */
export function isPellixType(instrumentType = ''): boolean {
  return instrumentType.toLowerCase().includes('pellix')
}

/** The network board answered, and tells in fields of their own about the instrument behind it. */
export function isBehindBoard({ dataVersion, instrumentType }: DiscoveredIdentity): boolean {
  return dataVersion === DiscoveryDataVersion.V4 && !isPellixType(instrumentType)
}

export function matchesDiscoveredInstrument(identity: DiscoveredIdentity, wanted: string): boolean {
  const { serialNo, BBPSerialNo = '' } = identity
  const isToldByBoard = isBehindBoard(identity) && String(BBPSerialNo).trim() !== ''
  return isSameSerialNumber(isToldByBoard ? BBPSerialNo : serialNo, wanted)
}
