/*
 * Multicasts requests over UDP from the host's IPv4 addresses to find instruments, and reads or
 * sets the IP configuration of a single one by its ident. One bound socket carries everything:
 * outgoing messages pass through a queue, and each listener picks its own from the incoming ones
 * by ident and command. The discovery listener stays until it is stopped, while a request's
 * listener goes with its first accepted reply, an error or the timeout. Disposing stops discovery,
 * fails what is pending and frees the port; requests made later fail at once.
 */
import { createSocket, type Socket } from 'node:dgram'
import { isIPv4 } from 'node:net'
import { networkInterfaces } from 'node:os'
import { createQueue } from '@/base/timing'
import {
  headerSize,
  isIdentitySize,
  readIdentity,
  readIpConfig,
  readUdpHeader,
  UdpCommand,
  writeIpConfig,
  writeUdpHeader,
  type ReceivedIpConfig,
  type UdpHeader,
} from '@/host/discovery/messages'
import type { DiscoveredInstrument, IpConfig } from '@/host/protocol'
import { hostSettings } from '@/host/settings'

const port = 20043
const multicastGroup = '225.81.86.76'
const discoveryIntervalMs = 5000
const replyTimeoutMs = 5000

export interface Configurator {
  startDiscovery(found: (instrument: DiscoveredInstrument) => void): true
  stopDiscovery(): true
  getIpconfig(ident: number): Promise<ReceivedIpConfig>
  setIpconfig(ident: number, config: IpConfig): Promise<true>
  /** Completes when the port is free again; false when it was already. */
  dispose(): Promise<boolean>
}

type MessageHandler = (message: Uint8Array) => void

/** Finds instruments on the local networks. It takes the protocol's port for itself, so only one can exist at a time. */
export async function createUdpConfigurator(): Promise<Configurator> {
  // Replies are matched by this number. It stays below 0x1000000, so it can't equal 0xffffffff,
  // which a header carries when no single instrument is addressed.
  const ownIdent = Math.floor(Math.random() * 0x1000000)
  console.debug(`My ident is ${ownIdent}`)

  let socket: Socket | undefined = await bind()
  let discoveryTimer: NodeJS.Timeout | undefined
  let closed: Promise<void> | undefined
  /** Sending goes interface by interface; two sends at once would turn each other's messages to the wrong one. */
  const takeTurn = createQueue()
  const pendingRequests = new Set<(error: Error) => void>()

  function getSocket(): Socket {
    if (!socket) throw noBind()
    return socket
  }

  function send(message: Uint8Array): Promise<void> {
    return takeTurn(async () => {
      for (const address of listIpv4Addresses()) {
        // Looked at again for each address, because `dispose` can clear the socket while this send
        // waits its turn or is halfway through the interfaces.
        if (!socket) return
        // A failing interface is only logged, so the remaining ones still get the message.
        try {
          await sendOnInterface(socket, message, address)
        } catch (error) {
          console.error(`Failed to send on interface ${address}`, error)
        }
      }
    })
  }

  /** Sends a request and completes with what `read` makes of the first reply that it accepts. */
  function request<T>(
    ident: number,
    message: Uint8Array,
    read: (header: UdpHeader, data: Uint8Array) => T | undefined,
  ) {
    // Held for the whole request: `dispose` clears `socket` before it fails the pending requests,
    // and they still have to take their listeners off. Without a socket this throws, which the
    // async callers turn into a rejection.
    const usedSocket = getSocket()
    return new Promise<T>((resolve, reject) => {
      // Reply, error, timeout and disposal all end here, so none of them leaves a timer, a
      // listener or an entry in `pendingRequests` behind.
      const finish = (settle: () => void) => {
        clearTimeout(timer)
        usedSocket.off('message', handle)
        pendingRequests.delete(fail)
        settle()
      }
      const fail = (error: Error) => finish(() => reject(error))
      const handle: MessageHandler = reply => {
        if (reply.length < headerSize) return
        const header = readUdpHeader(reply)
        // Every listener sees every message on the socket, also those for parallel requests and
        // for discovery.
        if (header.toIdent !== ownIdent || header.fromIdent !== ident) return
        // A subarray beyond the end is cut short silently, so the declared size has to be checked
        // before the data is taken.
        if (reply.length < header.headerSize + header.dataSize) return
        try {
          // With undefined the request keeps waiting for another message; an exception from `read`
          // rejects it.
          const result = read(header, dataOf(reply, header))
          if (result !== undefined) finish(() => resolve(result))
        } catch (error) {
          fail(error as Error)
        }
      }
      // The time runs from here, so waiting in the send queue counts towards the five seconds.
      const timer = setTimeout(
        () => fail(new Error(`timeout in getting IP config from ident ${ident}`)),
        replyTimeoutMs,
      )
      pendingRequests.add(fail)
      usedSocket.on('message', handle)
      void send(message)
    })
  }

  let handleDiscovery: MessageHandler | undefined

  function stopDiscovery(): true {
    clearInterval(discoveryTimer)
    discoveryTimer = undefined
    if (handleDiscovery) socket?.off('message', handleDiscovery)
    handleDiscovery = undefined
    return true
  }

  return {
    startDiscovery(found) {
      const usedSocket = getSocket()
      // A second start replaces the first. Otherwise the old timer and listener would run on with
      // nothing left that refers to them.
      stopDiscovery()
      // Instruments answer every round, so `found` can get the same one again and again; telling
      // them apart is up to the caller.
      handleDiscovery = message => {
        const instrument = readDiscoveryReply(message, ownIdent)
        if (instrument) found(instrument)
      }
      usedSocket.on('message', handleDiscovery)
      const message = writeUdpHeader({ command: UdpCommand.GetIdentities, fromIdent: ownIdent })
      const ask = () => void send(message).then(() => console.debug('Sending discovery command'))
      discoveryTimer = setInterval(ask, discoveryIntervalMs)
      // The interval's first call comes only after 5000 ms, so the first question is sent by hand:
      // at 0, 5000, 10000 ms and so on.
      ask()
      return true
    },
    stopDiscovery,
    async getIpconfig(ident) {
      const message = writeUdpHeader({ command: UdpCommand.GetIPConfig, toIdent: ident, fromIdent: ownIdent })
      return request(ident, message, ({ command }, data) =>
        command === UdpCommand.GetIPResponse ? readIpConfig(data) : undefined,
      )
    },
    async setIpconfig(ident, config) {
      return request(ident, writeIpConfig(ownIdent, ident, config), ({ command }) => {
        // Thrown inside `read`, this becomes the rejection of the request, without waiting for the
        // timeout.
        if (command === UdpCommand.Error) throw new Error('Received SetError for target')
        return command === UdpCommand.SetOK ? (true as const) : undefined
      })
    },
    async dispose() {
      // A repeated call still waits for the first one's closing, so the port is free after either
      // of them.
      if (!socket) {
        await closed
        return false
      }
      stopDiscovery()
      const closing = socket
      // Cleared before anything is awaited: queued sends stop at their next check and new requests
      // are refused while the socket closes.
      socket = undefined
      // Each call deletes its own entry from the set, which a Set allows during `forEach`.
      pendingRequests.forEach(fail => fail(noBind()))
      closed = new Promise(resolve => closing.close(() => resolve()))
      await closed
      return true
    },
  }
}

