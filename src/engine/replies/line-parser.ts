import type { ResponseParser } from '@/engine/protocol/types'
import { ReplyLines, settleReply, type LineOptions } from './reply-lines'
import { createReplyStream, type ReplyOutput } from './reply-stream'

export interface LineParserOptions extends LineOptions {
  /** Makes the value of a data line; undefined yields nothing. */
  convert: (line: string) => unknown
  /** Only the last data line counts; it is converted when the status line comes. */
  singleLine?: boolean
  timeout?: number
  /** Output that was running before the parser: sentences may then begin in the middle of one. */
  isContinuous?: boolean
}

const sentenceStart = '$'.charCodeAt(0)
const decoder = new TextDecoder('utf-8', { ignoreBOM: true })

/** Reads a text reply: data lines, closed by a status line. */
export function createLineParser(options: LineParserOptions): ResponseParser {
  const { convert, singleLine, timeout, isContinuous } = options
  const lines = new ReplyLines(options)
  let lastLine: Uint8Array | undefined
  let isInStep = !(isContinuous && options.useNMEA)

  function deliver(line: Uint8Array, output: ReplyOutput) {
    try {
      const value = convert(decoder.decode(line))
      if (value !== undefined) output.push(value)
    } catch (error) {
      output.fail(error)
    }
  }

  return createReplyStream({
    timeout,
    hasPatientTimeout: true,
    isContinuous,
    receive(chunk, output) {
      const start = isInStep ? 0 : chunk.indexOf(sentenceStart)
      if (start < 0) return
      isInStep = true
      lines.append(start > 0 ? chunk.subarray(start) : chunk)
      while (!output.isFinished) {
        const line = lines.next()
        if (line === undefined) return
        if (typeof line === 'string') {
          if (lastLine) deliver(lastLine, output)
          settleReply(output, line)
        } else if (singleLine) {
          lastLine = line
        } else {
          deliver(line, output)
        }
      }
    },
  })
}
