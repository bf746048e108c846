/*
 * Tests the way from raw bytes to record objects: which class an id and version select, how
 * streams are cut into records, and how a region of a file is scanned. Inputs come from `frame`,
 * so their checksums hold unless a test changes or cuts the bytes afterwards. The expected offsets
 * and counts follow from the sizes of these records; whoever changes a fixture has to work them
 * out again.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { frame } from '@/records/kit/test-frame'
import { VelocityDataV3 } from '@/records/orvex/velocity-data-v3'
import {
  allRecordTypes,
  createDataset,
  ondrel2DataTypes,
  pellix2RecordParser,
  readDatasets,
  readFileSlice,
  recordClassLookup,
  scanFileRecords,
  veyraRecordParser,
  type FileSource,
  type ReadOptions,
} from '.'

/** A velocity record of a day in January 2024, cut off behind the date. */
const dated = (day: number) => frame(21, [...new Array<number>(8).fill(0), 124, 0, day, 0, 0, 0, 0, 0])

afterEach(() => vi.restoreAllMocks())

describe('the lookup over all classes', () => {
  test('has them in the order that decides about shared ids', () => {
    // Joined into one string because comparing objects or sets of keys would ignore the order.
    expect(Object.keys(allRecordTypes()).join(' ')).toBe(
      'GnssData TavrelDataFormat5 StringData TavrelDataFormat8 SpectrumDataV3 CurrentProfileDataV7 VelocityDataV3 ' +
        'WaveData DF21BottomTrack DF30AltimeterData FastPressureDataDF41 AdcpData AhrsDataV1 AhrsDataV2 ' +
        'AltimeterData BottomTrackData CurrentProfileData FastPressureData FieldCalibrationData ImuData InsDataV2 ' +
        'MagnetometerData WaterTrackData DF20BottomTrackV1 DF20BottomTrackV9 EchosounderDataV3 EchosounderRawData ' +
        'HardwareConfigurationDefault HeadConfigurationDefault VelocityData',
    )
    for (const [name, type] of Object.entries(allRecordTypes())) {
      expect([type.className, type.isAbstract]).toEqual([name, false])
    }
  })

  test.each([
    [65, 0, 'GnssData'],
    [33, 0, 'DF30AltimeterData'],
    [23, 9, 'DF20BottomTrackV9'],
    [23, 5, 'DF20BottomTrackV1'],
    [210, 2, 'AhrsDataV2'],
    [210, 3, 'AhrsDataV1'],
    [220, 1, 'InsDataV2'],
    [4, 0, 'HeadConfigurationDefault'],
    [99, 1, 'Unknown'],
  ])('reads id %i of version %i as %s', (id, version, className) => {
    expect(recordClassLookup(id, version).className).toBe(className)
  })

  test('makes an object of records that nobody knows', () => {
    // The frame itself is intact, so header and checksum pass; `isValid` is false although nothing
    // is damaged.
    const dataset = createDataset(99, 1, frame(99, [1]))
    expect(dataset).toMatchObject({ label: 'Unknown', isValid: false, isValidHeader: true, checkSumOk: true })
  })

  test('reads files with the common order of columns, whatever live streams have', () => {
    expect(recordClassLookup(21)).toBe(VelocityDataV3)
    expect(ondrel2DataTypes.VelocityDataV3.className).toBe('VelocityDataV3')
    // Two distinct classes share one `className`, so the name alone does not tell which of them
    // made a record.
    expect(ondrel2DataTypes.VelocityDataV3).not.toBe(VelocityDataV3)
  })
})

test('a raw echo is found in a live stream wherever a chunk ends in its header', async () => {
  const stream = Uint8Array.from([...frame(35, new Uint8Array(40), 12), ...frame(160, [79, 75, 0, 0, 0])])
  // The first record has a 12-byte header: cuts 1 to 11 split it, 12 falls right behind it and 13
  // leaves one data byte in the first chunk.
  for (let cut = 1; cut < 14; cut++) {
    const { readable, writable } = veyraRecordParser.parser()
    const writer = writable.getWriter()
    // The writes are not awaited, because they may stay pending until the reader below takes
    // something out.
    void writer.write(stream.slice(0, cut))
    void writer.write(stream.slice(cut))
    const { value } = await readable.getReader().read()
    expect(value).toMatchObject({ className: 'EchosounderRawData', classId: 35 })
  }
  expect(pellix2RecordParser.id2dataClass(35)).toBeUndefined()
})

