/** The part of a discovery reply that tells which instrument sent it. */
export interface DiscoveredIdentity {
  dataVersion: number
  instrumentType: string
  serialNo: string | number
  /** Serial number of the instrument behind the network board, from data version 4 on. */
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

export function matchesDiscoveredInstrument(identity: DiscoveredIdentity, wanted: string): boolean {
  const { dataVersion, instrumentType, serialNo, BBPSerialNo = '' } = identity
  const isBehindBoard = dataVersion === 4 && !instrumentType.toLowerCase().includes('pellix')
  return isSameSerialNumber(isBehindBoard && String(BBPSerialNo).trim() !== '' ? BBPSerialNo : serialNo, wanted)
}
