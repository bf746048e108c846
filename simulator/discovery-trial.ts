/**
 * A model of an instrument for the discovery's test: answers on one interface (arguments: its address and ident) and
 * prints the number of each command that reached it. Before its identity it sends what a network may hold besides.
 */
import { createSocket } from 'node:dgram'

const [address, identText] = process.argv.slice(2)
const ident = Number(identText)
const socket = createSocket({ type: 'udp4', reuseAddr: true })

function build(toIdent: number, command: number, data = Buffer.alloc(0), headerSize = 24): Buffer {
  const header = Buffer.alloc(headerSize)
  header.writeUInt8(headerSize, 1)
  header.writeUInt32LE(toIdent, 12)
  header.writeUInt32LE(ident, 16)
  header.writeUInt16LE(command, 20)
  header.writeUInt16LE(data.length, 22)
  return Buffer.concat([header, data])
}

const identity = Buffer.alloc(410)
identity.writeUInt8(4, 0)
address.split('.').forEach((part, index) => identity.writeUInt8(Number(part), 4 + index))
identity.write(`SN${ident}`, 144)

socket.on('message', (message, sender) => {
  const client = message.readUInt32LE(16)
  const command = message.readUInt16LE(20)
  const toIdent = message.readUInt32LE(12)
  console.log(command)
  if (toIdent !== 0xffffffff && toIdent !== ident) return
  const send = (reply: Buffer) => socket.send(reply, sender.port, sender.address)
  if (command === 1) {
    const unknown = Buffer.from(identity)
    unknown.writeUInt8(9, 0)
    send(Buffer.alloc(23))
    send(build(client, 2, identity).subarray(0, 400))
    send(build(client, 2, unknown))
    send(build(client, 2, Buffer.alloc(100)))
    send(build(client ^ 1, 2, identity))
    send(build(client, 2, identity))
  }
  if (command === 3) {
    const config = Buffer.alloc(96)
    config.writeUInt32LE(ident, 4)
    // A longer header than ours: data begins where the header says.
    send(build(client, 4, config, 28))
  }
  // Refuses a configuration without an address.
  if (command === 5) send(build(client, message.readUInt32LE(28) === 0 ? 255 : 0))
})
socket.bind(20043, () => {
  socket.addMembership('225.81.86.76', address)
  console.log('ready')
})
