/*
 * Feeds made-up instrument replies to the response parsers and compares the values and the ending
 * that a reader sees. Most tables go through readReply, which pipes the chunks in, adds bytes of a
 * later reply and collects the values up to the end or the failure. The text and first-generation
 * tables also run through readInAllCuts, because where a link happens to split the bytes must not
 * change the result. Tests of back pressure, silence and broken links write to the parser by hand,
 * some of them on fake timers that have to be in place before the parser exists.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { concatBytes, textToBytes } from '@/base/bytes'
import { crc16, wordChecksum } from '@/base/checksums'
import type { ExpectedParameter, ResponseParser } from '@/engine/protocol/types'
import { isMultipleResponseParser, responseParsers } from './response-parsers'

/**
 * A factory and no parser, since the streams of a parser serve one reply only and each way of
 * cutting needs a new one.
 */
type MakeParser = () => ResponseParser

/** What a command gets to see: the values, then "end" or the failure's message. */
async function readReply(parser: ResponseParser, chunks: readonly Uint8Array[]) {
  const source = new ReadableStream<Uint8Array>({
    start(controller) {
      // Copied because the cuts are views of one shared array, while ReplyBytes takes an arriving
      // chunk as its own buffer and hands out views of it.
      for (const chunk of chunks) controller.enqueue(chunk.slice())
      // Later replies come through the same link: the parser must neither need the end nor trip over more bytes.
      controller.enqueue(textToBytes('NEXT REPLY\r\nERROR\r\n'))
    },
  })
  // The source is never closed, so without this signal the pipe would go on waiting after the
  // reply has ended.
  const stop = new AbortController()
  // The pipe rejects when a write fails and when it is stopped. Both are expected here; the
  // outcome is judged on the readable side alone.
  const piped = source.pipeTo(parser.writable, { signal: stop.signal }).catch(() => undefined)
  const values: unknown[] = []
  // The array is passed in, so that values read before a failure are kept when readAll rejects.
  const outcome = await readAll(parser.readable, values).then(
    () => 'end',
    (error: Error) => error.message,
  )
  stop.abort()
  await piped
  return { values, outcome }
}

async function readAll(readable: ReadableStream<unknown>, values: unknown[] = []) {
  const reader = readable.getReader()
  for (let item = await reader.read(); !item.done; item = await reader.read()) values.push(item.value)
  return values
}

/**
 * Positions must ascend and lie inside the bytes. Five bytes cut at [2] give the views 0 to 2 and
 * 2 to 5; no positions give the whole.
 */
function cut(bytes: Uint8Array, positions: readonly number[]): Uint8Array[] {
  const bounds = [0, ...positions, bytes.length]
  return bounds.slice(1).map((end, i) => bytes.subarray(bounds[i], end))
}

/** The whole reply, byte by byte, cut in two at every place, and cut at all line ends. */
function allCuts(bytes: Uint8Array): Uint8Array[][] {
  // Position 0 is left out, as it would only make an empty first chunk. "OK\r\n" has the places 1,
  // 2 and 3, which makes six ways of cutting in all.
  const places = Array.from(bytes.keys()).slice(1)
  // A cut follows CR as well as LF, so the pair that ends a line is itself torn apart.
  const lineEnds = places.filter(i => bytes[i - 1] === 13 || bytes[i - 1] === 10)
  return [[bytes], cut(bytes, places), cut(bytes, lineEnds), ...places.map(place => cut(bytes, [place]))]
}

/**
 * Texts become UTF-8 first, so a letter such as "ø" is also cut between its two bytes. The results
 * are compared with the uncut one, which the caller then holds against its expectation.
 */
async function readInAllCuts(make: MakeParser, reply: string | Uint8Array) {
  const bytes = typeof reply === 'string' ? new TextEncoder().encode(reply) : reply
  const results = await Promise.all(allCuts(bytes).map(chunks => readReply(make(), chunks)))
  for (const result of results) expect(result).toEqual(results[0])
  return results[0]
}

