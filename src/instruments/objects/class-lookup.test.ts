/*
 * Checks the way from an instrument's name to its class, and from there to a working object, live
 * or virtual. The finders map a name to a class and tell whether it matched a known model or
 * merely a pattern; the constructors are stricter and take listed models or, where a family has
 * it, "Generic". Virtual instruments are built from the content of a saved file, which has to pass
 * checks of its fields, its id and its checksum. The live classes are tested on an unconnected
 * device, with commands intercepted where they are sent.
 */
import { describe, expect, test, vi } from 'vitest'
import { crc32OfJson } from '@/base/checksums'
import { instrumentMetas } from '@/engine/files/instrument-meta'
import { createDevice } from '@/engine/link/device'
import {
  createVirtualInstrument,
  findInstrumentClass,
  findOrvexInstrumentClass,
  findTesselInstrumentClass,
  findVirtualInstrumentClass,
} from './class-lookup'
import { DrusselInstrument, VirtualDrusselInstrument } from './families/drussel'
import { DvlInstrument, VirtualDvlInstrument } from './families/dvl'
import {
  HorizontalProfiler2DInstrument,
  VirtualHorizontalProfiler2DInstrument,
} from './families/horizontal-profiler-2d'
import { Ondrel2Instrument, VirtualOndrel2Instrument } from './families/ondrel2'
import { Pellix2Instrument, VirtualPellix2Instrument } from './families/pellix2'
import { PellixInstrument } from './families/tessel'
import { VeyraInstrument, VirtualVeyraInstrument } from './families/veyra'
import { VirtualWelm2Instrument, Welm2Instrument } from './families/welm2'

// The flag is true where the name fits a family but is no listed model: "Veyra1000" gives false,
// "VEYRA2000" true. The live and the virtual finder must agree on it, and case does not matter.
test.each([
  ['Veyra1000', false, VeyraInstrument, VirtualVeyraInstrument],
  ['VEYRA2000', true, VeyraInstrument, VirtualVeyraInstrument],
  ['Ondrel Profiler 1 MHz', false, Ondrel2Instrument, VirtualOndrel2Instrument],
  ['ondrel profiler 3 MHz', true, Ondrel2Instrument, VirtualOndrel2Instrument],
  ['Pellix 2', false, Pellix2Instrument, VirtualPellix2Instrument],
  ['Welm800', true, Welm2Instrument, VirtualWelm2Instrument],
  ['2D 400', false, HorizontalProfiler2DInstrument, VirtualHorizontalProfiler2DInstrument],
  ['TavrelDVL_500m', false, DvlInstrument, VirtualDvlInstrument],
])('%s (pattern only: %s)', (id, generic, live, virtual) => {
  expect(findInstrumentClass(id)).toEqual({ generic, InstrumentClass: live })
  expect(findVirtualInstrumentClass(id)).toEqual({ generic, InstrumentClass: virtual })
})

test('names that lead nowhere are told', () => {
  const finders = [findOrvexInstrumentClass, findVirtualInstrumentClass, findTesselInstrumentClass]
  for (const find of finders) {
    expect(() => find('')).toThrow('Id not specified')
    // The Drussel has classes, but these three finders don't lead to them; whoever needs one
    // constructs it directly, as the tests below do.
    expect(() => find('Drussel1000')).toThrow('No matching instrument types found for id: Drussel1000')
  }
  expect(() => findTesselInstrumentClass('Pellix')).toThrow('No matching instrument types found for id: Pellix')
  // The second argument narrows the search, so an unknown one fails whatever the name is.
  expect(() => findInstrumentClass('Veyra55', 'unknown')).toThrow('No matching instrument types')
})

