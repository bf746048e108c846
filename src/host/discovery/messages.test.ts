/*
 * Holds the discovery messages to their byte layout, with a literal header and identity records
 * built by hand, and checks that a written IP configuration reads back the same. Idents with the
 * top bit set run through it to show that they stay unsigned.
 */
import { expect, it } from 'vitest'
import { readIdentity, readIpConfig, readUdpHeader, UdpCommand, writeIpConfig, writeUdpHeader } from '@/host/discovery/messages'

/**
 * All bytes are zero but the version, the address at 4 to 7 and the given texts, keyed by offset.
 * Latin-1 writes one byte per character, so `\xb2` stays a single byte.
 */
function buildIdentity(version: number, size: number, texts: Record<number, string> = {}): Uint8Array {
  const data = Buffer.alloc(size)
  data.writeInt8(version, 0)
  data.set([192, 168, 1, 20], 4)
  for (const [offset, text] of Object.entries(texts)) data.write(text, Number(offset), 'latin1')
  return data
}

it('writes and reads a header, with idents above half of their range', () => {
  const header = writeUdpHeader({ command: UdpCommand.GetIdentities, fromIdent: 0xfedcba98 })
  expect(Buffer.from(header).toString('hex')).toBe('0018' + '54415652454c0000' + '0000' + 'ffffffff' + '98badcfe' + '0100' + '0000')
  expect(readUdpHeader(header)).toMatchObject({ manufactory: 'TAVREL', toIdent: 0xffffffff, fromIdent: 0xfedcba98 })
  expect(() => readUdpHeader(header.subarray(1))).toThrow('Message size is less than a normal header size')
})

it('reads as many identity fields as the version has', () => {
  // 0xb2 without its top bit is 0x32, the digit 2, and the zero byte cuts off "old". Of two quoted
  // names the first counts.
  const texts = { 16: 'Pellix\xb2\0old', 340: 'x "Bow" "Stern"' }
  // A record longer than its version needs is accepted, but the version alone decides which fields
  // appear.
  const first = readIdentity(buildIdentity(1, 404, texts))
  expect(first).toMatchObject({ ipAddress: 0xc0a80114, instrumentType: 'Pellix2' })
  expect(first).not.toHaveProperty('BBPName')
  const second = readIdentity(buildIdentity(2, 404, texts))
  expect(second.BBPName).toBe('Bow')
  expect(second).not.toHaveProperty('NBeams')
  expect(readIdentity(buildIdentity(4, 410, { 340: 'Bow\0"' }))).toMatchObject({ BBPName: 'Bow', NBeams: 0 })
  expect(() => readIdentity(buildIdentity(3, 410))).toThrow('Unknown data version')
  expect(() => readIdentity(buildIdentity(2, 244))).toThrow('only 244 bytes')
})

it('writes an IP configuration and reads it back', () => {
  const numbers = { version: 1, address: 0xc0a80114, netMask: 0xffffff00, gateway: 3, server: 4, speed: 100, duplex: 1 }
  // The 70 characters are cut to 64, which leaves no zero byte to end the name, so reading has to
  // stop at the field's width.
  const message = writeIpConfig(5, 0x80000001, { ...numbers, hostname: 'n'.repeat(70), dhcp: true })
  expect(readUdpHeader(message)).toMatchObject({ command: UdpCommand.SetIPConfig, toIdent: 0x80000001, dataSize: 96 })
  expect(message).toHaveLength(120)
  expect(readIpConfig(message.subarray(24))).toMatchObject({ ...numbers, size: 96, hostname: 'n'.repeat(64), dhcp: true })
})