function sentence(content: string): string {
  // The XOR covers what stands between "$" and "*", banner included: "PQVL,OK" gives 33 in hex.
  // Two digits are needed because unwrapSentence looks for the asterisk third from the end; it
  // accepts small letters as well.
  const checksum = new TextEncoder().encode(`PQVL,${content}`).reduce((sum, byte) => sum ^ byte, 0)
  return `$PQVL,${content}*${checksum.toString(16).padStart(2, '0')}\r\n`
}

/**
 * The two names differ in case, which shows that labelled fields are found by argumentName and
 * returned under apiName.
 */
const clock: ExpectedParameter[] = [
  { apiName: 'year', argumentName: 'YEAR', type: 'number' },
  { apiName: 'month', argumentName: 'MONTH', type: 'number' },
  { apiName: 'day', argumentName: 'DAY', type: 'number' },
]
/**
 * validValues is left out when none are given: readListedValue then passes the text through,
 * whereas an empty list would refuse every value.
 */
const one = (type: ExpectedParameter['type'], ...validValues: (number | string)[]): ExpectedParameter[] => [
  { apiName: 'x', argumentName: 'X', type, ...(validValues.length > 0 && { validValues }) },
]
const { multipleValuesOK, multipleLinesValuesOK, multipleLimitsOK } = responseParsers
/**
 * No parameters and an empty list are different cases. Without a list, spare fields that read as
 * numbers become numbers (42); with one, even an empty one, they stay texts ('5').
 */
const values = (parameters?: ExpectedParameter[]) => () => multipleValuesOK({ parameters })

// Fake timers or a silenced console left behind would reach into the next test, and one of them
// waits on a real setTimeout.
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

