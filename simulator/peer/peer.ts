import type { Duplex } from 'node:stream'
import { toNmeaReply, unwrapNmea } from './replies'

/**
 * The instrument's end of a line. It splits what comes into commands, logs them and sends what `answer` gives:
 *
 *     const peer = createPeer(socket, {
 *       answer: command => (command === 'ID' ? ok('Ondrel 500') : command === 'II' ? ack('...') : error()),
 *       unterminated: { '@@@@@@': 6, II: 2 },
 *     })
 *     peer.behave({ cutEvery: 1, delayMs: 50 })   // from now on
 *     peer.behave({ silent: true }, 1)            // for the next command only
 *     peer.received                               // ['ID', ...]
 *
 * Commands and replies are Latin-1 texts: one character is one byte. `stream` is any Node duplex: a socket, a serial
 * port, or `Duplex.fromWeb` of a pair of web streams.
 */
export interface PeerScript {
  /**
   * The reply to a command, which comes without line end and NMEA sentence; undefined for no reply. To a command in a
   * sentence (`isNmea`) fields are answered as NAME=value; the reply is put into sentences here.
   */
  answer(command: string, peer: Peer, isNmea: boolean): Reply | Promise<Reply>
  /** Commands without a line end: how they begin, and their whole length in bytes, parameters included. */
  unterminated?: Record<string, number>
  /** A command that counts wherever it stands in the input; what is waiting before it is forgotten. */
  interrupt?: string
  /** Sees all input first, and gives back what is to be split into commands. */
  bypass?(bytes: Buffer, peer: Peer): Buffer
  /** How to answer a command that `behave` says nothing about. */
  conduct?(command: string): Conduct | undefined
  /** Called when the reply to a command is out. */
  replied?(command: string): void
  /** Takes the received commands, for a log that several lines share. */
  received?: string[]
}

type Reply = string | undefined

/** Ways to be difficult. What is absent is as it should be. */
export interface Conduct {
  /** Takes commands and says nothing. */
  silent?: boolean
  /** Answers this in place of the script's reply, for example `error()`. */
  refusal?: string
  delayMs?: number
  /** Comes before the reply. */
  noise?: string
  /** Sends the reply in pieces of so many bytes, each in a packet of its own. */
  cutEvery?: number
  /** Sends the reply in two pieces, the first of so many bytes. */
  cutAt?: number
  /** Sends the reply no faster than this, as a real line does: a tenth of its baud rate at best. */
  bytesPerSecond?: number
  /** Flips a bit in this byte of the reply. */
  damageAt?: number
  /** Breaks the line after so many bytes of the reply. */
  dieAfter?: number
}

export interface Peer {
  /** Every command in the order received, without its line end; NMEA sentences as they came. */
  readonly received: readonly string[]
  /** Sets the conduct for all later commands, or for the next `times` only. */
  behave(conduct: Conduct, times?: number): void
  /** Sends unasked, as a measuring instrument does. */
  send(data: string | Uint8Array): void
  /** From now on answers nothing and sends this again and again, as a GPS or a deaf instrument does. */
  babble(data: string | Uint8Array, everyMs: number): void
  /** Ends the line without a word. */
  die(): void
}

const betweenPiecesMs = 2
const pacedPieceMs = 20

/** On the global timer, unlike Node's own: under a test's fake time both ends of the line have the same clock. */
const sleep = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

export function createPeer(stream: Duplex, script: PeerScript): Peer {
  const received = script.received ?? []
  let conduct: Conduct | undefined
  let passing: { conduct: Conduct; times: number } | undefined
  let waiting = ''
  let replies = Promise.resolve()

  const peer: Peer = {
    received,
    behave(next, times) {
      if (times === undefined) [conduct, passing] = [next, undefined]
      else passing = { conduct: next, times }
    },
    send(data) {
      if (stream.writable) stream.write(typeof data === 'string' ? Buffer.from(data, 'latin1') : data)
    },
    babble(data, everyMs) {
      peer.behave({ silent: true })
      const timer = setInterval(peer.send, everyMs, data)
      stream.once('close', () => clearInterval(timer))
    },
    die: () => void stream.destroy(),
  }

  stream.on('data', (chunk: Uint8Array) => {
    const bytes = Buffer.from(chunk)
    waiting += (script.bypass?.(bytes, peer) ?? bytes).toString('latin1')
    for (let command = takeCommand(); command !== undefined; command = takeCommand()) {
      const line = command
      if (line === '') continue
      received.push(line)
      const manner = takeConduct(line)
      replies = replies.then(() => respond(line, manner))
    }
  })
  // A line that breaks is part of the game.
  stream.on('error', () => undefined)

  return peer

  function takeCommand(): string | undefined {
    const interruption = script.interrupt ? waiting.indexOf(script.interrupt) : -1
    if (interruption >= 0 && !/[\r\n]/.test(waiting.slice(0, interruption))) {
      waiting = waiting.slice(interruption)
      return cut(script.interrupt!.length, script.interrupt!.length)
    }
    for (const [beginning, length] of Object.entries(script.unterminated ?? {})) {
      if (waiting.startsWith(beginning)) return waiting.length < length ? undefined : cut(length, length)
    }
    const end = waiting.search(/[\r\n]/)
    return end < 0 ? undefined : cut(end, end + 1)
  }

  function cut(length: number, removed: number) {
    const command = waiting.slice(0, length)
    waiting = waiting.slice(removed)
    return command
  }

  function takeConduct(command: string): Conduct {
    if (passing && passing.times > 0) {
      passing.times--
      return passing.conduct
    }
    return conduct ?? script.conduct?.(unwrapNmea(command) ?? command) ?? {}
  }

  async function respond(command: string, manner: Conduct) {
    const sentence = unwrapNmea(command)
    // A refused or lost command has no effect on the instrument.
    if (manner.silent) return
    const plain = manner.refusal ?? (await script.answer(sentence ?? command, peer, sentence !== undefined))
    if (plain === undefined) return
    if (manner.delayMs) await sleep(manner.delayMs)
    const reply = sentence === undefined ? plain : toNmeaReply(plain, sentence)
    await sendInPieces((manner.noise ?? '') + damage(reply, manner.damageAt), manner)
    script.replied?.(sentence ?? command)
  }

  async function sendInPieces(reply: string, { cutEvery, cutAt, bytesPerSecond, dieAfter }: Conduct) {
    const text = reply.slice(0, dieAfter)
    const pacedPiece = bytesPerSecond && Math.ceil((bytesPerSecond * pacedPieceMs) / 1000)
    const first = cutAt ?? cutEvery ?? pacedPiece ?? text.length
    const step = cutAt === undefined ? first : text.length
    for (let from = 0, to = first; from < text.length; from = to, to += step) {
      if (from > 0) await sleep(bytesPerSecond ? (1000 * first) / bytesPerSecond : betweenPiecesMs)
      peer.send(text.slice(from, to))
    }
    if (dieAfter === undefined) return
    // A destroyed socket would take the bytes with it that it has not sent yet.
    await sleep(betweenPiecesMs)
    peer.die()
  }
}

function damage(reply: string, at = Infinity): string {
  if (at >= reply.length) return reply
  return reply.slice(0, at) + String.fromCharCode(reply.charCodeAt(at) ^ 0x10) + reply.slice(at + 1)
}
