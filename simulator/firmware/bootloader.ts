import { crc32 } from 'node:zlib'
import type { Peer } from '../peer/peer'
import { ack, nack } from '../peer/replies'

/**
 * What takes new firmware over the serial line. The instrument answers its text commands; the packets between "WF" and
 * "EE" come here.
 *
 *     const { bootloader } = simulator.instrument.firmware
 *     bootloader.conduct = packet => (packet === 2 ? nack() : undefined)   // refuses the second packet once
 */
export interface Bootloader {
  /** Start address and data of every packet accepted since the last "WF". */
  readonly packets: { address: number; data: Uint8Array }[]
  /** Another answer to a packet, by its number from 1 on, repetitions counted; an empty text for none. */
  conduct(packet: number): string | undefined
  /** False: VALIDATE refuses whatever came. */
  isImageValid: boolean

  beginWriting(): void
  /** Takes what comes in write mode, and gives back the bytes that are text commands. */
  takePackets(bytes: Buffer, peer: Peer): Buffer
  /** The memory from the lowest address written; nothing unless it would pass VALIDATE. */
  readImage(): Buffer | undefined
}

const headerLength = 10
const crcLength = 4

export function createBootloader(): Bootloader {
  let isWriting = false
  let waiting = Buffer.alloc(0)
  let sender: Peer | undefined
  let packetCount = 0

  const bootloader: Bootloader = {
    packets: [],
    conduct: () => undefined,
    isImageValid: true,
    beginWriting() {
      isWriting = true
      packetCount = 0
      bootloader.packets.length = 0
    },
    takePackets(bytes, peer) {
      // Half a packet goes with its cable.
      waiting = Buffer.concat(peer === sender ? [waiting, bytes] : [bytes])
      sender = peer
      while (isWriting && takePacket(peer));
      return isWriting ? Buffer.alloc(0) : take(waiting.length)
    },
    readImage() {
      const { packets, isImageValid } = bootloader
      if (!isImageValid || packets.length === 0) return undefined
      const start = Math.min(...packets.map(({ address }) => address))
      const end = Math.max(...packets.map(({ address, data }) => address + data.length))
      const memory = Buffer.alloc(end - start, 0xff)
      for (const { address, data } of packets) memory.set(data, address - start)
      return memory
    },
  }
  return bootloader

  function take(length: number) {
    const bytes = waiting.subarray(0, length)
    waiting = waiting.subarray(length)
    return bytes
  }

  /** Packets are told apart by their length alone: an image may spell a break or a line end. */
  function takePacket(peer: Peer): boolean {
    if (waiting.length < 2) return false
    const mark = waiting.toString('latin1', 0, 2)
    if (mark !== 'UB') {
      // "EE" ends the writing; so does the break of somebody who has given up.
      isWriting = false
      if (mark !== 'EE') return false
      take(2)
      peer.send(ack())
      return false
    }
    if (waiting.length < headerLength) return false
    const end = headerLength + waiting.readUInt32LE(6) * 2
    if (waiting.length < end + crcLength) return false
    const packet = take(end + crcLength)
    const isIntact = crc32(packet.subarray(0, end)) === packet.readUInt32LE(end)
    const answer = bootloader.conduct(++packetCount) ?? (isIntact ? ack() : nack())
    if (answer.startsWith(ack())) {
      bootloader.packets.push({
        address: packet.readUInt32LE(2),
        data: new Uint8Array(packet.subarray(headerLength, end)),
      })
    }
    if (answer !== '') peer.send(answer)
    return true
  }
}
