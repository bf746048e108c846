/**
 * What the pages may ask of the host process, and the messages that carry it over the one channel between them.
 * Types only: pages, bridge script and host share this file and nothing else.
 */

export interface DialogFilter {
  name: string
  extensions: string[]
}

export interface DialogOptions {
  title?: string
  defaultPath?: string
  filters?: DialogFilter[]
  properties?: string[]
}

export interface OpenDialogResult {
  canceled: boolean
  filePaths: string[]
}

export interface SaveDialogResult {
  canceled: boolean
  filePath?: string
}

export interface FtpProgress {
  name: string
  type: string
  /** Bytes of the current transfer so far. */
  bytes: number
  /** Bytes of all transfers that were reported. */
  bytesOverall: number
}

export interface FtpClient {
  list(): Promise<unknown[]>
  /** A download fails, and leaves no file, when fewer bytes than `leastSize` have come. */
  downloadTo(localPath: string, remotePath: string, leastSize?: number): Promise<unknown>
  downloadToDirectory(directory: string, name: string, remotePath: string, leastSize?: number): Promise<unknown>
  uploadFrom(localPath: string, remotePath: string): Promise<unknown>
  close(): void
  trackProgress(handler: (progress: FtpProgress) => void): void
}

export type Listener = (...args: never[]) => void

export interface TcpSocket {
  on(event: string, listener: Listener): void
  off(event: string, listener: Listener): void
  once(event: string, listener: Listener): void
  destroy(error?: Error): void
  write(bytes: Uint8Array, done?: (error?: Error) => void): void
  connect(port: number, host: string, connected?: () => void): void
  setEncoding(encoding: string): void
  setKeepAlive(enable: boolean): void
}

export interface UdpSocket {
  on(event: string, listener: Listener): void
  off(event: string, listener: Listener): void
  once(event: string, listener: Listener): void
  disconnect(): void
  send(bytes: Uint8Array, done?: (error?: Error) => void): void
  connect(port: number, host: string, connected?: () => void): void
}

/** An instrument's own description, as it answers a discovery request. */
export interface InstrumentIdentity {
  dataVersion: number
  pad: number
  dataSize: number
  /** The first number of the dotted address is the highest byte. */
  ipAddress: number
  macAddress: Uint8Array
  error: number
  passwordProtected: boolean
  instrumentType: string
  firmwareVersion: string
  serialNo: string
  dataName: string
  netMask: number
  BBPFirmwareVersion?: string
  BBPFirmwareMinorVersion?: number
  BBPFPGAVersion?: string
  BBPSerialNo?: string
  BBPName?: string
  frequency?: number
  sensors?: number
  NBeams?: number
}

export interface IpConfig {
  version: number
  address: number
  netMask: number
  gateway: number
  server: number
  speed: number
  duplex: number
  hostname: string
  dhcp: boolean
}

export interface DiscoveredInstrument {
  /** The number by which the instrument's messages name it. */
  ident: number
  instrument: InstrumentIdentity
}

/** Discovery and IP configuration of instruments on the local network. */
export interface UdpConfigurator {
  /** Calls back for every answer; an instrument answers again and again. */
  startDiscovery(found: (discovered: DiscoveredInstrument) => void): Promise<boolean>
  stopDiscovery(): Promise<boolean>
  getIpconfig(ident: number): Promise<IpConfig>
  setIpconfig(ident: number, config: IpConfig): Promise<boolean>
  /** Completes when the port is free for the next configurator; false when it was already. */
  dispose(): Promise<boolean>
}

/** What has become of bytes that were written compressed. */
export interface DeflatedPiece {
  /** Of the bytes as they were given, as is the checksum. */
  size: number
  crc32: number
  /** Of what stands in the file. */
  deflatedSize: number
}

/** A serial port as the host lists it on "uart-list". */
export interface SerialPortEntry {
  portId: string
  portName: string
  displayName?: string
  serialNumber?: string
}

export interface SerialOpenOptions {
  baudRate: number
  /** Bytes that may wait for the reader before the stream fails with "Buffer overrun". */
  bufferSize?: number
  dataBits?: 7 | 8
  stopBits?: 1 | 2
  parity?: 'none' | 'even' | 'odd'
  flowControl?: 'none' | 'hardware'
}

export interface SerialSignals {
  dataTerminalReady?: boolean
  requestToSend?: boolean
  break?: boolean
}

