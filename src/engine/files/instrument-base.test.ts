/*
 * Tests how an instrument is saved to a file and loaded again, and how reported limits judge
 * values. The file tests share a fake picked file and a filled instrument: one saves it, a second
 * instrument loads the text, and altered texts have to be refused. The others look up limits,
 * check values against them and recognise models by name.
 */
import { describe, expect, it, vi } from 'vitest'
import { crc32OfJson } from '@/base/checksums'
import type { PickedFile } from '@/engine/files/file-access'
import { VirtualInstrumentBase } from '@/engine/files/instrument-base'

/**
 * The least a concrete instrument needs here: the family and type that its file carries.
 */
class Planned extends VirtualInstrumentBase {
  readonly family = 'ORVEX'
  readonly type = 'veyra'
}

/** A picked file as the platform gives it: what was written counts only once it is closed. */
function createFile(permission: PermissionState = 'granted') {
  // `text` is the content on disk, and `openings` counts how often the file was opened for
  // writing.
  const file = {
    text: 'earlier content',
    openings: 0,
    queryPermission: async () => permission,
    getFile: async (): Promise<Blob> => new Blob([file.text]),
    createWritable: async () => {
      file.openings++
      let written = ''
      return {
        write: async (text: string) => void (written += text),
        // Until this runs, `text` keeps the earlier content, so a writer left open shows up as a
        // file that didn't change.
        close: async () => void (file.text = written),
        abort: async () => {},
      }
    },
  } satisfies PickedFile & { text: string; openings: number }
  return file
}

function createInstrument() {
  const instrument = new Planned('Veyra1000')
  instrument.serialNumber = 100123
  instrument.limits.value = {
    deploy: false,
    ethernet: { password: { values: ['.'], ranges: [{ min: 'a', max: 'z' }] }, gateway: false },
  }
  // The integer key and the number that JSON writes as 1e-7 must survive the round trip with a
  // matching checksum. The password is there to be left out.
  instrument.config.value = { user: { 7: 'seven', offset: 1e-7 }, ethernet: { ip: '10.0.0.1', password: 's3cret' } }
  instrument.hardware = { fwDspVersion: 10002 }
  return instrument
}

describe('instrument file', () => {
  it('brings back limits, configuration and hardware, but no password', async () => {
    const log = vi.spyOn(console, 'log')
    const file = createFile()
    const instrument = createInstrument()
    await instrument.savePlan(file, { name: 'Spring' })
    expect(file.text).not.toContain('s3cret')
    expect(log).not.toHaveBeenCalled()
    // Compares the order of the keys as well as their names.
    expect(Object.keys(JSON.parse(file.text))).toEqual(
      'version checksum creationTime id serialNumber family type limits config hardware plan'.split(' '),
    )

    const loaded = new Planned('Generic')
    await loaded.loadFile(file)
    expect(loaded.limits.value).toEqual(instrument.limits.value)
    expect(loaded.config.value).toEqual({ user: { 7: 'seven', offset: 1e-7 }, ethernet: { ip: '10.0.0.1' } })
    expect(loaded.hardware).toEqual({ fwDspVersion: 10002 })
    // The id is not taken from the file, which was saved by 'Veyra1000'.
    expect(loaded.id).toBe('Generic')
  })

  it('is refused when anything in it was changed, and then changes nothing', async () => {
    const file = createFile()
    const instrument = createInstrument()
    instrument.headId = 'H1'
    await instrument.saveInstrument(file)
    const saved = file.text
    const otherType = { ...JSON.parse(saved), type: 'welm2' }
    // The new checksum is made over the content without the old one. It then matches, and the
    // refusal comes from the type.
    delete otherType.checksum
    // Each altered text but 'null' and the last also has a stale checksum, so the messages tell
    // which check comes first: the version and the shape of the data are judged before the
    // checksum.
    const cases = [
      [saved.replace('10.0.0.1', '10.0.0.2'), 'File has incorrect checksum'],
      [saved.replace('"version":1', '"version":2'), 'File has incorrect version'],
      [saved.replace('"family"', '"famili"'), 'Incorrect data'],
      ['null', 'Incorrect data'],
      [JSON.stringify({ ...otherType, checksum: crc32OfJson(otherType) }), 'File is not of the same family'],
    ]
    // One target takes all the refused files, so a value that any of them left behind would show
    // in its configuration.
    const target = new Planned('Generic')
    for (const [text, message] of cases) {
      file.text = text
      await expect(target.loadFile(file), message).rejects.toThrow(message)
    }
    expect(target.config.value).toEqual({})
    // The unaltered text still loads into the same target, so the refusals didn't spoil it.
    file.text = saved
    await expect(target.loadFile(file)).resolves.toBe(true)
  })

  it('needs permission, and is not opened when its text cannot be made', async () => {
    const instrument = createInstrument()
    await expect(instrument.saveInstrument(createFile('denied'))).rejects.toThrow('Not permission to write')
    await expect(instrument.loadFile(createFile('denied'))).rejects.toThrow('Not permission to read')
    const file = createFile()
    // JSON can't express a BigInt and throws a TypeError. With no openings, the text must have
    // been made before the file was touched.
    await expect(instrument.savePlan(file, { depth: 5n })).rejects.toThrow(TypeError)
    expect(file).toMatchObject({ openings: 0, text: 'earlier content' })
  })
})