describe('live classes', () => {
  const device = createDevice()

  test('take known models and "Generic" only', () => {
    const named = new Welm2Instrument(device, 'Welm400', 'S1PW')
    expect(named).toMatchObject({ type: 'welm2', family: 'ORVEX', headId: 'S1PW', meta: instrumentMetas.Welm2400 })
    // "Generic" borrows the description of a listed model, here the same object that Welm400 gets.
    expect(new Welm2Instrument(device, 'Generic').meta).toBe(instrumentMetas.Welm2400)
    expect(named.storesName).toEqual([
      'VelocityDataV3',
      'SpectrumDataV3',
      'WaveData',
      'CurrentProfileDataV7',
      'StringData',
    ])
    // Each access builds a new parser, so two reads never share one.
    expect(named.parser).not.toBe(named.parser)
    for (const [Class, id] of [
      [Welm2Instrument, 'Welm800'],
      [DrusselInstrument, 'drussel500'],
    ] as const) {
      // Finding a class is not enough to construct it: the finder accepts "Welm800" by its
      // pattern, while the constructor refuses it and asks for "Generic".
      expect(() => new Class(device, id)).toThrow(`This id: ${id} is not known, use 'Generic' instead`)
    }
    // This family has no generic model, so the message offers no way out.
    expect(() => new PellixInstrument(device, 'Generic')).toThrow('This id: Generic is not known')
  })

  test.each([
    VeyraInstrument,
    Ondrel2Instrument,
    Pellix2Instrument,
    Welm2Instrument,
    HorizontalProfiler2DInstrument,
    DvlInstrument,
    DrusselInstrument,
    PellixInstrument,
  ])('have a record class and a description for all that they list', Class => {
    for (const id of Class.knownIds) {
      const { nameToClass, storesName, meta } = new Class(device, id)
      // Compares the order too: the class names in `nameToClass` must run in step with
      // `storesName`.
      expect(Object.values(nameToClass).map(({ className }) => className)).toEqual(storesName)
      expect(meta.shortDescription).toBeTruthy()
    }
  })

  test('the Drussel has no state and no modes', async () => {
    // Makes the device look connected without a link; the commands are caught by the next spy and
    // never sent.
    vi.spyOn(device.state.isConnected, 'value', 'get').mockReturnValue(true)
    const executed = vi.spyOn(device, 'executeCommand').mockResolvedValue(true)
    const drussel = new DrusselInstrument(device, 'Drussel1000')
    drussel.timeLastCommand = 0
    // Months count from 0 in a Date, so 2 is March and the command says "2026-3-4", without
    // leading zeros.
    await drussel.setClock(new Date(2026, 2, 4, 5, 6, 7), false)
    await drussel.deploy(new Date())
    expect(executed.mock.calls.map(([{ commandString }]) => commandString)).toEqual([
      'SETCLOCKSTR,TIME="2026-3-4 5:6:7"',
      'START',
    ])
    await expect(drussel.initialize()).rejects.toThrow('Method not implemented.')
    await expect(drussel.setMode('Command')).rejects.toThrow('Method not implemented.')
    // -1 stands for a version that is not known.
    expect(drussel.fwVersion).toEqual({ dsp: -1, dspMinor: -1, fpga: -1, bootLoader: -1 })
  })
})

describe('virtual instruments', () => {
  function save(more: object = {}) {
    const content = {
      version: 1,
      creationTime: '2026-01-01T00:00:00.000Z',
      id: 'Ondrel Profiler 1 MHz',
      serialNumber: 7,
      headId: 'S1VP',
      family: 'ORVEX',
      type: 'ondrel2',
      config: { user: { pressureOffset: 9 } },
      hardware: { fwDspVersion: 2 },
      ...more,
    }
    // Computed over the content with `more` already merged in, so an override passed to `save`
    // stays valid, while one spread over its result breaks the checksum.
    return { ...content, checksum: crc32OfJson(content) }
  }

  test('come out of their file', () => {
    const instrument = createVirtualInstrument(save())
    expect(instrument).toBeInstanceOf(VirtualOndrel2Instrument)
    expect(instrument).toMatchObject({ serialNumber: 7, headId: 'S1VP', type: 'ondrel2', isVirtual: true })
    expect(instrument.meta).toBe(instrumentMetas.Ondrel2Profiler1000)
    expect(instrument.config.value).toEqual({ user: { pressureOffset: 9 } })
    expect(instrument.limits.value).toEqual({})
    // Only the DSP version is in the file, as 2; the other parts fall back to -1.
    expect(instrument.fwVersion).toEqual({ dsp: 2, dspMinor: -1, fpga: -1, bootLoader: -1 })
    // The file does hold a head id, but this family leaves it out.
    expect(createVirtualInstrument(save({ id: 'Veyra55' })).headId).toBeUndefined()
    // "Generic" names no family, so the `type` in the file decides on the class.
    expect(createVirtualInstrument(save({ id: 'Generic', type: 'welm2' }))).toBeInstanceOf(VirtualWelm2Instrument)
    const drussel = new VirtualDrusselInstrument(save({ id: 'Drussel1000' }) as never)
    // Stays unknown although the file says 2.
    expect(drussel.fwVersion.dsp).toBe(-1)
  })

  // Apart from the first and the checksum row, the content has a valid checksum, so the refusal
  // comes from the id alone.
  test.each([
    ['Incorrect data', { ...save(), version: undefined, creationTime: undefined }, ['version']],
    ['Incorrect id in data', save({ id: 5 }), []],
    ['File has incorrect checksum', { ...save(), serialNumber: 8 }, []],
    ["This id: Welm800 is not known, use 'Generic' instead", save({ id: 'Welm800' }), []],
  ])('are refused: %s', (message, content, missing) => {
    // Works on a copy, so that deleting a field leaves the table row intact. In the first row
    // `version` is then absent, while `creationTime` is present but undefined.
    const file: Record<string, unknown> = { ...content }
    for (const name of missing) delete file[name]
    expect(() => createVirtualInstrument(file)).toThrow(message)
  })
})
