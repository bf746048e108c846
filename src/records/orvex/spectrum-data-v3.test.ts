/*
 * Checks that spectrum records decode alike in the shared class and in the navigation instrument's
 * class. The bytes come from `df3Head` with a configuration word, a packed count word and a block
 * put in, and the common part of the result is compared with `decodedDf3Head`. The order of the
 * keys has a test of its own, because `toEqual` and `toMatchObject` ignore it.
 */
import { describe, expect, test } from 'vitest'
import { SpectrumDataV3 as DrusselSpectrumDataV3 } from '@/records/drussel/spectrum-data-v3'
import { f32s, i16s, layOut, u16s } from '@/records/kit/test-bytes'
import { frame } from '@/records/kit/test-frame'
import { SpectrumDataV3 } from './spectrum-data-v3'
import { decodedDf3Head, df3Head } from './test-df3'

/**
 * The 64 bytes in front of the amplitudes: start and step frequency, then 56 zero bytes.
 */
const header = [...f32s(1000, 0.5), ...new Uint8Array(56)]
/**
 * `packed` has the beams in its top three bits and the bins in the other 13, so 0x4003 means 2
 * beams of 3 bins. The default configuration sets bit 15 alone, which announces the block.
 */
const bytesOf = (packed: number, block: readonly number[], configuration = 0x8000) => frame(32, layOut(76 + block.length, { ...df3Head(), 2: u16s(configuration), 30: u16s(packed), 76: block }))

// The navigation instrument's class reads the same record and differs in the order of its values only.
describe.each([
  ['the shared class', SpectrumDataV3],
  ['the navigation instrument', DrusselSpectrumDataV3],
])('spectrum of %s', (_, Spectrum) => {
  test('decodes the spectrum of each beam', () => {
    // An amplitude counts 0.01 dB, so 1234 becomes 12.34. Only -32768 marks a missing value;
    // -32767 is still -327.67.
    const record = new Spectrum(bytesOf(0x4003, [...header, ...i16s(-32768, 1234, -100, -32767, 0, 1)]))
    expect(record.toObject()).toMatchObject({
      ...decodedDf3Head,
      blanking: 0.05,
      ambiguityVelocity: 1.234,
      beamsAndBins: { numberOfBeams: 2, numberOfBins: 3 },
      spectrumData: {
        startFrequency: 1000,
        stepFrequency: 0.5,
        frequencyData: [
          [-Infinity, 12.34, -1],
          [-327.67, 0, 0.01],
        ],
      },
    })
    expect([record.className, record.label]).toEqual(['SpectrumDataV3', 'Spectrum'])
  })

  test.each([
    ['without the block', 0x4003, [], 0x7fff, {}],
    ['without beams', 0x0003, header, 0x8000, { startFrequency: 1000, stepFrequency: 0.5, frequencyData: [] }],
    ['without bins', 0x4000, header, 0x8000, { startFrequency: 1000, stepFrequency: 0.5, frequencyData: [[], []] }],
  ])('%s', (_case, packed, block, configuration, spectrum) => {
    expect(new Spectrum(bytesOf(packed, block, configuration)).spectrumData).toEqual(spectrum)
  })

  test('fails with a range error when the counts exceed the data', () => {
    // All ones ask for 7 beams of 8191 bins, 114,674 bytes of amplitudes, but the data end after
    // the 64 header bytes.
    expect(() => new Spectrum(bytesOf(0xffff, header)).spectrumData).toThrow(RangeError)
  })
})

test('the navigation instrument lists the values as they lie in the record', () => {
  const bytes = bytesOf(0x4003, [...header, ...new Uint8Array(12)], 0x800f)
  const own = new DrusselSpectrumDataV3(bytes).toObject()
  const shared = new SpectrumDataV3(bytes).toObject()
  expect(own).toEqual({ ...shared, configuration: { hasPressureSensor: true, hasTemperatureSensor: true, hasCompassSensor: true, hasTiltSensor: true, hasSpectrumData: true } })
  // The six keys skipped here belong to the record header.
  expect(Object.keys(own).slice(6, 12)).toEqual(['version', 'offsetOfData', 'configuration', 'serialNumber', 'year', 'dateTime'])
  expect(Object.keys(own.status as object)[0]).toBe('wakeUpState')
})
