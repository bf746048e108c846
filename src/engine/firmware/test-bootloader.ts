import { crc32 } from 'node:zlib'

/**
 * An instrument that can be given new firmware: it leaves its firmware once that is invalid, takes packets in write
 * mode, and starts what VALIDATE has accepted at the next break.
 *
 *     const instrument = createBootloader({ breakString, send: bytes => ... })
 *     instrument.receive(bytes)
 *     instrument.conduct = packet => (packet === 2 ? '\x15\x15' : undefined)   // refuses the second packet
 */
export interface Bootloader {
  receive(bytes: Uint8Array): void
  /** 0 in the bootloader, 2 in the firmware's command mode. */
  state: number
  /** Every text command, and "WF" and "EE". */
  readonly commands: string[]
  /** Start address and data of every accepted packet. */
  readonly packets: { address: number; data: Uint8Array }[]
  /** Another answer to a packet, by its number from 1 on, repetitions counted; an empty text for none. */
  conduct: (packet: number) => string | undefined
  /** What VALIDATE finds. */
  isImageValid: boolean
}

const ack = '\x06\x06'
const nack = '\x15\x15'

export function createBootloader(options: { breakString: string; send(bytes: Uint8Array): void }): Bootloader {
  let waiting = Buffer.alloc(0)
  let isWriting = false
  let firmwareWorks = true
  let packetCount = 0
  const send = (text: string) => options.send(new Uint8Array(Buffer.from(text, 'latin1')))

  const instrument: Bootloader = {
    state: 2,
    commands: [],
    packets: [],
    conduct: () => undefined,
    isImageValid: true,
    receive(bytes) {
      waiting = Buffer.concat([waiting, bytes])
      while (isWriting ? takePacket() : takeText());
    },
  }
  return instrument

  function drop(length: number) {
    waiting = waiting.subarray(length)
    return true
  }

  function startsWith(text: string) {
    return waiting.subarray(0, text.length).toString('latin1') === text
  }

  function takePacket(): boolean {
    if (startsWith('EE')) {
      instrument.commands.push('EE')
      isWriting = false
      send(ack)
      return drop(2)
    }
    if (waiting.length < 10) return false
    const end = 10 + waiting.readUInt32LE(6) * 2
    if (waiting.length < end + 4) return false
    packetCount++
    const isIntact = startsWith('UB') && crc32(waiting.subarray(0, end)) === waiting.readUInt32LE(end)
    const answer = instrument.conduct(packetCount) ?? (isIntact ? ack : nack)
    if (answer.startsWith(ack)) {
      instrument.packets.push({ address: waiting.readUInt32LE(2), data: new Uint8Array(waiting.subarray(10, end)) })
    }
    send(answer)
    return drop(end + 4)
  }

  function takeText(): boolean {
    if (startsWith('@@@@@@')) return drop(6)
    if (startsWith(options.breakString)) {
      if (firmwareWorks !== (instrument.state === 2)) instrument.state = firmwareWorks ? 2 : 0
      drop(options.breakString.length)
      send(instrument.state === 0 ? ack : 'TAVREL AS\r\nOK\r\n')
      return true
    }
    if (instrument.state === 0 && startsWith('WF')) {
      instrument.commands.push('WF')
      isWriting = true
      send(ack)
      return drop(2)
    }
    const end = waiting.indexOf('\r\n')
    if (end < 0) return false
    const command = waiting.subarray(0, end).toString('latin1')
    drop(end + 2)
    if (command !== '') answer(command)
    return true
  }

  function answer(command: string) {
    instrument.commands.push(command)
    if (command === 'INQ') return send(`${instrument.state}\r\nOK\r\n`)
    if (command.startsWith('INVALIDATE FIRMWARE')) firmwareWorks = false
    if (command === 'VALIDATE') firmwareWorks = instrument.isImageValid
    send(command === 'VALIDATE' && !firmwareWorks ? 'ERROR\r\n' : 'OK\r\n')
  }
}
