import { markRaw, shallowRef, type Ref } from 'vue'
import { settings } from '@/base/settings'
import { sleep, withTimeout } from '@/base/timing'
import { CommandError } from '@/engine/command-error'
import { maskSecrets } from '@/engine/masking'
import type { CommandRequest } from '@/engine/protocol/types'
import { exchangeCommand } from './command-exchange'
import type { ConnectionType, CopyReader, DeviceConnection, ReplyResult } from './connection'
import { ConnectionState, type ConnectionStateFields } from './connection-state'
import { runDataParser, type ByteParser, type ParsedItemHandler, type ParserSource } from './data-parser'
import { createEvents, type Events } from './events'
import { disposeLink, listChannels, listReaders, openLink, readStats } from './link'
import type { ConnectionStats, Link, StreamLink } from './link'
import { underLock, underLockWithin, writeTextOn, type SharedWriter, type WriteOptions } from './streams/locked-writer'
import { pauseAfterBreakMs, pauseAfterWakeUpMs, wakeUpText } from './platform-identification'
import { createRecorder, type RecorderSink } from './recorder'
import { writeAndAwaitReply } from './reply-wait'
import { listScriptLines } from './script'
import { endCopy, type StreamReader } from './streams/stream-reader'

export interface DeviceEvents {
  DISCONNECT: 'Instrument disconnected by user' | 'Instrument disconnected by it self'
  /** A command's reply is complete. The command still holds the lock: a handler that awaits another one waits for ever. */
  EXECUTED: CommandRequest
  /** As `EXECUTED`, for a failure. Passwords in the request are masked. */
  COMMANDERROR: CommandError
  RECORDER: boolean
}

export interface CommandOptions {
  /** Limit in ms without data; 4000 when neither this nor the request's own limit is given. */
  timeout?: number
  /** Pause in ms before the command. */
  waitBefore?: number
  /** The caller's lock; it is neither waited for nor released. */
  existingLockId?: number
}

interface ScriptOptions {
  /** "time": a fixed pause after each line; otherwise each line's reply is awaited. */
  waitFor?: string
  /** Pause in ms, 1000 when not given. */
  waitPeriod?: number
}

/** The application's one link to an instrument. It holds one connection at a time and outlives all of them. */
export interface Device {
  /** Ends the connection held before, if any, and takes this one; call `start` before the first exchange. */
  setConnection(connection: DeviceConnection): Promise<void>
  disconnect(): Promise<true>
  start(): void
  pause(): void

  /** True for a reply without values, one parsed value, or the list of a command that answers with one. */
  executeCommand(request: CommandRequest, options?: CommandOptions): Promise<unknown>
  /** Sends the text as it is, without adding a line end, and awaits no reply. */
  writeText(text: string, lockId?: number, options?: WriteOptions): Promise<void>
  writeBinary(bytes: Uint8Array, lockId?: number): Promise<true>
  /** `timeoutMs` (4000) limits the wait for the lock and then each read; the whole reply may take 2.5 times that. */
  writeTextWaitAck(text: string, lockId?: number, timeoutMs?: number, options?: WriteOptions): Promise<ReplyResult>
  /** The first argument has no effect. Never fails once a link is held. */
  sendBreak(_skip?: boolean, lockId?: number, timeoutMs?: number): Promise<ReplyResult>
  /** Halts a measuring first-generation instrument, which then answers queries. */
  sendTesselHalt(lockId?: number): Promise<void>
  runScript(script: string, options?: ScriptOptions): Promise<void>

  /** Completes when the parsed stream has ended or failed. The next parser needs an `endDataParser` first. */
  startDataParser<Value>(parser: ByteParser<Value>, handle: ParsedItemHandler<Value>): Promise<void>
  endDataParser(): void
  setRecorder(sink: RecorderSink, onlyWhileRunning?: boolean): void
  /** Completes when the file is closed; fails when the recording could not be written to its end. */
  endRecorder(): Promise<void>

  getMainReadStream(): CopyReader
  getDataReadStream(): CopyReader
  getSecReadStream(): CopyReader
  getMainWriter(): SharedWriter
  getSecWriter(): SharedWriter
  /** Everything written on the command channel from now on. */
  getEchoWriter(): CopyReader

  addEventListener: Events<DeviceEvents>['addEventListener']
  removeEventListener: Events<DeviceEvents>['removeEventListener']

  /** Its link takes no more commands, though `isConnected` holds until the port is closed: on a serial line a second later. */
  readonly isClosing: boolean

  // Observable: pages that read these are redrawn when they change.
  readonly connectionStats: ConnectionStats | undefined
  readonly isConnected: boolean
  readonly connectionType: ConnectionType | undefined
  readonly isRecording: boolean
  readonly isRunning: boolean
  readonly state: { readonly [Name in keyof ConnectionStateFields]: Ref<ConnectionStateFields[Name]> }
  readonly store: ConnectionState
}

