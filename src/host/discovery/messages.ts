/**
 * The messages by which instruments are found on the local network and get their IP configuration. Numbers are
 * little-endian, but for the instrument's own address in its identity, which stands in network order.
 */

import type { InstrumentIdentity, IpConfig } from '@/host/protocol'

export const headerSize = 24
/**
 * Stands in `toIdent` when a message is for no single instrument.
 */
const everyInstrument = 0xffffffff
const makerMark = 'TAVREL'
const ipConfigSize = 96
const hostNameSize = 64

export enum UdpCommand {
  SetOK = 0,
  GetIdentities = 1,
  IdentitiesResponse = 2,
  GetIPConfig = 3,
  GetIPResponse = 4,
  SetIPConfig = 5,
  Error = 255,
}

export interface UdpHeader {
  version: number
  headerSize: number
  manufactory: string
  param: number
  toIdent: number
  fromIdent: number
  command: number
  dataSize: number
}

/**
 * Each layout keeps the one before and appends to it: 244 bytes, 160 more make 404, 6 more make
 * 410. A version that isn't listed, such as 3, is refused by `readIdentity`.
 */
enum IdentityVersion {
  V1 = 1,
  V2 = 2,
  V4 = 4,
}

/** Size of the identity record. */
const identitySizes: Record<number, number> = {
  [IdentityVersion.V1]: 244,
  [IdentityVersion.V2]: 404,
  [IdentityVersion.V4]: 410,
}
/**
 * Judges the size without the version: 404 passes even for a record of version 4, which
 * `readIdentity` then finds too short.
 */
export const isIdentitySize = (size: number) => Object.values(identitySizes).includes(size)

export interface ReceivedIpConfig extends IpConfig {
  pad: number
  size: number
  spare: number
  pad1: Uint8Array
}

type HeaderFields = Pick<UdpHeader, 'fromIdent' | 'command'> & Partial<Pick<UdpHeader, 'version' | 'param' | 'toIdent' | 'dataSize'>>

/**
 * Builds the header alone. `dataSize` only announces the data; the caller has to put that many
 * bytes behind it. Without `toIdent` the message addresses every instrument.
 */
export function writeUdpHeader(fields: HeaderFields): Uint8Array {
  const { version = 0, command, param = 0, toIdent = everyInstrument, fromIdent, dataSize = 0 } = fields
  const bytes = new Uint8Array(headerSize)
  const view = new DataView(bytes.buffer)
  view.setInt8(0, version)
  view.setUint8(1, headerSize)
  // The mark takes six of the eight bytes from 2 to 9; the two left at zero end the text for
  // `readText`.
  bytes.set(new TextEncoder().encode(makerMark), 2)
  view.setUint16(10, param, true)
  view.setUint32(12, toIdent, true)
  view.setUint32(16, fromIdent, true)
  view.setUint16(20, command, true)
  view.setUint16(22, dataSize, true)
  return bytes
}

/**
 * Makes sure only that the fixed 24 bytes are there. Whether the announced header and data have
 * arrived in full is for the caller to compare with the message's length.
 */
export function readUdpHeader(message: Uint8Array): UdpHeader {
  if (message.length < headerSize) throw new Error('Message size is less than a normal header size')
  const view = viewOf(message)
  return {
    version: view.getInt8(0),
    headerSize: view.getUint8(1),
    manufactory: readText(message, 2, 8),
    param: view.getUint16(10, true),
    toIdent: view.getUint32(12, true),
    fromIdent: view.getUint32(16, true),
    command: view.getUint16(20, true),
    dataSize: view.getUint16(22, true),
  }
}