describe('text replies', () => {
  // Data sentences then have to open with "GETCLOCK," and hold NAME=value fields, while a status
  // such as "OK" may come without the name.
  const nmea = { useNMEA: true, nameNMEA: 'GETCLOCK' }

  // Each row has a title, a parser factory, the reply, the expected values and the failure's
  // message; without a message the reply has to end normally. Values may come before a failure, so
  // both are checked. "OKAY" passes for OK because findStatus compares only the beginning of a
  // line, and "b\nc" stays one line because a lone line feed ends nothing.
  it.each<[string, MakeParser, string, unknown[], string?]>([
    ['nothing but the status', responseParsers.voidOK, 'OK\r\n', []],
    ['any text behind the status', responseParsers.voidOK, 'OKAY\r\n', []],
    ['an empty data line', responseParsers.voidOK, '\r\n\r\nOK\r\n', []],
    ['unexpected data', responseParsers.voidOK, '5\r\nOK\r\n', [], 'Unexpected data'],
    ['a refusal', responseParsers.voidOK, 'ERROR\r\n', [], 'ERROR'],
    ['a request to confirm', responseParsers.voidOK, 'CONFIRM\r\n', [], 'CONFIRM'],
    ['a critical error', responseParsers.voidOK, 'CRITICAL SYSTEM ERROR 5\r\n', [], 'CRITICAL SYSTEM ERROR'],
    ['the last line only', responseParsers.numberOK, '3\r\n12.5\r\nOK\r\n', [12.5]],
    ['a value before a refusal', responseParsers.numberOK, '3\r\nERROR\r\n', [3], 'ERROR'],
    ['no number', responseParsers.numberOK, 'three\r\nOK\r\n', [], 'Returned a none number value'],
    ['a text beyond ASCII', responseParsers.stringOK, 'Tromsø\r\nOK\r\n', ['Tromsø']],
    ['a boolean', responseParsers.booleanOK, '1\r\nOK\r\n', [true]],
    ['no boolean', responseParsers.booleanOK, '10\r\nOK\r\n', [], 'Returned a none boolean value'],
    ['a date', responseParsers.dateOK, '2024-03-09 14:05:00\r\nOK\r\n', [new Date('2024-03-09T14:05:00Z')]],
    ['no such day', responseParsers.dateOK, '2023-02-30 00:00:00\r\nOK\r\n', [], 'Returned a invalid date string'],
    ['lines, one empty', responseParsers.multipleLinesStringOK, 'a\r\n\r\nb\nc\r\nOK\r\n', ['a', '', 'b\nc']],
    ['raw lines', responseParsers.Uint8ArrayOK, 'CONFIRM\r\nOK\r\n', [textToBytes('CONFIRM\r\n')]],
    ['fields by place', values(clock), '2024,3,9,7\r\nOK\r\n', [{ year: 2024, month: 3, day: 9, unknown2_3: '7' }]],
    ['spare fields with names', values([]), 'A="b c",\'5\'\r\nOK\r\n', [{ A: 'b c', unknown2_1: '5' }]],
    ['unknown fields', values(), '42,abc,"x,y"\r\nOK\r\n', [{ unknown2_0: 42, unknown2_1: 'abc', unknown2_2: 'x,y' }]],
    ['no field', values(clock), '\r\nOK\r\n', [], 'Expected one value got none'],
    [
      'lines of fields, matched anew on each',
      () => multipleLinesValuesOK({ parameters: clock }),
      '2024,3,9\r\n2025,4,10,x\r\nOK\r\n',
      [
        { year: 2024, month: 3, day: 9 },
        { year: 2025, month: 4, day: 10, unknown3_3: 'x' },
      ],
    ],
    ['one field', () => responseParsers.singleValueOK({ parameter: clock[0] }), '2024\r\nOK\r\n', [{ year: 2024 }]],
    ['two for one', responseParsers.singleValueOK, '1,2\r\nOK\r\n', [], 'Expected one value got more than one'],
    [
      'limits',
      () => multipleLimitsOK({ parameters: clock }),
      "([0.20;2.00]),(['a';'z'];'.';-100),(),([5;])\r\nOK\r\n",
      [
        {
          year: { ranges: [{ min: 0.2, max: 2 }], values: [] },
          month: { ranges: [{ min: 'a', max: 'z' }], values: ['.', -100] },
          day: false,
          limit_3: { ranges: [{ min: 5 }], values: [] },
        },
      ],
    ],
    [
      'sentences',
      () => multipleValuesOK({ ...nmea, parameters: clock }),
      sentence('GETCLOCK,MONTH=3,YEAR=2024,NOTE="a=b,c"') + sentence('OK'),
      [{ month: 3, year: 2024, NOTE: '"a=b,c"' }],
    ],
    [
      'a name that objects have already',
      () => multipleValuesOK({ ...nmea, parameters: clock }),
      sentence('GETCLOCK,__proto__=1,constructor=2') + sentence('OK'),
      [Object.fromEntries([['__proto__', '1'], ['constructor', '2']])], // prettier-ignore
    ],
    [
      'a field without name',
      () => multipleValuesOK(nmea),
      sentence('GETCLOCK,5') + sentence('OK'),
      [],
      'Did not find = in value part',
    ],
    ['a sentence of another command', () => multipleValuesOK(nmea), sentence('YEAR=1'), [], 'Invalid NMEA parameter'],
    ['a plain line', () => multipleValuesOK(nmea), 'OK\r\n', [], 'Invalid NMEA line start (missing $)'],
    ['a cut sentence', () => multipleValuesOK(nmea), '$PQVL,OK\r\n', [], 'Invalid NMEA checksum character (missing *)'],
    ['a foreign sentence', () => multipleValuesOK(nmea), '$GPGGA,1*00\r\n', [], 'Invalid NMEA banner'],
    ['a damaged sentence', () => multipleValuesOK(nmea), '$PQVL,OK*00\r\n', [], 'Invalid NMEA checksum'],
  ])('%s', async (_, make, reply, expected, outcome = 'end') => {
    expect(await readInAllCuts(make, reply)).toEqual({ values: expected, outcome })
  })

  // The last item is either the typed value or the failure's message. For listed values the member
  // of the list is returned, not the text: "232.0" equals 232 as a number, and "422" matches after
  // its quotes are stripped. Without a list the quotes stay. A boolean is checked for its length
  // first, so "10" and "2" fail with different messages.
  it.each<[ExpectedParameter[], string, unknown]>([
    [one('boolean'), '0', false],
    [one('boolean'), '2', 'Expected boolean (1|0), got garbage'],
    [one('boolean'), '10', 'Expected boolean (1|0), got invalid data length'],
    [one('number'), 'nine', 'Expected number, got garbage'],
    [one('string'), '"a,b"', 'a,b'],
    [one('string'), 'a"', 'Missing string start (")'],
    [one('string'), '"', 'Missing string end (")'],
    [one('Date'), "'2024-03-09 14:05:00'", new Date('2024-03-09T14:05:00Z')],
    [one('values', 232, '422'), '232.0', 232],
    [one('values', 232, '422'), '"422"', '422'],
    [one('static', 7), '8', 'Value returned 8 is not a valid value for x (type: static)'],
    [one('enum'), '"raw"', '"raw"'],
    [one('void'), '1', 'Unsupported value type'],
  ])('types a field of %o: %s', async (parameters, text, expected) => {
    const { values, outcome } = await readReply(multipleValuesOK({ parameters }), [textToBytes(`${text}\r\nOK\r\n`)])
    expect(outcome === 'end' ? (values[0] as { x: unknown }).x : outcome).toEqual(expected)
  })
})