const replyTimeoutMs = 4000
const breakTimeoutMs = 8000
const pauseAfterReplyToBreakMs = 200
/** Far more than lies between the two breaks: slow lines are uneven, too. */
const pauseForLateReplyMs = 800
const haltPauseMs = 100
/** A disk that hangs must not keep the next connection away; the recording goes on closing its file. */
const recorderCloseLimitMs = 5000
/** A new connection waits for the handlers of the last one's end, but not for ever: one of them may be its caller. */
const handlersLimitMs = 1000

const notConnected = 'Not connected to instrument'

export function createDevice(): Device {
  const store = new ConnectionState()
  const state = store.getState()
  const events = createEvents<DeviceEvents>()
  const recorder = createRecorder(state.isRecording, recording => events.emit('RECORDER', recording))
  const held = shallowRef<Link>()
  const endings = new WeakMap<Link, Promise<void>>()
  let lastEnding: Promise<void> | undefined
  let parserActive = false
  let parserAbort: AbortController | undefined

  /** The held link, unless it is already being closed: what began on it then would never end. */
  function requireLink(message = notConnected): Link {
    if (!held.value || endings.has(held.value)) throw new Error(message)
    return held.value
  }

  function requireStreamLink(message?: string): StreamLink {
    const link = requireLink(message)
    if (link.type === 'FILE') throw new Error('Not possible with a file connection')
    return link
  }

  function requirePart<Name extends 'dataReader' | 'secReader' | 'secWriter'>(name: Name, channel: string) {
    const link = requireStreamLink()
    if (link.type === 'UART') throw new Error('Not possible with a UART connection')
    const part = link[name]
    if (!part) throw new Error(`This network connection does not have ${channel} stream`)
    return part as NonNullable<StreamLink[Name]>
  }

  /** Runs once for each link: closing its streams and channels calls their listeners while it is still at work. */
  function endLink(link: Link, message: DeviceEvents['DISCONNECT']): Promise<void> {
    const known = endings.get(link)
    if (known) return known
    // Noted before it begins.
    const ending = Promise.resolve().then(() => closeLink(link, message))
    lastEnding = ending
    endings.set(link, ending)
    return ending
  }

  async function closeLink(link: Link, message: DeviceEvents['DISCONNECT']) {
    device.endDataParser()
    // The copy readers end first: running commands fail at once, and a recording writes the rest and closes its file.
    disposeLink(link)
    await withTimeout(recorderCloseLimitMs, recorder.settled()).catch(failure =>
      console.error('The recording is not closed yet', failure),
    )
    try {
      await link.connection.disconnectAll()
      if (held.value === link) held.value = undefined
    } catch (failure) {
      console.error('Could not close the connection', failure)
      endings.delete(link)
    }
    if (!state.isConnected.value) return
    await events.emit('DISCONNECT', message).catch(failure => console.error('A DISCONNECT handler failed', failure))
    // A handler may have connected anew.
    if (held.value && held.value !== link) return
    state.isConnected.value = false
    state.connectionType.value = undefined
  }

  async function executeCommand(request: CommandRequest, options: CommandOptions = {}) {
    const link = requireStreamLink('Not connected to device')
    if (options.waitBefore) await sleep(options.waitBefore)
    return underLock(link.mainWriter, options.existingLockId, async lockId => {
      try {
        return await exchangeCommand(link, request, lockId, options.timeout, () => events.emit('EXECUTED', request))
      } catch (failure) {
        const cause = failure instanceof Error ? failure : 'Error in executing command'
        await events.emit('COMMANDERROR', new CommandError(cause, maskSecrets(request))).catch(() => undefined)
        throw failure
      }
    })
  }

  async function writeText(text: string, lockId?: number, options: WriteOptions = {}) {
    const { mainWriter } = requireStreamLink()
    await underLock(mainWriter, lockId, id => writeTextOn(mainWriter, text, id, options))
  }

  async function writeTextWaitAck(
    text: string,
    lockId?: number,
    timeoutMs = replyTimeoutMs,
    options: WriteOptions = {},
  ): Promise<ReplyResult> {
    const { mainWriter, mainReader } = requireStreamLink()
    // Without the lock first, the reply to a command that still runs would be taken for this text's.
    return underLockWithin(mainWriter, lockId, timeoutMs, id =>
      writeAndAwaitReply(mainReader, timeoutMs, () => writeTextOn(mainWriter, text, id, options)),
    )
  }

  /** The wake-up, two breaks and the reply, with nothing of others between them. */
  async function breakSerial(lockId: number, timeoutMs: number) {
    await writeText(wakeUpText, lockId)
    await sleep(pauseAfterWakeUpMs)
    const answer = writeTextWaitAck(settings.breakString, lockId, pauseAfterBreakMs).then(Boolean, () => false)
    const pause = sleep(pauseAfterBreakMs).then(() => false)
    const isAnswered = await Promise.race([answer, pause])
    await pause
    const reply = await writeTextWaitAck(settings.breakString, lockId, timeoutMs)
    // On a slow line this may be the answer to the first break, and the next command would take the second one's.
    if (!isAnswered) await sleep(pauseForLateReplyMs)
    return reply
  }

  async function breakNetwork(lockId: number, timeoutMs: number): Promise<ReplyResult> {
    const reply = await writeTextWaitAck(`${settings.breakString}\r\n`, lockId, timeoutMs)
    return { ...reply, devicePlatform: 'orvex' }
  }

  function openParserSource(link: Link): ParserSource {
    if (link.type === 'FILE') {
      const stream = link.fileReader
      return { stream, paced: true, end: reason => stream.cancel(reason).catch(() => undefined) }
    }
    const reader = dataReaderOf(link)
    const copy = reader.getCopyReader()
    return { stream: copy.readStream, paced: false, end: reason => endCopy(reader, copy, reason) }
  }

  const device: Device = {
    async setConnection(connection) {
      if (!held.value && state.isConnected.value && lastEnding) await Promise.race([lastEnding, sleep(handlersLimitMs)])
      for (let old = held.value; old; old = held.value) {
        try {
          await old.connection.disconnectAll()
        } catch (failure) {
          console.error('Could not close the connection held before', failure)
          throw failure
        }
        await endLink(old, 'Instrument disconnected by it self')
        if (held.value === old) held.value = undefined
      }
      const link = openLink(connection)
      held.value = link
      for (const channel of listChannels(connection)) {
        channel.setDisconnectListener(() => void endLink(link, 'Instrument disconnected by it self'))
      }
      state.isConnected.value = true
      state.connectionType.value = connection.type
    },
    async disconnect() {
      if (held.value) await endLink(held.value, 'Instrument disconnected by user')
      return true
    },
    start() {
      for (const reader of listReaders(requireLink('Device is not connected'))) reader.start()
    },
    pause() {
      for (const reader of listReaders(requireLink('Device is not connected'))) reader.pause()
    },

    executeCommand,
    writeText,
    writeTextWaitAck,
    async writeBinary(bytes, lockId) {
      const { mainWriter } = requireStreamLink()
      await underLock(mainWriter, lockId, id => mainWriter.write(bytes, id))
      return true
    },
    async sendBreak(_skip, lockId, timeoutMs = breakTimeoutMs) {
      const { type, mainWriter } = requireStreamLink()
      const send = type === 'NETWORK' ? breakNetwork : breakSerial
      try {
        // The rest of the reply passes under the lock, or a waiting command would read it as its own.
        return await underLockWithin(mainWriter, lockId, timeoutMs, id =>
          send(id, timeoutMs).finally(() => sleep(pauseAfterReplyToBreakMs)),
        )
      } catch (failure) {
        console.warn('No reply to the break', failure)
        return { success: false, textResponse: '', devicePlatform: type === 'NETWORK' ? 'orvex' : 'unknown' }
      }
    },
    async sendTesselHalt(lockId) {
      await device.writeBinary(Uint8Array.of(0), lockId)
      await sleep(haltPauseMs)
    },
    async runScript(script, { waitFor, waitPeriod = 1000 } = {}) {
      requireStreamLink()
      for (const line of listScriptLines(script)) {
        if (waitFor === 'time') {
          await writeText(`${line}\r\n`)
          await sleep(waitPeriod)
        } else if (!(await writeTextWaitAck(`${line}\r\n`)).success) {
          throw new Error('Command failed')
        }
      }
    },

    async startDataParser(parser, handle) {
      if (parserActive) throw new Error('Parser is already active')
      const link = requireLink('Not connected to instrument or Hex')
      if (parser.readable.locked || parser.writable.locked) throw new Error('The parser is already in use')
      const source = openParserSource(link)
      // Not before all that can fail: only endDataParser clears it.
      parserActive = true
      const abort = new AbortController()
      parserAbort = abort
      await runDataParser(source, parser, handle, abort)
      if (parserAbort === abort) parserAbort = undefined
    },
    endDataParser() {
      parserAbort?.abort()
      parserAbort = undefined
      parserActive = false
    },
    setRecorder(sink, onlyWhileRunning = true) {
      if (state.isRecording.value) throw new Error('Is already recording')
      const source = dataReaderOf(requireStreamLink())
      recorder.start(source, sink, () => !onlyWhileRunning || state.isRunning.value)
    },
    endRecorder: recorder.end,

    getMainReadStream: () => requireStreamLink().mainReader.getCopyReader(),
    getDataReadStream: () => requirePart('dataReader', 'data').getCopyReader(),
    getSecReadStream: () => requirePart('secReader', 'SEC').getCopyReader(),
    getMainWriter: () => requireStreamLink().mainWriter,
    getSecWriter: () => requirePart('secWriter', 'SEC'),
    getEchoWriter: () => requireStreamLink().mainWriter.getEchoWriter(),

    addEventListener: events.addEventListener,
    removeEventListener: events.removeEventListener,

    get connectionStats() {
      return held.value && held.value.type !== 'FILE' ? readStats(held.value) : undefined
    },
    get isClosing() {
      return held.value !== undefined && endings.has(held.value)
    },
    get isConnected() {
      return state.isConnected.value
    },
    get connectionType() {
      return state.connectionType.value
    },
    get isRecording() {
      return state.isRecording.value
    },
    get isRunning() {
      return state.isRunning.value
    },
    state,
    store,
  }
  return markRaw(device)
}

function dataReaderOf(link: StreamLink): StreamReader {
  return link.dataReader ?? link.mainReader
}
