/*
 * Checks the decoding of processed wave records, from the fixed part through five optional blocks
 * to export levels and storage schema. burst() writes a byte of inclusion bits and appends the
 * given blocks, which must match those bits in number and order. Each block builder fills unused
 * bytes with 0xee, so that a misplaced read gives a visibly wrong value. The stored number -9
 * recurs because it marks a missing value in some fields and is an ordinary number in others.
 */
import { describe, expect, test } from 'vitest'
import { ExportLevel } from '@/records/export-level'
import { exportedValue } from '@/records/kit'
import { f32s, layOut, setFlags, u16s, u32s } from '@/records/kit/test-bytes'
import { frame } from '@/records/kit/test-frame'
import { WaveData } from './wave-data'

const bit = { parameters: 1, energy: 2, bands: 4, fourier: 8, direction: 16 }

/**
 * The processing method at 27 is preset to 4 because 0 is refused and would make toObject() throw.
 * An entry in fixed replaces such a preset.
 */
function burst(included: number, blocks: readonly number[] = [], fixed: Record<number, readonly number[]> = {}) {
  const offsetOfData = 50
  return new WaveData(frame(48, layOut(offsetOfData + blocks.length, { 0: [2, offsetOfData, included], 27: [4], ...fixed, [offsetOfData]: blocks })))
}

const numbers = (count: number, first: number) => Array.from({ length: count }, (_, i) => first + i)
const padding = (length: number) => new Array<number>(length).fill(0xee)

/**
 * 20 floats and 20 bytes of padding make the 100 bytes expected as _waveDataLength.
 */
const parameters = [...f32s(...numbers(18, 1), -9, 20), ...padding(20)]
/**
 * 8 floats and 20 bytes of padding make 52 bytes. Swell and sea follow each other in this form,
 * hence the block length of 104.
 */
const band = [...f32s(-9, 0.5, -9, 1, 2, 3, 4, -9), ...padding(20)]
/**
 * The head takes 36 bytes: three floats, the bin count and 22 bytes of padding. Samples follow at
 * 4 bytes each, so three energy bins give 48 bytes in all.
 */
const spectrum = (bins: number, samples: readonly number[]) => [...f32s(0.02, 0.99, 0.01), ...u16s(bins), ...padding(22), ...f32s(...samples)]