describe('lists', () => {
  // Shorthands for the access objects below: a bare name means granted, and what is refused is
  // written out as false.
  const [read, write, execute] = [true, true, true]

  it.each<[string, MakeParser, string, unknown]>([
    [
      'a detailed file',
      () => responseParsers.listFilesOK({ parameter: { full: true }, nameNMEA: 'LISTFILES' }),
      '"-rw-r-xr-- 0 tavrel 1024 Mar 09 14:30 2024 S1.data.bin"',
      {
        userAccess: { read, write, execute: false },
        groupAccess: { read, write: false, execute },
        guestAccess: { read, write: false, execute: false },
        userId: '0',
        groupId: 'tavrel',
        size: 1024,
        modified: new Date('2024-03-09T14:30:00Z'),
        filename: 'S1.data',
        fileExtension: 'bin',
        fullFilename: 'S1.data.bin',
      },
    ],
    ['a short file', responseParsers.listFilesOK, ' "a.b.data" 12', { filename: 'a.b', fileExtension: 'data', fullFilename: 'a.b.data' }], // prettier-ignore
    ['no file', responseParsers.listFilesOK, 'nothing .', 'Invalid file format in list files, expected 3 groups got 0'],
    ['a Drussel file', responseParsers.listFilesDrusselOK, 'FID=1,TSTART=2,TEND=3,LEN=4', { fileId: 1, start: 2, end: 3, size: 4 }], // prettier-ignore
    ['half a Drussel file', responseParsers.listFilesDrusselOK, 'FID=1,LEN=4', 'Invalid file format in list files, expected 4 groups got 2'], // prettier-ignore
    ['a log entry', responseParsers.readLogOK, '2024-3-9 14:05:00 : He said "go"', { dateTime: new Date('2024-03-09T14:05:00Z'), entry: 'He said "go"' }], // prettier-ignore
    [
      'a quoted log entry',
      responseParsers.readLogOK,
      '"2024-13-09 14:05:00 : x"',
      { dateTime: new Date(0), entry: 'x' },
    ],
    ['a compass remark', responseParsers.compassParser, '%1 2', '%1 2'],
    ['a compass sample', responseParsers.compassParser, 'C 1.5 -2', { index_1: 1.5, index_2: -2 }],
  ])('%s', async (_, make, line, expected) => {
    const { values, outcome } = await readReply(make(), [textToBytes(`${line}\r\nOK\r\n`)])
    // An expected text may be a failure's message or a value, and the compass remark is such a
    // value. If no value came, the text is compared with the outcome; otherwise it has to be the
    // only value read.
    expect(outcome === 'end' ? values : outcome).toEqual(
      typeof expected === 'string' && !values.length ? expected : [expected],
    )
  })

  it('reads the running compass from its first whole line until its source ends', async () => {
    const parser = responseParsers.compassParser({ useNMEA: true, nameNMEA: 'COMPASSCONT' })
    const source = new ReadableStream<Uint8Array>({
      start(controller) {
        // The link is joined in the middle of a sentence. Its rest comes in the next chunk,
        // together with the first whole one, and must give neither a value nor a failure.
        controller.enqueue(textToBytes('X=1.4,HY'))
        controller.enqueue(textToBytes(`=-2*4F\r\n${sentence('COMPASS,HX=1.5,HY=-2')}`))
        // For this parser the end of the source is a normal end, although no status came; readAll
        // would reject otherwise.
        controller.close()
      },
    })
    expect(await readAll(source.pipeThrough(parser))).toEqual([{ HX: 1.5, HY: -2 }])
  })

  it('tells which results are lists', () => {
    const kinds = Object.keys(responseParsers).filter(isMultipleResponseParser)
    // This number has to change along with the parsers that isMultipleResponseParser counts as
    // lists.
    expect(kinds).toHaveLength(6)
    expect(isMultipleResponseParser('Uint8ArrayOK')).toBe(false)
  })
})

