import { f32, rawBytes, text, u16, u32, u8, type RecordFields } from './record-fields'

type ContentOf<Fields> = {
  -readonly [Name in keyof Fields]: Fields[Name] extends RecordField<infer Value> ? Value : never
}
type RecordField<Value> = RecordFields<{ field: Value }>['field']

export const boardInfoFields = {
  version: u16,
  size: u16,
  macAddr: rawBytes(6),
  pad: rawBytes(2),
  serialNumber: text(16),
  fwVersion: text(16),
  fwRepoVersion: text(16),
  fwDate: text(32),
  productionDate: text(32),
  instrumentType: text(64),
  bootRepoVersion: text(16),
  expansion: rawBytes(1840),
  pad2: rawBytes(3),
  valid: u8,
}
export type BoardInfo = ContentOf<typeof boardInfoFields>

export const ptpStatusFields = {
  version: u16,
  size: u16,
  oneWayDelay: f32,
  offsetFromMaster: f32,
  slaveToMaster: f32,
  masterToSlave: f32,
  drift: f32,
}
export type PtpStatus = ContentOf<typeof ptpStatusFields>

export const networkConfigFields = {
  version: u16,
  size: u16,
  bootCmd: text(256),
  hostName: text(128),
  bootAddr: u32,
  ipv4Addr: u32,
  ipv4Netmask: u32,
  ipv4Gateway: u32,
  ipv4Server: u32,
  flashBank: u8,
  bootDelay: u8,
  enableBootNetworkConsole: u8,
  enableBootSerialConsole: u8,
  enablePTP: u8,
  dhcpEnable: u8,
  autoIpEnable: u8,
  etherSpeed: u8,
  etherDuplex: u8,
  enableTelnet: u8,
  enableFtpWrite: u8,
  pad1: u8,
  timeZone: text(32),
  timeZoneOffset: u16,
  expansion: rawBytes(1590),
  pad: rawBytes(3),
  valid: u8,
}
export type NetworkConfig = ContentOf<typeof networkConfigFields>

export const upgradeStatusFields = {
  /** Percent, as is that of the network board. */
  bbpProgress: u16,
  bbpStatus: u16,
  bbpMessage: text(64),
  secProgress: u16,
  secStatus: u16,
  secMessage: text(64),
}
export type UpgradeStatus = ContentOf<typeof upgradeStatusFields>