const noBind = () => new Error('Does not have an UDP bind')

async function bind(): Promise<Socket> {
  const socket = createSocket('udp4')
  await new Promise<void>((resolve, reject) => {
    const fail = (error: Error) => {
      socket.close()
      reject(error)
    }
    socket.once('error', fail)
    socket.bind(port, () => {
      // From here on errors belong to the lasting listener below; this one would close a socket
      // that is in use.
      socket.off('error', fail)
      resolve()
    })
  })
  // An 'error' event without a listener would be thrown and end the process.
  socket.on('error', error => console.error('UDP socket ERROR', error))
  // Every pending request listens for its reply; without this Node.js warns of a leak at the eleventh.
  socket.setMaxListeners(0)
  socket.setBroadcast(true)
  socket.setMulticastTTL(2)
  socket.setMulticastLoopback(false)
  // Membership is held per interface, so the group is joined on each address, and one that fails
  // doesn't keep the others from joining.
  for (const address of listIpv4Addresses()) {
    try {
      socket.addMembership(multicastGroup, address)
    } catch (error) {
      console.error(`Fail addMembership for address: ${address}`, error)
    }
  }
  return socket
}

function listIpv4Addresses(): string[] {
  // Without a list in the settings all interfaces count, as `undefined` falls through to true; an
  // empty list lets none through.
  const all = Object.entries(networkInterfaces())
    .filter(([name]) => hostSettings.discoveryInterfaces?.includes(name) ?? true)
    .flatMap(([, addresses]) => addresses ?? [])
  return all.map(({ address }) => address).filter(address => isIPv4(address))
}

function sendOnInterface(socket: Socket, message: Uint8Array, address: string): Promise<void> {
  return new Promise((resolve, reject) => {
    socket.setMulticastInterface(address)
    socket.send(message, port, multicastGroup, error => (error ? reject(error) : resolve()))
  })
}

/**
 * A view into the message, not a copy. It starts where the header says it ends, not at the
 * constant `headerSize`.
 */
function dataOf(message: Uint8Array, header: UdpHeader): Uint8Array {
  return message.subarray(header.headerSize, header.headerSize + header.dataSize)
}

function readDiscoveryReply(message: Uint8Array, ownIdent: number): DiscoveredInstrument | undefined {
  if (message.length < headerSize) {
    console.log('Received UDP identifier packet less than header size, ignoring')
    return
  }
  const header = readUdpHeader(message)
  if (header.toIdent !== ownIdent) return
  const expectedSize = header.headerSize + header.dataSize
  if (message.length < expectedSize) {
    console.log(
      `Received incomplete package, package size should be at least ${expectedSize} but got ${message.length}`,
    )
    return
  }
  if (header.command !== UdpCommand.IdentitiesResponse) return
  // Only the size is compared here. A size that doesn't suit the record's version, such as 244
  // bytes for version 2, makes `readIdentity` throw below.
  if (!isIdentitySize(header.dataSize)) {
    console.error(
      `Incorrect or unknown information packed received: version: ${header.version} and dataSize: ${header.dataSize}`,
    )
    return
  }
  try {
    return { ident: header.fromIdent, instrument: readIdentity(dataOf(message, header)) }
  } catch (error) {
    // Any sender on the network can cause this, and a throw inside a socket's handler would end the process.
    console.error('Dropped an identity reply:', error)
  }
}