describe('readDatasets', () => {
  const damaged = frame(160, [0, 1, 2, 3])
  // Byte 13 is the last data byte (10 of header, 4 of data). Changing it after framing breaks the
  // data checksum but leaves the header valid, so the record is still found with its right length.
  damaged[13]++
  const file = [[0xa5, 1], dated(1), frame(65, [1, 2, 3, 4]), damaged, dated(3), frame(21, [0, 1, 2, 3])]
    .map(part => [...part])
    .flat()

  const streamOf = (bytes: number[], chunkSize = bytes.length) => {
    let position = 0
    return new ReadableStream<Uint8Array>({
      pull(controller) {
        if (position >= bytes.length) return controller.close()
        // The first argument is evaluated before the second moves `position` on, so each chunk
        // begins where the last one ended. A `position` beyond the end is harmless: `slice` clamps
        // it and the next pull closes the stream.
        controller.enqueue(Uint8Array.from(bytes.slice(position, (position += chunkSize))))
      },
    })
  }
  const read = async (options: Partial<ReadOptions> = {}, chunkSize?: number) => {
    const items = []
    for await (const { dataset, idx, bytesRead, progress } of readDatasets(streamOf(file, chunkSize), options)) {
      items.push([dataset.id, idx, bytesRead, progress])
    }
    return items
  }

  // Each row holds id, index, bytes read and progress. The file has 2 + 26 + 14 + 14 + 26 + 14 =
  // 96 bytes, but the 2 bytes of garbage in front are not counted, so the last record ends at 94
  // and progress stops short of 1.
  const everything = [
    [21, 0, 26, 26 / 96],
    [65, 1, 40, 40 / 96],
    [160, 2, 54, 54 / 96],
    [21, 3, 80, 80 / 96],
    [21, 4, 94, 94 / 96],
  ]

  test('finds the same records however the file is cut', async () => {
    for (let size = 1; size <= file.length; size++) expect(await read({ size: file.length }, size)).toEqual(everything)
  })

  test('fails when the stream ends before its size', async () => {
    await expect(read({ size: 100 })).rejects.toThrow('ended after 96 of its 100 bytes')
  })

  test('takes options that are there but undefined as not given', async () => {
    expect(
      await read({ size: file.length, abortController: undefined, validDatasetIds: undefined, dateRange: undefined }),
    ).toEqual(everything)
  })

  test('filters by id and date; records too short for a date count as undated', async () => {
    const ids = async (options: Partial<ReadOptions>) => (await read(options)).map(([id, idx]) => [id, idx])
    // The index stays 1 although record 0 was filtered out: it is the place in the file, not in
    // the result.
    expect(await ids({ validDatasetIds: [65] })).toEqual([[65, 1]])
    // Only the record of 1 January drops out. The last one has id 21 too, but with 4 data bytes it
    // has no date to compare and is kept.
    expect(await ids({ dateRange: [new Date('2024-01-02'), new Date('2024-01-03')] })).toEqual([
      [65, 1],
      [160, 2],
      [21, 3],
      [21, 4],
    ])
  })

  test('treats a wrong checksum as told', async () => {
    const log = vi.spyOn(console, 'warn').mockReturnValue()
    expect(await read({ invalidAction: 'skip' })).toHaveLength(4)
    expect(await read({ invalidAction: 'log' })).toHaveLength(5)
    expect(log).toHaveBeenCalledWith('Checksum error for dataset:', expect.objectContaining({ id: 160 }))
    await expect(read({ invalidAction: 'error' })).rejects.toThrow('Checksum error for dataset: StringData')
  })

  test('loses only the record that was cut off, not those behind it', async () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    const text = frame(160, new Uint8Array(60))
    // The header of the cut text claims 70 bytes but 30 are there, so its claimed length swallows
    // day 1 and 14 bytes of day 2. Behind the second cut only 26 bytes follow, 56 in all, so that
    // claim is never met and day 3 can be found only once the stream has ended.
    const interrupted = [...text.subarray(0, 30), ...dated(1), ...dated(2), ...text.subarray(0, 30), ...dated(3)]
    // With the filter [21] the text is unwanted, yet its checksum still has to be checked, or the
    // records inside its claimed length would be lost.
    for (const validDatasetIds of [[], [21]]) {
      for (let size = 1; size <= interrupted.length; size++) {
        const days = []
        for await (const { dataset } of readDatasets(streamOf(interrupted, size), {
          invalidAction: 'skip',
          validDatasetIds,
        })) {
          days.push((dataset as VelocityDataV3).day)
        }
        expect(days).toEqual([1, 2, 3])
      }
    }
  })

  test('drops a last half record and says so', async () => {
    const log = vi.spyOn(console, 'warn').mockReturnValue()
    const found = []
    for await (const { dataset } of readDatasets(streamOf([...dated(1), ...dated(2).subarray(0, 15)])))
      found.push(dataset)
    expect(found).toHaveLength(1)
    // 15 is what remains of the second record: its whole header and 5 of its 16 data bytes.
    expect(log).toHaveBeenCalledWith(expect.stringContaining('buffer length:'), 15)
  })

  test('stops reading the file when its consumer stops, or aborts', async () => {
    const onCancel = vi.fn()
    const manyRecords = Uint8Array.from(new Array<number[]>(100).fill([...dated(1)]).flat())
    const endless = () =>
      new ReadableStream<Uint8Array>({ pull: controller => controller.enqueue(manyRecords), cancel: onCancel })
    for await (const _ of readDatasets(endless())) break
    // The cancellation may reach the source only after the loop has ended, hence the wait.
    await vi.waitFor(() => expect(onCancel).toHaveBeenCalledOnce())

    const abortController = new AbortController()
    const readAndAbort = async () => {
      for await (const _ of readDatasets(endless(), { abortController })) abortController.abort()
    }
    await expect(readAndAbort()).rejects.toMatchObject({ name: 'AbortError' })
    // Twice in total, as both streams report to the same spy.
    await vi.waitFor(() => expect(onCancel).toHaveBeenCalledTimes(2))
  })
})

