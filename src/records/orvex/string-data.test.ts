/*
 * Checks string records in both directions and the parser for the settings they may carry. Records
 * are built with `frame` or `encodeStringRecord` and read back through `StringData`. The parser is
 * also called directly with short texts, first for what counts as a configuration, then for the
 * tree and last for the conversion of single values.
 */
import { describe, expect, test } from 'vitest'
import { frame } from '@/records/kit/test-frame'
import { parseSensorConfig } from './sensor-config'
import { StringData, encodeStringRecord } from './string-data'

const utf8 = (text: string) => new TextEncoder().encode(text)

describe('StringData', () => {
  // Zero bytes go before the text is decoded: only then do 0xC3 and 0xA5 meet to form one
  // character, and only then is the byte-order mark in front. A malformed byte becomes U+FFFD and
  // leaves the record valid.
  test.each([
    ['zero bytes anywhere', Uint8Array.of(65, 66, 0, 67, 0, 0), 'ABC'],
    ['a zero byte within a character', Uint8Array.of(0xc3, 0, 0xa5), 'å'],
    ['white space at the ends', utf8(' \r\nA B\r\n'), 'A B'],
    ['a byte-order mark', Uint8Array.of(0, 0xef, 0xbb, 0xbf, 65), 'A'],
    ['a malformed sequence', Uint8Array.of(65, 0xff), 'A\ufffd'],
    ['nothing', new Uint8Array(0), ''],
  ])('reads a text with %s', (_, data, text) => {
    const record = new StringData(frame(160, data))
    expect([record.isValid, record.string]).toEqual([true, text])
  })

  test('ends where the header says, or with the data', () => {
    const bytes = frame(160, utf8('ABCD'))
    // The extra byte 69 would be an "E", but lies behind the four bytes that the header announces.
    expect(new StringData(Uint8Array.of(...bytes, 69)).string).toBe('ABCD')
    // The header still says four bytes, so what is left can be read while the record counts as
    // invalid.
    const cut = new StringData(bytes.slice(0, -2))
    expect([cut.isValid, cut.string]).toEqual([false, 'AB'])
  })

  test('has the settings in the text, but not in its object form', () => {
    const record = new StringData(frame(160, utf8('ID,STR="Orvex",SN=7')))
    expect(record.sensorConfigTree?.ID).toEqual({ STR: 'Orvex', SN: 7 })
    // `sensorConfigTree` is a getter beside the record's fields, which keeps it out of `toObject`.
    expect(record.toObject()).toEqual({ isValid: true, checkSumOk: true, headerSize: 10, id: 160, family: 0x30, dataSize: 19, string: 'ID,STR="Orvex",SN=7' })
    expect(new StringData(frame(160, utf8('$GPGGA,1'))).sensorConfigTree).toBeUndefined()
  })

  test('writes records that read back', () => {
    const bytes = encodeStringRecord('Tromsø', 0x50)
    // The length counts bytes and not characters: "ø" takes two in UTF-8, so six characters give
    // 7.
    expect([...bytes.subarray(0, 6)]).toEqual([0xa5, 10, 0xa0, 0x50, 7, 0])
    const record = new StringData(bytes)
    expect([record.isValid, record.family, record.string]).toEqual([true, 0x50, 'Tromsø'])
    expect(new StringData(encodeStringRecord('x'.repeat(65535), 0)).isValid).toBe(true)
    // 32768 characters of two bytes make 65536, one more than the 16-bit length can hold.
    expect(() => encodeStringRecord('ø'.repeat(32768), 0)).toThrow(RangeError)
  })
})

describe('parseSensorConfig', () => {
  const none = { ID: { STR: '', SN: 0 }, GETCLOCKSTR: { TIME: '' } }

  // A bare "ID" fails because something has to follow the command. The underscore is a word
  // character and so no foreign one, and two characters in front are one too many.
  test.each(['', 'ID', 'GETAVG,NC=1', '$$ID,SN=1', '_ID,SN=1', ' \u001aID,SN=1'])('%j is no configuration', text => {
    expect(parseSensorConfig(text)).toBeUndefined()
  })

  // A repeated `ID` replaces the earlier one, while other commands collect into a list; one with
  // LIST in its name has a list from the start. Lines with a digit, small letters or a space in
  // the command, or with nothing after the comma, are skipped. Within a line the last of two equal
  // keys wins.
  test.each([
    ['IDSTR', none],
    ['\u001aID,STR=x', { ...none, ID: { STR: 'x' } }],
    ['ID,SN=1\rID,SN=2\r\nGETCLOCKSTR, TIME = "a b"', { ID: { SN: 2 }, GETCLOCKSTR: { ' TIME ': ' a b' } }],
    ['READID,A=1\nGETAVG,N=1\nGETAVG,N=2\n\nGETAVG,N=3\nGET1,N=1\nget,N=1\n X,N=1\nX,', { ...none, READID: { A: 1 }, GETAVG: [{ N: 1 }, { N: 2 }, { N: 3 }] }],
    ['READCLOCKSTR,A=1\nBEAMCFGLIST,N=1', { ...none, READCLOCKSTR: { A: 1 }, BEAMCFGLIST: [{ N: 1 }] }],
    ['ID,STR="A,B",,SN=5,K=1=2,SN=6', { ...none, ID: { STR: 'A', SN: 6, K: 1 } }],
  ])('%j', (text, tree) => {
    expect(parseSensorConfig(text)).toEqual(tree)
    // `toEqual` doesn't see the order of keys; these two come first even where the text has
    // another command before them.
    expect(Object.keys(parseSensorConfig(text) ?? {}).slice(0, 2)).toEqual(['ID', 'GETCLOCKSTR'])
  })

  // Quotes are removed before the conversion, so "007" loses its zeros and an empty value becomes
  // 0. What doesn't convert to a number, "NaN" included, stays text.
  test.each([
    ['1234', 1234],
    ['"007"', 7],
    ['', 0],
    ['""', 0],
    ['0x1F', 31],
    ['-0x1F', '-0x1F'],
    ['1e3', 1000],
    [' -.5 ', -0.5],
    ['-Infinity', -Infinity],
    ['NaN', 'NaN'],
    ['"2022-05-04 13:24:08"', '2022-05-04 13:24:08'],
  ])('the value %j is read as %j', (value, read) => {
    expect(parseSensorConfig(`ID,K=${value}`)?.ID.K).toBe(read)
  })
})