describe('downloads', () => {
  // Holds line ends, both status words and the doubled bytes that close first-generation replies,
  // so a parser that searched the payload for an ending would stop early. Its 21 bytes are an odd
  // number, which leaves a single byte for the last piece.
  const payload = textToBytes('a\r\nOK\r\n\r\nERROR\r\n\x06\x06\x15\x15z')
  const reply = (...parts: (string | Uint8Array)[]) =>
    concatBytes(parts.map(part => (typeof part === 'string' ? textToBytes(part) : part)))

  it.each([
    ['cks', wordChecksum(payload)],
    ['crc', crc16(payload)],
    ['none', undefined],
  ] as const)('pass on all bytes, whatever they hold (%s)', async (validate, checksum) => {
    // The payload has no line end of its own: the checksum line, or the status if there is none,
    // follows its last byte directly.
    const bytes = reply(`${payload.length}\r\n`, payload, checksum === undefined ? '' : `${checksum}\r\n`, 'OK\r\n')
    // How many pieces come out depends on the cutting, so readInAllCuts, which wants equal values,
    // does not fit here. Only the joined bytes have to be the same.
    for (const chunks of allCuts(bytes)) {
      const parser = responseParsers.streamFilesOK({ validate, byteLength: payload.length })
      const { values, outcome } = await readReply(parser, chunks)
      expect(outcome).toBe('end')
      const pieces = values as Uint8Array[]
      expect(concatBytes(pieces)).toEqual(payload)
      // Pieces before the last must be even, so that a checksum over two-byte words can go on from
      // one to the next.
      expect(pieces.slice(0, -1).every(piece => piece.length % 2 === 0)).toBe(true)
    }
  })

  // Eight bytes are asked for, and a count of 4 is accepted while 9 fails before any byte is
  // passed on. In the gap case "abc" and the five bytes "527\r\n" make up the 8 counted, so "OK"
  // stands where the checksum belongs. An "ERROR" in that place is reported as the refusal it is.
  it.each([
    ['an empty one', '0\r\n46476\r\nOK\r\n', '', 'end'],
    ['a wrong checksum, after the bytes', '4\r\nabcd5\r\nOK\r\n', 'abcd', 'Invalid checksum of data'],
    [
      'a checksum line that fills a gap in the bytes',
      '8\r\nabc527\r\nOK\r\n',
      'abc527\r\n',
      'Invalid checksum of data',
    ],
    ['a refusal after the bytes', '4\r\nabcdERROR\r\n', 'abcd', 'ERROR'],
    ['a refusal', 'ERROR\r\n', '', 'ERROR'],
    ['a count that is no number', 'many\r\nabcd', '', 'Expected a number of bytes, got "many"'],
    [
      'more than asked for',
      '9\r\nabcdefghi',
      '',
      'Got invalid length. Asked for 8 bytes but got 9 bytes. Download must return less than or equal to what is requested.',
    ],
  ])('end with %s', async (_, text, bytes, outcome) => {
    const result = await readReply(responseParsers.streamFilesOK({ validate: 'cks', byteLength: 8 }), [
      textToBytes(text),
    ])
    expect(result.outcome).toBe(outcome)
    // Bytes that came before the failure still have to reach the reader.
    expect(concatBytes(result.values as Uint8Array[])).toEqual(textToBytes(bytes))
  })

  it('hold back the link while nobody reads', async () => {
    const { writable, readable } = responseParsers.streamFilesOK()
    const writer = writable.getWriter()
    // The count matches the 500 chunks of 2000 bytes written below; this line itself gives no
    // value.
    await writer.write(textToBytes('1000000\r\n'))
    let written = 0
    const writing = (async () => {
      // The counter grows only after a write has resolved. With one value per chunk and room for
      // one, the 65th brings desiredSize to 1 - 65 = -64, where createReplyStream makes the writer
      // wait, so the count stands at 64.
      for (; written < 500; written++) await writer.write(new Uint8Array(2000))
      await writer.write(textToBytes('OK\r\n'))
    })()
    await new Promise(resolve => setTimeout(resolve, 20))
    expect(written).toBeLessThan(100)
    // Reading empties the queue and lets the writer go on; 500 pieces show that the pause lost
    // nothing.
    expect(await readAll(readable)).toHaveLength(500)
    await writing
  })
})