/** Reads the data part of an identity reply; fails when it holds less than its version calls for. */
export function readIdentity(data: Uint8Array): InstrumentIdentity {
  const view = viewOf(data)
  const dataVersion = view.getInt8(0)
  const size = identitySizes[dataVersion]
  if (size === undefined) throw new Error('Unknown data version')
  // Checked before any field is read, since a DataView throws a bare RangeError beyond its end,
  // while `readText` would quietly return a shorter text.
  if (data.length < size) throw new Error(`Identity of version ${dataVersion} has only ${data.length} bytes`)

  // The address is read big-endian, so the bytes 192, 168, 1, 20 give 0xc0a80114; `netMask` is
  // little-endian like the rest.
  const identity: InstrumentIdentity = {
    dataVersion,
    pad: view.getUint8(1),
    dataSize: view.getUint16(2, true),
    ipAddress: view.getUint32(4, false),
    macAddress: data.slice(8, 14),
    error: view.getInt8(14),
    passwordProtected: view.getUint8(15) !== 0,
    instrumentType: readText(data, 16, 64),
    firmwareVersion: readText(data, 80, 64),
    serialNo: readText(data, 144, 32),
    dataName: readText(data, 176, 64),
    netMask: view.getUint32(240, true),
  }
  // Fields that a version lacks are absent from the result, not set to undefined or zero.
  if (dataVersion === IdentityVersion.V1) return identity

  Object.assign(identity, {
    BBPFirmwareVersion: readText(data, 244, 14),
    BBPFirmwareMinorVersion: view.getUint16(258, true),
    BBPFPGAVersion: readText(data, 260, 16),
    BBPSerialNo: readText(data, 276, 64),
    BBPName: readQuotedName(data.subarray(340, 404)),
  })
  if (dataVersion === IdentityVersion.V2) return identity

  return Object.assign(identity, {
    frequency: view.getUint16(404, true),
    sensors: view.getUint16(406, true),
    NBeams: view.getUint16(408, true),
  })
}

/**
 * Offsets count from the start of the data part, so the header must be taken off first. Bytes
 * beyond the 96th are ignored.
 */
export function readIpConfig(data: Uint8Array): ReceivedIpConfig {
  if (data.length < ipConfigSize) throw new Error(`IP configuration has only ${data.length} bytes`)
  const view = viewOf(data)
  return {
    version: view.getInt8(0),
    pad: view.getUint8(1),
    size: view.getUint16(2, true),
    address: view.getUint32(4, true),
    netMask: view.getUint32(8, true),
    gateway: view.getUint32(12, true),
    server: view.getUint32(16, true),
    speed: view.getUint32(20, true),
    duplex: view.getUint32(24, true),
    hostname: readText(data, 28, hostNameSize),
    dhcp: view.getUint8(92) !== 0,
    spare: view.getUint8(93),
    pad1: data.slice(94, 96),
  }
}

/** The whole SetIPConfig message. */
export function writeIpConfig(fromIdent: number, toIdent: number, config: IpConfig): Uint8Array {
  // 24 + 96 = 120 bytes, zero from the start: what isn't written below, like byte 1, bytes 93 to
  // 95 and the rest of a short host name, goes out as zero.
  const message = new Uint8Array(headerSize + ipConfigSize)
  message.set(writeUdpHeader({ command: UdpCommand.SetIPConfig, toIdent, fromIdent, dataSize: ipConfigSize }))
  // Shares its memory with `message`, so the writes below land in the message itself.
  const data = message.subarray(headerSize)
  const view = viewOf(data)
  view.setInt8(0, config.version)
  view.setUint16(2, ipConfigSize, true)
  view.setUint32(4, config.address, true)
  view.setUint32(8, config.netMask, true)
  view.setUint32(12, config.gateway, true)
  view.setUint32(16, config.server, true)
  view.setUint32(20, config.speed, true)
  view.setUint32(24, config.duplex, true)
  // Cut after encoding, because the field's limit is in bytes. A longer name would run into the
  // DHCP flag at 92, right behind the field: 28 + 64 = 92.
  data.set(new TextEncoder().encode(config.hostname).subarray(0, hostNameSize), 28)
  view.setUint8(92, config.dhcp ? 1 : 0)
  return message
}

/** ASCII up to the first zero byte. Instruments set the top bit in places, which a text decoder would not drop. */
function readText(bytes: Uint8Array, offset: number, width: number): string {
  // The end is sought before the top bits are dropped, so only a true zero byte ends the text, not
  // 0x80. Without one the full width is used.
  const field = bytes.subarray(offset, offset + width)
  const end = field.indexOf(0)
  return String.fromCharCode(...(end < 0 ? field : field.subarray(0, end)).map(byte => byte & 0x7f))
}

/** The name may stand in quotation marks, with other text around it. */
function readQuotedName(field: Uint8Array): string {
  // Searches the whole field, past zero bytes too: `x "Bow" "Stern"` gives Bow. A lone quotation
  // mark doesn't match, so `Bow`, a zero byte and `"` fall back to the text before the zero, again
  // Bow.
  const whole = String.fromCharCode(...field.map(byte => byte & 0x7f))
  return /"([^"]*)"/.exec(whole)?.[1] ?? readText(field, 0, field.length)
}

/**
 * The offset matters for subarrays: a view on the bare buffer of `message.subarray(24)` would
 * start at the header, not at the data.
 */
function viewOf(bytes: Uint8Array): DataView {
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
}