/** A serial port with the Web Serial API's members that pages need, and its null for the streams of a closed port. */
export interface SerialPortObject extends EventTarget {
  readonly readable: ReadableStream<Uint8Array> | null
  readonly writable: WritableStream<Uint8Array> | null
  open(options: SerialOpenOptions): Promise<void>
  close(): Promise<void>
  /** Signals that are left out keep their state. An external sensor is woken by the break signal. */
  setSignals(signals: SerialSignals): Promise<void>
}

/** Fires "disconnect" when the adapter of an open port was pulled. */
export interface SerialAccess extends EventTarget {
  /** Fails with a NotFoundError when the request was cancelled. */
  requestPort(): Promise<SerialPortObject>
  /** The ports that this page was given so far. */
  getPorts(): Promise<SerialPortObject[]>
}

export interface RuntimeVersions {
  shell: string
  runtime: string
  engine: string
}

export interface BridgeApi {
  runtimeBridge: {
    getSystemLocale(): Promise<string>
    versions: RuntimeVersions
    /** True where the system draws the title bar, so that the pages draw no window buttons of their own. */
    hasSystemFrame: boolean
    /** True in an ordinary browser, which lets the pages reach no other address than their own. */
    isPlainBrowser: boolean
  }
  fileSystemBridge: { readFileSync(path: string): Uint8Array }
  fileWriterBridge: {
    /** Empties the file at once, and what was written stays whatever happens: for recordings that run for hours. */
    open(path: string): Promise<number>
    openInDirectory(directory: string, name: string): Promise<number>
    /** Writes beside the path. Only `close` puts the file there, and only when no write has failed. */
    openReplacement(path: string): Promise<number>
    openReplacementInDirectory(directory: string, name: string): Promise<number>
    exists(path: string): Promise<boolean>
    write(handle: number, bytes: Uint8Array): Promise<void>
    /**
     * Compresses the bytes by themselves and writes them behind the last. Such pieces in a row are one raw deflate
     * stream, which still lacks its end. A piece goes to the host as one message: a megabyte is plenty.
     */
    writeDeflated(handle: number, bytes: Uint8Array): Promise<DeflatedPiece>
    close(handle: number): Promise<void>
    /**
     * Should this replacement end unfinished, by `abort` or with the page or the host, it stays beside its path: under
     * a name that has its length between these two texts.
     */
    namePart(handle: number, before: string, after: string): Promise<void>
    /** Closes the file, and deletes it if it was a replacement without a name for its part. */
    abort(handle: number): Promise<void>
  }
  tlsBridge: { Agent(mode?: string): unknown }
  fileDialogBridge: {
    showOpenDialog(options?: DialogOptions): Promise<OpenDialogResult>
    showSaveDialog(options?: DialogOptions): Promise<SaveDialogResult>
  }
  ftpBridge: { getClient(host: string, user?: string, password?: string, verbose?: boolean): Promise<FtpClient> }
  windowBridge: Record<'minimize' | 'maximize' | 'fullscreen' | 'toggle' | 'close' | 'reload', () => boolean>
  urlBridge: { openURL(url: string): Promise<boolean> }
  fileExplorerBridge: { openFileExplorer(path: string): void }
  socketBridge: { tcpSocket: { getSocket(): TcpSocket }; udpSocket: { getSocket(): UdpSocket } }
  udpConfiguratorBridge: { init(): Promise<UdpConfigurator> }
  eventsBridge: {
    on(channel: string, listener: (event: unknown, payload: unknown) => void): void
    send(channel: string, payload?: unknown): void
  }
  os: { getOs(): Promise<Record<string, unknown>> }
}

/** From page to host. Byte arrays travel behind the JSON text of their message. */
export type PageMessage =
  /** Creates a resource (a socket, an open file ...) under a number that the page chose, so that the page need not wait. */
  | { type: 'create'; object: number; kind: string }
  /** Runs an operation of a resource; answered by a reply with the same id. */
  | { type: 'call'; id: number; object: number; operation: string; args: unknown[] }
  | { type: 'release'; object: number }
  /** Tells how many more bytes of the host's messages the page has worked off, so that the host can hold back. */
  | { type: 'taken'; bytes: number }

/** From host to page. */
export type HostMessage =
  | { type: 'reply'; id: number; value?: unknown; error?: { name: string; message: string; code?: string } }
  | { type: 'event'; object: number; name: string; args: unknown[] }

declare global {
  // The bridge script puts these there before any script of a page runs; a plain browser has none of them.
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type
  interface Window extends Partial<BridgeApi> {}
  interface Navigator {
    readonly serial?: SerialAccess
  }
}
