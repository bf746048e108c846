import type { DevicePlatform } from './connection'

/** Up to the line end: records heard at a wrong baud rate are random bytes, which soon hold an "OK". */
const success = /(?:OK[ -~]*|TAVREL AS)\r\n/
/**
 * A line of its own: what GETERROR answers in a sentence begins with that name. The bare word counts behind anything
 * else but a text, as log entries are: it may follow a record whose last bytes are letters. A text is printable from
 * the beginning of its line on; where that was not heard, it has a blank.
 */
const failure =
  /(?:(?:^|[^ -~]|\$PQVL,)(?:CRITICAL SYSTEM )?ERROR[ -~]*|(?<!GET|READ|(?:\r\n|^[ -~]+ )[ -~]*)ERROR)\r\n/
const acknowledge = 0x06
const refusal = 0x15
const windowLength = 4096

interface ReplyWatch {
  /** What came so far, at most its last few thousand characters. */
  readonly text: string
  /** Takes the next chunk and tells as soon as the bytes decide. */
  add(chunk: Uint8Array): { success: boolean; devicePlatform: DevicePlatform } | undefined
  /** As `isOrvexReply`, if nothing follows: some instruments end their last line with a lone LF, or not at all. */
  decideAtSilence(): boolean | undefined
}

/** Recognises the end of a reply of either platform, however it is split into chunks. */
export function createReplyWatch(): ReplyWatch {
  let text = ''
  let tail: number[] = []

  return {
    get text() {
      return text
    },
    add(chunk) {
      if (text.length > windowLength) text = text.slice(-windowLength)
      text += new TextDecoder().decode(chunk)
      tail = [...tail, ...chunk.subarray(-2)].slice(-2)
      const orvex = isOrvexReply(text)
      if (orvex !== undefined) return { success: orvex, devicePlatform: 'orvex' }
      const tessel = isTesselReply(tail)
      if (tessel !== undefined) return { success: tessel, devicePlatform: 'tessel' }
      return undefined
    },
    decideAtSilence: () => isOrvexReply(`${text.trimEnd()}\r\n`),
  }
}

/** True for a success, false for a refusal, undefined while the text decides nothing. */
export function isOrvexReply(text: string): boolean | undefined {
  if (success.test(text)) return true
  return failure.test(text) ? false : undefined
}

/** As `isOrvexReply`, by the last two bytes received. */
export function isTesselReply(received: ArrayLike<number>): boolean | undefined {
  const last = received[received.length - 1]
  if (received.length < 2 || received[received.length - 2] !== last) return undefined
  if (last === acknowledge) return true
  return last === refusal ? false : undefined
}