describe('first-generation replies', () => {
  const bytes = (hex: string) => Uint8Array.from(Buffer.from(hex.replaceAll(' ', ''), 'hex'))

  // Numbers come lowest byte first: 58 02 is 0x0258, or 600. Dates hold decimal digits in the
  // order minute, second, day, hour, year, month, so 3A is no minute. The cuts include one right
  // behind a leading 15 15, where the parser cannot yet know whether a date or a refusal has
  // begun.
  it.each<[string, MakeParser, string, unknown[], string?]>([
    ['an acknowledgement', responseParsers.voidACK, '06 06', []],
    ['a refusal', responseParsers.voidACK, '15 15', [], 'ERROR'],
    ['half an acknowledgement', responseParsers.voidACK, '06 15', [], 'ERROR'],
    ['the simple kind', responseParsers.voidAck, '06 06', []],
    ['a byte', responseParsers.byteACK, 'FF 06 06', [255]],
    ['a word', responseParsers.wordACK, '58 02 06 06', [600]],
    ['a long word', responseParsers.dwordACK, 'FF FF FF FF 06 06', [4294967295]],
    ['a date', responseParsers.dateACK, '30 15 09 14 24 03 06 06', [new Date('2024-03-09T14:30:15Z')]],
    ['a date like a refusal', responseParsers.dateACK, '15 15 09 14 24 03 06 06', [new Date('2024-03-09T14:15:15Z')]],
    ['no date', responseParsers.dateACK, '3A 15 09 14 24 03 06 06', [], 'Returned a invalid date string'],
    ['bytes like an acknowledgement', () => responseParsers.Uint8ArrayACK({ byteLength: 4 }), '06 06 15 15 06 06', [bytes('06 06 15 15')]], // prettier-ignore
    ['a text', () => responseParsers.stringACK({ byteLength: 5 }), '20 41 42 20 20 06 06', ['AB']],
    ['a missing acknowledgement', responseParsers.wordACK, '58 02 06 07', [], 'ERROR'],
  ])('%s', async (_, make, reply, expected, outcome = 'end') => {
    vi.spyOn(console, 'warn').mockReturnValue()
    expect(await readInAllCuts(make, bytes(reply))).toEqual({ values: expected, outcome })
  })

  it('takes 15 15 with nothing behind it for a refusal', async () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    const { writable, readable } = responseParsers.dateACK()
    // The write is not awaited and the writer stays open, so the refusal cannot come from the end
    // of the link.
    void writable.getWriter().write(bytes('15 15'))
    await expect(readAll(readable)).rejects.toThrow('ERROR')
  })
})