it('tells the limits of a command and of its parameters', () => {
  const instrument = createInstrument()
  // A command refused as a whole refuses each parameter too.
  expect(instrument.getSpecificLimit('deploy', 'time')).toBe(false)
  // Plain objects inherit `constructor`, so a bare property lookup would find a function here.
  expect(instrument.getSpecificLimit('constructor')).toBeUndefined()
  expect(instrument.getSpecificLimit('ethernet', 'gateway')).toBe(false)
  expect(instrument.getSpecificLimit('ethernet')).toBe(instrument.limits.value.ethernet)
})

// A dot that an instrument allows is a dot, not any character; a bracket is no broken pattern.
it.each([
  ['a.b1', true],
  ['a:b1', false],
  ['(', true],
  ['A', false],
  ['', false],
  [5, true],
  [11, false],
  [12, true],
])('judges %s by a reported limit', (value, expected) => {
  // Numbers get just the range from 1 to 10, strings get all three. So 5 lies in the range, 11
  // doesn't, and 12 passes as a listed value.
  const ranges = [{ min: 'a', max: 'z' }, { min: '0', max: '9' }, { min: 1, max: 10 }] // prettier-ignore
  const limit = { ranges: typeof value === 'number' ? ranges.slice(2) : ranges, values: ['.', '(', 12] }
  // Text is judged character by character: in 'a.b1' the letters and the digit lie in ranges and
  // the dot is listed, while the colon in 'a:b1' is neither.
  expect(Planned.checkLimit(limit, value)).toBe(expected)
  // A limit of false refuses even the values that passed above.
  expect(Planned.checkLimit(false, value)).toBe(false)
})

it('judges flags by the 0 and 1 that instruments report for them', () => {
  // true counts as 1, so it fails once 1 is missing from the list.
  expect(Planned.checkLimit({ ranges: [], values: [0, 1] }, true)).toBe(true)
  expect(Planned.checkLimit({ ranges: [], values: [0] }, true)).toBe(false)
})

// The flags can overlap: a deep water model is a current meter too.
it.each([
  ['Ondrel Current Meter 2 MHz', true, false, false],
  ['Ondrel Profiler Z-Cell 400 kHz', false, false, true],
  ['Ondrel Deep Water 2 MHz', true, true, false],
])('recognises the model %s', (id, isCurrentMeter, isDeepWater, isZCell) => {
  expect(new Planned(id)).toMatchObject({ isCurrentMeter, isDeepWater, isZCell })
})
