/*
 * Turns a connection into the readers and writers that work on its channels, counts what passes
 * through them and takes them down again. A file connection has no channels here: its stream is
 * handed on as it is, and the listing and disposing functions have nothing to do for it. For the
 * other types channelsOf alone decides which channels exist, so opening a link and listing its
 * channels agree.
 */
import type { Channel, DeviceConnection, FileConnection, NetworkConnection, UartConnection } from './connection'
import { createLockedWriter, type LockedWriter } from './streams/locked-writer'
import { createStreamReader, type StreamReader } from './streams/stream-reader'

/** A held connection with its readers and writers. */
export type Link = StreamLink | FileLink

export interface StreamLink {
  readonly type: 'UART' | 'NETWORK'
  readonly connection: UartConnection | NetworkConnection
  readonly mainWriter: LockedWriter
  readonly mainReader: StreamReader
  readonly dataReader?: StreamReader
  readonly secWriter?: LockedWriter
  readonly secReader?: StreamReader
}

interface FileLink {
  readonly type: 'FILE'
  readonly connection: FileConnection
  readonly fileReader: ReadableStream<Uint8Array>
}

export interface ConnectionStats {
  bytesRead: ReaderCounts
  bytesDiscarded: ReaderCounts
  /** Number of copy readers. */
  listeners: ReaderCounts
  bytesWritten: { mainWriter: number }
}

/** The last two on network links only. */
export interface ReaderCounts {
  mainReader: number
  secReader?: number
  dataReader?: number
}

export function openLink(connection: DeviceConnection): Link {
  if (connection.type === 'FILE') return { type: 'FILE', connection, fileReader: connection.fileConnection }
  const { commandConnection, dataConnection, secConnection } = channelsOf(connection)
  const mainWriter = writerOn(commandConnection)
  let secWriter: LockedWriter | undefined
  // When the second writer can't be created, the first is disposed before the failure goes on,
  // because the caller gets no link through which it could do so itself.
  try {
    secWriter = secConnection && writerOn(secConnection)
  } catch (failure) {
    mainWriter.dispose()
    throw failure
  }
  return {
    type: connection.type,
    connection,
    mainWriter,
    mainReader: readerOn(commandConnection),
    dataReader: dataConnection && readerOn(dataConnection),
    secWriter,
    secReader: secConnection && readerOn(secConnection),
  }
}

/** Every present channel of a connection. */
export function listChannels(connection: DeviceConnection): Channel[] {
  if (connection.type === 'FILE') return []
  // A network connection may lack a channel and then has undefined under that name, which is
  // dropped here so that callers can use every entry.
  return Object.values(channelsOf(connection)).filter(channel => channel !== undefined)
}

/** The readers whose pumps the device starts and pauses. */
export function listReaders(link: Link): StreamReader[] {
  if (link.type === 'FILE') return []
  return [link.mainReader, link.dataReader, link.secReader].filter(reader => reader !== undefined)
}

/** Ends every copy reader and fails every waiting write; the channels themselves stay open. */
export function disposeLink(link: Link): void {
  if (link.type === 'FILE') return
  for (const reader of listReaders(link)) reader.dispose(true)
  link.secWriter?.dispose()
  link.mainWriter.dispose()
}

export function readStats(link: StreamLink): ConnectionStats {
  // Reads one counter from each reader. A UART link reports mainReader alone, while a network link
  // reports 0 for a reader it lacks: with 5 bytes read on the main channel only, that is {
  // mainReader: 5 } against { mainReader: 5, secReader: 0, dataReader: 0 }.
  const count = (counter: 'bytesRead' | 'bytesDiscarded' | 'numListeners'): ReaderCounts => {
    const mainReader = link.mainReader[counter].value
    if (link.type === 'UART') return { mainReader }
    return {
      mainReader,
      secReader: link.secReader?.[counter].value ?? 0,
      dataReader: link.dataReader?.[counter].value ?? 0,
    }
  }
  return {
    bytesRead: count('bytesRead'),
    bytesDiscarded: count('bytesDiscarded'),
    listeners: count('numListeners'),
    bytesWritten: { mainWriter: link.mainWriter.bytesWritten.value },
  }
}

/**
 * The command channel is present on both types; the other two exist on network connections only.
 */
function channelsOf(connection: UartConnection | NetworkConnection) {
  const { commandConnection } = connection
  if (connection.type === 'UART') return { commandConnection }
  return { commandConnection, dataConnection: connection.dataConnection, secConnection: connection.secConnection }
}

// The streams are asked for anew each time: a serial port replaces them after a line error.
const readerOn = (channel: Channel) => createStreamReader(() => channel.readable)
const writerOn = (channel: Channel) => createLockedWriter(() => channel.writable)