describe('silence and broken links', () => {
  it.each([
    ['numberOK', /^TIMEOUT\. It was set to 1000ms \(actual was 1100ms\)\.$/],
    ['streamFilesOK', /^TIMEOUT$/],
    ['voidACK', /^TIMEOUT$/],
  ] as const)('%s gives up after its time-out without data', async (kind, message) => {
    // Has to come before the parser is made, since createReplyStream starts its timer at once.
    vi.useFakeTimers()
    const { writable, readable } = responseParsers[kind]({ timeout: 1000 })
    // The handler is attached now because the failure occurs while the clock is being advanced.
    const outcome = readable.getReader().read().catch((error: Error) => error.message) // prettier-ignore
    const writer = writable.getWriter()
    // Five gaps of 900 ms add up to 4500 ms, far beyond the limit, yet none reaches it alone. Even
    // an empty chunk counts as a sign of life, as its time is noted before its content is looked
    // at.
    for (let i = 0; i < 5; i++) {
      await vi.advanceTimersByTimeAsync(900)
      await writer.write(new Uint8Array(0))
    }
    // Enough for both kinds: the plain ones fail 1000 ms after the last chunk, the patient one
    // after 1000 + 100.
    await vi.advanceTimersByTimeAsync(1100)
    expect(vi.getTimerCount()).toBe(0)
    expect(await outcome).toMatch(message)
  })

  it('does not take a slow reader for a silent instrument', async () => {
    vi.useFakeTimers()
    const { writable, readable } = responseParsers.streamFilesOK({ timeout: 1000 })
    const writer = writable.getWriter()
    await writer.write(textToBytes('200\r\n'))
    const writing = (async () => {
      for (let i = 0; i < 100; i++) await writer.write(new Uint8Array(2))
      await writer.write(textToBytes('OK\r\n'))
    })()
    // Sixty times the limit passes while the writer is held back. The timer is stopped during that
    // wait and starts anew once the reader has emptied the queue.
    await vi.advanceTimersByTimeAsync(60_000)
    expect(await readAll(readable)).toHaveLength(100)
    await writing
  })

  it('fails when the link ends inside the reply', async () => {
    const { writable, readable } = responseParsers.numberOK({ timeout: 1000 })
    const outcome = readable.getReader().read()
    const writer = writable.getWriter()
    // The number alone is not handed out: numberOK waits for the status, so the pending read gets
    // the failure and not 12.
    await writer.write(textToBytes('12\r\n'))
    await writer.close()
    await expect(outcome).rejects.toThrow('The connection ended before the reply was complete')
  })

  it('reads limits that never close as none', async () => {
    // 12,000 characters of opened ranges without one "]". The length bounds in limitItems keep
    // each attempt short; with no item found, the field reads as false.
    const reply = textToBytes(`(${'[a;'.repeat(4000)})\r\nOK\r\n`)
    expect(await readReply(multipleLimitsOK(), [reply])).toEqual({ values: [{ limit_0: false }], outcome: 'end' })
  })

  it('gives up a line that never ends', async () => {
    // One mebibyte of zeros holds no line feed and exceeds the 256 KiB that takeLine allows to
    // wait.
    expect(await readReply(responseParsers.stringOK(), [new Uint8Array(1024 * 1024)])).toEqual({
      values: [],
      outcome: 'Reply has a line without end',
    })
  })
})