describe('WaveData', () => {
  test('decodes the fixed part', () => {
    // Day 0 of the zero-based month 12 is the last day of December 2024. Method codes start at 1,
    // so the 2 at offset 27 is the second name, SUV.
    const record = burst(0, [], {
      4: u32s(400_123),
      8: [124, 12, 0, 5, 6, 7, ...u16s(4321)],
      16: u16s(3),
      18: [0x81, 0x12, 0xff, 0xff],
      22: [0xff, 0xff, 0x01, 0xff],
      26: [3],
      27: [2, 5, 0xee],
      30: u16s(11, 12),
      34: f32s(0.5, 2.5),
      42: u16s(90),
      44: [0x31, 0, 0x32, 0],
    })
    const object = record.toObject()
    expect(object).toMatchObject({
      isValid: true,
      version: 2,
      serialNumber: 400_123,
      dateTime: new Date('2024-12-31T05:06:07.432Z'),
      microSeconds: 100,
      waveCounter: 3,
      waveStatus: { activeConfiguration: true },
      spectrumType: 'AST only',
      processingMethod: 'SUV',
      targetCell: 5,
      numberOfNoDetects: 11,
      numberOfBadDetects: 12,
      cutOffFrequency: 0.5,
      processingTime: 2.5,
      numberOfZeroCrossings: 90,
      versionString: '12',
    })
    expect([object.waveData, object.waveBandsSwell, object.waveBandsSea, object.energySpectrum, object.fourierCoefficients, object.waveDirection]).toEqual([{}, {}, {}, {}, {}, {}])
    expect(setFlags(record.error)).toEqual(['noPressure', 'directionAmbiguity', 'close2Clip', 'correlation'])
    expect(record.label).toBe('Processed Waves')
  })

  test('reads every block where it lies, the bands before the spectra', () => {
    // 31 sets all five bits. The two bands come before the energy spectrum although their bit is
    // the higher one.
    const record = burst(31, [...parameters, ...band, ...band, ...spectrum(3, [10000, -9, 5000]), ...spectrum(2, [0.5, -0.5, 1, -9, 0, 0.25, -1, 1]), ...spectrum(1, [180, -9])])
    expect(record.waveData).toMatchObject({ height0: 1, unidirectivityIndex: 16, currentDirectionMean: -9, astDistanceMean: 20 })
    expect(record.waveBandsSwell).toEqual({
      lowFrequency: -9,
      highFrequency: 0.5,
      height0: -9,
      periodMean: 1,
      periodPeak: 2,
      directionAtPeakPeriod: 3,
      waveDirectionMean: 4,
      spreadingAtPeakPeriod: -9,
    })
    // Both bands hold the same bytes, yet -9 turns into NaN only in these two fields of the sea
    // band and stays a number in the swell band.
    expect(record.waveBandsSea).toEqual({ ...record.waveBandsSwell, height0: NaN, spreadingAtPeakPeriod: NaN })
    // Energy is stored in steps of 1/10000, so 5000 gives 0.5, while -9 gives NaN before any
    // scaling shows.
    expect(record.energySpectrum).toMatchObject({ numberOfBins: 3, data: [[1, NaN, 0.5]] })
    expect(record.fourierCoefficients).toMatchObject({
      numberOfBins: 2,
      coefficients: [
        [0.5, -0.5],
        [1, NaN],
        [0, 0.25],
        [-1, 1],
      ],
    })
    // The values were stored as 32-bit floats, so the expected ones must be rounded the same way;
    // plain 0.02 would not be equal.
    expect(record.waveDirection).toEqual({ lowFrequency: Math.fround(0.02), highFrequency: Math.fround(0.99), stepFrequency: Math.fround(0.01), numberOfBins: 1, data: [[180], [NaN]] })
    expect([record._waveDataLength, record._waveBandsLength, record._energySpectrumLength, record._fourierCoefficientsLength, record._waveDirectionLength]).toEqual([100, 104, 48, 68, 44])
    expect([record._energySpectrumBins, record._fourierCoefficientsBins, record._waveDirectionBins]).toEqual([3, 2, 1])
  })

  test('closes the gaps of absent blocks', () => {
    const record = burst(bit.bands | bit.fourier, [...band, ...band, ...spectrum(0, [])])
    expect(record.waveBandsSea.highFrequency).toBe(0.5)
    // A spectrum without bins still has its head and keeps its four rows, each of them empty.
    expect(record.fourierCoefficients.coefficients).toEqual([[], [], [], []])
    expect([record._energySpectrumBins, record._energySpectrumLength]).toEqual([0, 0])
  })

  test.each([
    [26, 4, 'Unrecognized spectrum type.'],
    [27, 0, 'Unrecognized processing method.'],
    [27, 5, 'Unrecognized processing method.'],
  ])('refuses code %i at %i with a range error, and reads the rest', (offset, code, message) => {
    const record = burst(0, [], { 16: u16s(3), [offset]: [code] })
    expect(() => record.toObject()).toThrow(new RangeError(message))
    // A code without a name makes the whole conversion throw, but the export of that single field
    // gives undefined and its neighbours stay readable.
    expect(exportedValue(record, offset === 26 ? 'spectrumType' : 'processingMethod')).toBeUndefined()
    expect(record.waveCounter).toBe(3)
  })

  test('fails with a range error for a spectrum that the record cannot hold', () => {
    // 65535 bins claim 262176 bytes. The direction block starts behind them, so even its bin count
    // lies outside the record, while the parameters in front are still read.
    const record = burst(bit.parameters | bit.energy | bit.direction, [...parameters, ...spectrum(65535, [1, 2])])
    expect(record.waveData.height0).toBe(1)
    expect(() => record.energySpectrum).toThrow(RangeError)
    expect(() => record.waveDirection).toThrow(RangeError)
    expect(() => record._waveDirectionBins).toThrow(RangeError)
  })

  test('exports by level, the date first', () => {
    const entries = Object.values(WaveData.exportConfig)
    const atLeast = (least: ExportLevel) => entries.filter(({ level }) => level >= least).length
    // The counts are cumulative: 47 fields at the basic level, 28 more at the level all, and 17
    // below that.
    expect([atLeast(ExportLevel.basic), atLeast(ExportLevel.all), entries.length]).toEqual([47, 75, 92])
    expect(entries.filter(({ order }) => order !== 9999).map(({ name, order }) => [name, order])).toEqual([['dateTime', -1]])
  })

  test('describes the frequency axis', () => {
    const schema = burst(bit.direction, spectrum(2, [1, 2, 3, 4])).toStorageSchema(50, 10)
    // The dimensions are two rows, 50 times and 2 bins, with chunks of 10 times. Start and step of
    // the frequency axis come from the head of the spectrum.
    expect(schema.waveDirection).toHaveProperty('data', {
      data_type: 'float32',
      shape: [2, 50, 2],
      chunk_shape: [2, 10, 2],
      attributes: { dimensions: ['beam', 'time', 'bin'], level: 1, beamLabels: ['Direction', 'Spread'], lastDimStartStepCount: [Math.fround(0.02), Math.fround(0.01), 2] },
    })
    expect(schema.processingMethod).toMatchObject({ data_type: 'uint8', attributes: { enum: ['PUV', 'SUV', 'MLM', 'MLMST'] } })
    expect(schema).not.toHaveProperty('versionString')
  })
})
