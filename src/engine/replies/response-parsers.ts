/*
 * Maps the name of each kind of reply to a factory that builds a parser for it. Nearly all of
 * these set up the shared line parser: the caller's options are spread first, the settings that
 * define the kind come after them and so win, and a convert function turns a line's text into a
 * value. The raw byte kind goes round the line parser and drives a reply stream itself, cutting
 * lines from its own buffer. A separate check tells by the kind's name whether a command's result
 * is a list.
 */
import type { ExpectedParameter, ResponseParser } from '@/engine/protocol/types'
import { ackParsers } from './ack-parsers'
import { createDownloadParser } from './download-parser'
import { createLineParser, type LineParserOptions } from './line-parser'
import { findStatus, ReplyBytes, settleReply, type LineOptions } from './reply-lines'
import { readCompassLine, readDetailedFile, readDrusselFile, readLogLine, readShortFile } from './reply-listings'
import { createReplyStream } from './reply-stream'
import { readBoolean, readDate, readLimits, readNumber, readSingleValue, readValues } from './reply-values'

interface TextOptions extends LineOptions {
  /** Longest silence in ms. */
  timeout?: number
}

interface SingleLineOptions extends TextOptions {
  /** False yields the value of every data line. */
  singleLine?: boolean
}

interface ValueOptions extends TextOptions {
  parameters?: readonly ExpectedParameter[]
}

function singleLineKind(convert: LineParserOptions['convert']) {
  // The default is applied after the spread, so an explicit undefined also means a single line;
  // only false switches it off.
  return (options: SingleLineOptions = {}) =>
    createLineParser({ ...options, singleLine: options.singleLine ?? true, convert })
}

/** One factory per kind of reply. A parser reads one reply and then ends or fails. */
export const responseParsers = {
  voidOK: (options: TextOptions = {}) =>
    createLineParser({
      ...options,
      singleLine: true,
      // An empty line converts to undefined, the result of a command that returns nothing. Any
      // text throws instead of being dropped.
      convert: line => {
        if (line !== '') throw new Error('Unexpected data')
      },
    }),
  numberOK: singleLineKind(line => readNumber(line, 'Returned a none number value')),
  stringOK: singleLineKind(line => line),
  booleanOK: singleLineKind(line => readBoolean(line, 'Returned a none boolean value')),
  dateOK: singleLineKind(readDate),
  multipleLinesStringOK: (options: TextOptions = {}) => createLineParser({ ...options, convert: line => line }),
  singleValueOK: (options: TextOptions & { parameter?: ExpectedParameter } = {}) =>
    createLineParser({
      ...options,
      singleLine: true,
      convert: line => readSingleValue(line, options.parameter, options.useNMEA),
    }),
  multipleValuesOK: (options: ValueOptions = {}) =>
    createLineParser({
      ...options,
      singleLine: true,
      convert: line => readValues(line, { ...fieldOptions(options), spareKey: 'unknown2' }),
    }),
  multipleLinesValuesOK: (options: ValueOptions = {}) =>
    createLineParser({
      ...options,
      convert: line => readValues(line, { ...fieldOptions(options), spareKey: 'unknown3' }),
    }),
  multipleLimitsOK: (options: ValueOptions = {}) =>
    createLineParser({ ...options, singleLine: true, convert: line => readLimits(line, fieldOptions(options)) }),
  streamFilesOK: createDownloadParser,
  Uint8ArrayOK: createRawLineParser,
  // The parameter is split off here and isn't passed on to the line parser. Its full flag picks
  // the reader once, when the parser is built, so all lines of a listing are read the same way. A
  // nameNMEA from the caller is overridden with undefined.
  listFilesOK: ({ parameter, ...options }: TextOptions & { parameter?: { full?: boolean } } = {}) =>
    createLineParser({
      ...options,
      nameNMEA: undefined,
      convert: parameter?.full ? readDetailedFile : readShortFile,
    }),
  listFilesDrusselOK: (options: TextOptions = {}) =>
    createLineParser({ ...options, nameNMEA: undefined, convert: readDrusselFile }),
  readLogOK: (options: TextOptions = {}) => createLineParser({ ...options, convert: readLogLine }),
  /** Also reads the running compass, whose output goes on until the next break. */
  compassParser: (options: TextOptions = {}) =>
    createLineParser({
      ...options,
      nameNMEA: undefined,
      isContinuous: true,
      convert: line => readCompassLine(line, options.useNMEA ?? false),
    }),
  ...ackParsers,
}

const multipleKinds = [
  'multipleLinesStringOK',
  'multipleLinesValuesOK',
  'streamFilesOK',
  'listFilesOK',
  'listFilesDrusselOK',
  'readLogOK',
]

/** Whether the result of a command with this kind of reply is a list. */
export function isMultipleResponseParser(kind: string): boolean {
  // Goes by the name alone: a kind that isn't in the list, such as "Uint8ArrayOK", gives false,
  // and so does "numberOK" even if its parser was built with singleLine false. A new kind that
  // yields a list has to be added above.
  return multipleKinds.includes(kind)
}

/**
 * The field readers know useNMEA as isLabelled. It stays undefined when the caller left it out.
 */
function fieldOptions({ parameters, useNMEA }: ValueOptions) {
  return { parameters, isLabelled: useNMEA }
}

/** Yields each line as its bytes, CR LF included. CONFIRM is no status here. */
function createRawLineParser({ timeout }: { timeout?: number } = {}): ResponseParser {
  // Belongs to one parser and outlives a chunk, so a line that is split over two chunks is joined
  // before it is read.
  const lines = new ReplyBytes()
  return createReplyStream({
    timeout,
    hasPatientTimeout: true,
    receive(chunk, output) {
      lines.append(chunk)
      // One chunk may hold several lines. The check before each of them stops the loop as soon as
      // a status has finished the output, and what follows isn't pushed.
      while (!output.isFinished) {
        const line = lines.takeLine()
        if (!line) return
        const status = findStatus(line)
        if (status && status !== 'CONFIRM') settleReply(output, status)
        else output.push(line)
      }
    },
  })
}
