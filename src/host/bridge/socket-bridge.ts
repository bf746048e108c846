/*
 * Gives the pages TCP and UDP sockets whose real counterparts live in the host. Both kinds pair a
 * set of listeners with a link that holds the current remote. Operations go out through run or
 * transfer, and events come back through the link into the listeners. The listeners outlast the
 * remote, so a socket object can connect again after a close.
 */
import { createRemote, writeInPieces, type Remote } from '@/host/bridge/channel'
import { createSocketEvents, type SocketEvents } from '@/host/bridge/socket-events'
import type { BridgeApi, TcpSocket, UdpSocket } from '@/host/protocol'

export const socketBridge: BridgeApi['socketBridge'] = {
  tcpSocket: { getSocket: getTcpSocket },
  udpSocket: { getSocket: getUdpSocket },
}

type Done = (error?: Error) => void

function getTcpSocket(): TcpSocket {
  const events = createSocketEvents('data')
  const link = createLink('tcp', ['connect', 'data', 'end', 'error', 'close'], events)
  return {
    on: events.on,
    off: events.off,
    once: events.once,
    connect(port, host, connected) {
      // Registered before the call goes out, so that the event can't come before its listener.
      if (connected) events.once('connect', connected)
      link.run('connect', port, host)
    },
    write: (bytes, done) => link.transfer('write', bytes, done),
    setEncoding: encoding => link.run('setEncoding', encoding),
    setKeepAlive: enable => link.run('setKeepAlive', enable),
    destroy(error) {
      // Data stops first, while the close event still gets through and releases the remote.
      // Without the isOpen check, run would make a new socket in the host merely to destroy it.
      link.stopData()
      if (link.isOpen()) link.run('destroy', error)
    },
  }
}

function getUdpSocket(): UdpSocket {
  const events = createSocketEvents('message')
  const link = createLink('udp', ['connect', 'message', 'error', 'close'], events)
  return {
    on: events.on,
    off: events.off,
    once: events.once,
    connect(port, host, connected) {
      if (connected) events.once('connect', connected)
      link.run('connect', port, host)
    },
    send: (bytes, done) => link.transfer('send', bytes, done),
    disconnect() {
      link.stopData()
      // Once remote is undefined, the listeners made in open drop whatever still arrives, a close
      // event included.
      link.release()
    },
  }
}

/** The socket in the host, made when it is first needed and again after it was closed. */
function createLink(kind: 'tcp' | 'udp', eventNames: string[], events: SocketEvents) {
  let remote: Remote | undefined
  let takesData = true

  function open(): Remote {
    const opened = createRemote(kind)
    remote = opened
    takesData = true
    for (const name of eventNames) {
      opened.on(name, (...args) => {
        // Events of an earlier remote are ignored, so a late close can't release the socket that
        // took its place.
        if (remote !== opened || (!takesData && (name === 'data' || name === 'end'))) return
        // Released before the page hears of it: a listener that connects again at once then gets a
        // fresh remote, which a later release would have thrown away.
        if (name === 'close') release()
        events.emit(name, ...args)
      })
    }
    return opened
  }

  function release(): void {
    remote?.release()
    remote = undefined
  }

  return {
    release,
    isOpen: () => remote !== undefined,
    /** What is still on its way when the page has closed the socket must not reach it any more. */
    stopData() {
      takesData = false
      events.clear()
    },
    run(operation: string, ...args: unknown[]) {
      const used = remote ?? open()
      used.call(operation, ...args).catch(error => {
        // A call that fails after its remote was released stays silent.
        if (remote === used) events.emit('error', error)
      })
    },
    transfer(operation: string, bytes: Uint8Array, done?: Done) {
      // Unlike run, this never opens a socket: bytes written before connect or after a close end
      // in done with an error.
      const send = (piece: Uint8Array) =>
        remote?.call(operation, piece) ?? Promise.reject(new Error('The socket is not connected'))
      writeInPieces(bytes, send).then(
        () => done?.(),
        error => done?.(error),
      )
    },
  }
}
