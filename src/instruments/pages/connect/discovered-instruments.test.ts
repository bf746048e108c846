/*
 * Checks how an announced identity is turned into label, serial number and firmware, and how the
 * found rows are filtered, sorted and shortened. The cases start from one identity that describes
 * an instrument behind a board and change single fields of it.
 */
import { expect, it } from 'vitest'
import type { InstrumentIdentity } from '@/host/protocol'
import {
  instrumentFirmware,
  instrumentLabel,
  instrumentSerial,
  isSupported,
  sortDiscovered,
  truncateLabel,
} from './discovered-instruments'

const identity = {
  dataVersion: 4,
  instrumentType: 'ondrel2',
  ipAddress: 0xc0a80114,
  passwordProtected: false,
  serialNo: '7',
  firmwareVersion: 'FW: 2.14, build 7',
  dataName: 'ondrel2-7',
  BBPFirmwareVersion: '10005',
  BBPFirmwareMinorVersion: 9,
  BBPSerialNo: '100123',
  BBPName: 'Ondrel Profiler 1 MHz',
} as InstrumentIdentity

// With version 4 the `BBP` fields count, with version 2 the board's own. A Pellix uses its own
// fields in spite of version 4.
it.each([
  ['the instrument behind the board', {}, 'Ondrel Profiler 1 MHz', '100123', '10005_9'],
  ['an older board itself', { dataVersion: 2 }, 'ondrel2', '7', '2.14'],
  ['a Pellix, which has no board', { instrumentType: 'Pellix2' }, 'Pellix', '7', '2.14'],
])('describes %s', (_, changes, label, serial, firmware) => {
  const instrument = { ...identity, ...changes }
  expect([instrumentLabel(instrument), instrumentSerial(instrument), instrumentFirmware(instrument)]).toEqual([
    label,
    serial,
    firmware,
  ])
})

it('knows the families by the name that is shown', () => {
  expect(isSupported({ ...identity, BBPName: 'Horizontal 2D' })).toBe(true)
  expect(isSupported({ ...identity, BBPName: 'Veyra500' })).toBe(false)
})

it('sorts as text and keeps the order of equal rows in both directions', () => {
  // `ident` tells the order of arrival. As text '100' precedes '99', and the two equal rows stay
  // as 0 before 2 both ways.
  const rows = ['99', '100', '99'].map((BBPSerialNo, ident) => ({ ident, instrument: { ...identity, BBPSerialNo } }))
  const sort = (isDescending: boolean) => sortDiscovered(rows, 'SerialNo', isDescending).map(({ ident }) => ident)
  expect(sort(false)).toEqual([1, 0, 2])
  expect(sort(true)).toEqual([0, 2, 1])
  expect(rows.map(({ ident }) => ident)).toEqual([0, 1, 2])
})

it('shortens only what is too long', () => {
  // The limit counts the text that is kept, not the dots.
  expect([truncateLabel('a'.repeat(16), 16), truncateLabel('a'.repeat(17), 16)]).toEqual([
    'a'.repeat(16),
    `${'a'.repeat(16)}...`,
  ])
})
