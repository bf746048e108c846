/*
 * Checks that the quick ways of writing text agree with the plain ones: numbers and dates written
 * as bytes against `formatNumber` and `toISOString`, and blocks taken from their stored bytes
 * against blocks decoded. The larger comparisons draw their values from one generator with a fixed
 * seed, so a full run repeats them exactly.
 */
import { expect, test } from 'vitest'
import { formatNumber } from '@/data/workers/columns/export-columns'
import { defaultConversionConfig, defaultSensorConfig, type ConversionConfig } from '@/data/workers/conversion-config'
import { profileRecord } from '@/data/workers/test-records'
import { ExportLevel } from '@/records/export-level'
import { CurrentProfileDataV7 } from '@/records/profile/current-profile-data-v7'
import { createCsvLines } from './csv-lines'
import { TextBuffer } from './text-buffer'

let seed = 11
/**
 * The state is shared, so a test's values depend on the calls before it. The product stays below 2
 * ** 53 and is therefore exact: the first call gives 11 * 48271 = 530981, and `random(10)` would
 * return 1.
 */
const random = (below: number) => (seed = (seed * 48271) % 0x7fffffff) % below

function written(write: (text: TextBuffer) => void): string {
  const text = new TextBuffer()
  write(text)
  return new TextDecoder().decode(text.take())
}

// Whole numbers get no decimals, and a negative value rounded to zero keeps its sign while -0 does
// not. The tie 0.125 goes away from zero; 1.005 is stored slightly below its tie and goes down.
test.each<[number, number | undefined, string]>([
  [2.5, 2, '2.50'],
  [7, 2, '7'],
  [-0, 2, '0'],
  [-0.0001, 3, '-0.000'],
  [0.125, 2, '0.13'],
  [-0.125, 2, '-0.13'],
  [1.005, 2, '1.00'],
  [9.99996, 4, '10.0000'],
  [4294967295, 4, '4294967295'],
  [2.5e21, 4, '2.5e+21'],
  [0.1, undefined, '0.1'],
  [1e-7, undefined, '1e-7'],
  [-Infinity, 3, ''],
  [NaN, undefined, ''],
])('%d with %s decimals is "%s"', (value, decimals, text) => {
  expect([written(buffer => buffer.addNumber(value, decimals)), formatNumber(value, decimals)]).toEqual([text, text])
})

test('numbers and dates written as bytes are those of the language', () => {
  const text = new TextBuffer()
  const expected: string[] = []
  for (let i = 0; i < 50_000; i++) {
    // Decimal fractions, among which many are ties or lie a rounding error beside one.
    const value = (random(2e9) - 1e9) / 10 ** random(10)
    const [number, decimals] = [i % 2 ? Math.fround(value) : value, 1 + random(4)]
    const time = (random(2e9) - 5e8) * 4999
    text.addNumber(number, decimals)
    text.addDate(time)
    text.addText('\n')
    expected.push(formatNumber(number, decimals) + new Date(time).toISOString().slice(0, -1))
  }
  const lines = new TextDecoder().decode(text.take()).split('\n')
  expect(expected.filter((line, i) => line !== lines[i])).toEqual([])
})

test.each<Partial<ConversionConfig>>([{}, { useAllDecimals: true, delimiter: '\t' }])(
  'blocks written from their bytes are the blocks decoded, with %o',
  settings => {
    // About one value in nine is -32768, which stands for an empty field.
    const words = (count: number) =>
      Array.from({ length: count }, () => (random(9) === 0 ? -32768 : random(65536) - 32768))
    const records = Array.from({ length: 60 }, (_, i) => {
      // The columns are laid out for the 300 cells of the first record. Every seventh record has
      // just 3, and every eleventh lacks one quality value, so blocks that do not fit are compared
      // too.
      const cells = i % 7 === 6 ? 3 : 300
      const profile = {
        velocities: [words(cells), words(cells), words(cells)],
        quality: words(cells - (i % 11 === 10 ? 1 : 0)),
        scale: 10 ** -(i % 6),
      }
      return new CurrentProfileDataV7(profileRecord(profile))
    })
    const job = {
      cfg: { ...defaultConversionConfig, level: ExportLevel.all, ...settings },
      sensorConfig: defaultSensorConfig,
    }
    const [quick, general] = [true, false].map(useStoredBlocks => createCsvLines([records[0]], job, useStoredBlocks))
    records.forEach((record, idx) => {
      expect(written(text => quick.csvRow(record, idx, text))).toBe(written(text => general.csvRow(record, idx, text)))
    })
  },
)
