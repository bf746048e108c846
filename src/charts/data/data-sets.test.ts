/*
 * Pins down what the charts rely on in their two stores. XYDataSet keeps numeric columns, can be
 * limited to the newest samples and knows whether a column ascends. MatrixDataSet keeps what it is
 * given and tracks which samples have not been read yet. Reading changes that second store's
 * state, so the order of the reads in these tests is part of what they check.
 */
import { describe, expect, test, vi } from 'vitest'
import { isReactive, reactive } from 'vue'
import { MatrixDataSet } from './matrix-data-set'
import { XYDataSet } from './xy-data-set'

describe('XYDataSet', () => {
  // Only y is given 32-bit storage. A time such as 1,700,000,000,001 would lose its milliseconds
  // in it.
  const create = (maxSampleCount?: number) =>
    new XYDataSet({ schema: { x: { pattern: 'progressive' }, y: { storage: Float32Array } }, maxSampleCount })
  const column = (dataset: XYDataSet, key: string) => [...dataset.getColumn(key)!]

  test('writing from the start keeps the tail, setting does not, and times keep their milliseconds', () => {
    const dataset = create()
    dataset.appendSamples({ x: [1, 2, 1_700_000_000_001], y: [10, 20, 30] })
    // Replaces the first sample and leaves the two behind it, whereas setSamples below leaves
    // nothing of the old data.
    dataset.writeSamples({ x: [0], y: [5] })
    expect([column(dataset, 'x'), column(dataset, 'y')]).toEqual([
      [0, 2, 1_700_000_000_001],
      [5, 20, 30],
    ])
    dataset.setSamples({ x: [7], y: [8] })
    expect(column(dataset, 'y')).toEqual([8])
  })

  test('a limited set holds the newest samples in memory that does not grow', () => {
    const dataset = create(100)
    for (let i = 0; i < 10_000; i++) dataset.appendSample({ x: i, y: -i })
    expect(column(dataset, 'x')).toEqual(Array.from({ length: 100 }, (_, i) => 9900 + i))
    // 8 bytes a value: the buffer must stay below room for 200, twice the limit, after 10,000
    // appends.
    expect(dataset.getColumn('x')!.buffer.byteLength).toBeLessThan(8 * 200)
    // A lower limit takes effect at once, not with the next sample.
    dataset.setMaxSampleCount(2)
    expect(column(dataset, 'y')).toEqual([-9998, -9999])
  })

  test('a column stops ascending when time jumps back, until the jump has been dropped', () => {
    const dataset = create(3)
    // The set holds three samples. The 0 spoils 1, 2, 0 and then 2, 0, 5, but 0, 5, 6 ascends
    // again. A NaN counts as not ascending.
    const answers = [1, 2, 0, 5, 6, NaN].map(x => (dataset.appendSample({ x, y: 0 }), dataset.isAscending('x')))
    expect(answers).toEqual([true, true, false, false, true, false])
    dataset.writeSamples({ x: [1, 2, 3], y: [0, 0, 0] })
    expect(dataset.isAscending('x')).toBe(true)
  })

  test('stays out of reactivity wherever it is put', () => {
    expect(isReactive(reactive({ dataset: create() }).dataset)).toBe(false)
  })
})

describe('MatrixDataSet', () => {
  const create = () => new MatrixDataSet({ schema: { x: { type: 'array' }, cells: { type: 'matrix' } } })

  test('gives what is new, and everything when nothing is', () => {
    const dataset = create()
    const seen: unknown[] = []
    // Each read inside the listener uses up what is new, so the read after the last append finds
    // nothing pending and returns all three.
    dataset.on('change', () => seen.push(dataset.readBackNew().data.x))
    dataset.appendSample({ x: 1, cells: [0] })
    dataset.appendSamples({ x: [2, 3], cells: [[0], [0]] })
    expect(seen).toEqual([[1], [2, 3]])
    expect(dataset.readBackNew().data.x).toEqual([1, 2, 3])
  })

  test('dropping the oldest leaves the new ones pending', () => {
    const dataset = create()
    dataset.appendSamples({ x: [1, 2, 3], cells: [[0], [0], [0]] })
    // Marks 1, 2 and 3 as read. Dropping two of them must leave 4 as the one new sample, and it is
    // read first because readBack would clear that mark.
    dataset.readBack()
    dataset.appendSample({ x: 4, cells: [0] })
    dataset.dropOldest(2)
    expect([dataset.readBackNew().data.x, dataset.readBack().data.x]).toEqual([[4], [3, 4]])
  })

  test.each([
    [{}, 'no data supplied'],
    [{ x: [1] }, 'samples input does not match schema'],
    [{ x: [1], beam1: [[1]] }, 'beam1 was not defined in schema'],
    [{ x: [1, 2], cells: [[1]] }, 'supplied samples must have equal lengths'],
  ])('refuses %j and stays as it was', (samples, message) => {
    const dataset = create()
    const onChange = vi.fn()
    dataset.on('change', onChange)
    // The columns are checked before anything is pushed, so a refused call leaves no half-written
    // sample and no event.
    expect(() => dataset.appendSamples(samples)).toThrow(message)
    expect(dataset.readBack().data).toEqual({ x: [], cells: [] })
    expect(onChange).not.toHaveBeenCalled()
  })

  test('no column grows beside a fixed one, until the set is cleared', () => {
    const dataset = create()
    // cells is a plain array and comes first, so it could grow before x fails. All columns are
    // tested before the first push, which keeps their lengths equal.
    dataset.setSamples({ cells: [[1]], x: Float64Array.of(1) })
    expect(() => dataset.appendSample({ x: 2, cells: [2] })).toThrow(
      'not possible to append data when stored data is typed array',
    )
    expect(dataset.readBack().data.cells).toHaveLength(1)
    // Clearing puts plain arrays in place of the typed one, so the set can grow again.
    dataset.clear()
    dataset.appendSample({ x: 2, cells: [2] })
    expect(dataset.getSampleCount()).toBe(1)
  })
})