describe('slices of a file', () => {
  const sourceOf = (bytes: Uint8Array): FileSource => ({
    size: bytes.length,
    // `slice` would count a negative offset from the end, so this source relies on `readFileSlice`
    // to clamp the offset first.
    read: async (offset, length) => bytes.slice(offset, offset + length),
  })
  const hundred = sourceOf(Uint8Array.from({ length: 100 }, (_, i) => i))
  const aborted = AbortSignal.abort()

  // At 90 only 10 of the 20 bytes are left, giving 90 to 99. At -5 the start moves to 0 but the
  // length stays 10, giving 0 to 9.
  test.each([
    [90, 20, [90, 99]],
    [-5, 10, [0, 9]],
    [100, 10, []],
    [10, 0, []],
  ])('readFileSlice at %i of %i bytes', async (offset, length, firstAndLast) => {
    const slice = await readFileSlice(hundred, offset, length)
    // An empty slice gives an empty list here, so the last two rows check that nothing was read.
    expect([...slice.subarray(0, 1), ...slice.subarray(-1)]).toEqual(firstAndLast)
  })

  test('readFileSlice refuses when cancelled, unless there is nothing to read', async () => {
    expect(await readFileSlice(hundred, 100, 10, aborted)).toHaveLength(0)
    await expect(readFileSlice(hundred, 0, 10, aborted)).rejects.toThrow('Cancelled')
  })

  test('scanFileRecords reads a record that runs past the buffer from the file', async () => {
    // Two bytes of garbage, then records at 2, 28 and 54; the third would end at 80, but the file
    // has 79 bytes.
    const bytes = Uint8Array.from([7, 0xa5, ...dated(1), ...dated(2), ...dated(3).subarray(0, 25)])
    const days = async (from: number, to: number) => {
      const found = []
      for await (const dataset of scanFileRecords(sourceOf(bytes), from, bytes.subarray(from, to))) {
        found.push((dataset as VelocityDataV3).day)
      }
      return found
    }
    // The second record starts at 28 and ends at 54, behind the buffer's 40 bytes, so it is
    // fetched from the file.
    expect(await days(0, 40)).toEqual([1, 2])
    // Starting inside the first record, the scan skips ahead to the one at 28. The third is left
    // out because the file ends before it does.
    expect(await days(5, bytes.length)).toEqual([2])
    await expect(scanFileRecords(sourceOf(bytes), 0, bytes, aborted).next()).rejects.toThrow('Cancelled')
  })
})
