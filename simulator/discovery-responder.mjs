// Answers discovery requests with one identity. Runs in a network namespace of its own, for the application binds the
// same port. Usage: discovery-responder.mjs ADDRESS IDENTITY-IN-HEX
import { createSocket } from 'node:dgram'

const port = 20_043
const group = '225.81.86.76'
const headerSize = 24
const getIdentities = 1
const identitiesResponse = 2
const ident = 0x51_56_01

const [address, hex] = process.argv.slice(2)
const identity = Buffer.from(hex, 'hex')

const socket = createSocket({ type: 'udp4', reuseAddr: true })
socket.on('message', (message, sender) => {
  // Answers look like requests but for their command: who answers them as well never ends.
  if (message.length < headerSize || message.readUInt16LE(20) !== getIdentities) return
  const header = Buffer.from(message.subarray(0, headerSize))
  header.writeUInt32LE(message.readUInt32LE(16), 12)
  header.writeUInt32LE(ident, 16)
  header.writeUInt16LE(identitiesResponse, 20)
  header.writeUInt16LE(identity.length, 22)
  socket.send(Buffer.concat([header, identity]), port, sender.address)
})
socket.bind(port, () => {
  socket.setMulticastLoopback(false)
  socket.addMembership(group, address)
  console.log('ready')
})
// The process at the other end has gone.
process.stdin.on('end', () => process.exit()).resume()
