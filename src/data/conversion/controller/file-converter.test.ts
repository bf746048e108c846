/*
 * Runs the converter from chosen files to the saved result, and checks what reaches its callbacks:
 * status texts and errors. Small binary records are joined into one file, scanned, and then
 * converted with a mocked save dialog. Where a conversion gets as far as its worker, the test
 * plays that worker itself: it takes the output port from the start message, writes through it and
 * sends the events by hand. The thinning of pressures and the panel's rules are called directly,
 * without a converter. Mocks, globals and timers are put back after each test, so call counts
 * start from zero.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { exceedsSizeLimit, padPressureSeries } from '@/data/conversion/panel/panel-rules'
import { ConversionState, defaultConversionConfig, type ConversionConfig } from '@/data/workers/conversion-config'
import type { PageMessage } from '@/data/workers/converter'
import { connectOutput } from '@/data/workers/output-channel'
import { createTestOutput } from '@/data/workers/test-conversion'
import { damaged, profileRecord, textRecord } from '@/data/workers/test-records'
import { chooseFileToSave, type SaveTarget } from '@/engine/files/save-file'
import { ExportLevel } from '@/records/export-level'
import { f32s, layOut } from '@/records/kit/test-bytes'
import { frame } from '@/records/kit/test-frame'
import { CurrentProfileDataV7 } from '@/records/profile/current-profile-data-v7'
import { createDatasetInventory, type PressurePoint } from './dataset-inventory'
import { createFileConverter } from './file-converter'

// Vitest hoists this above the imports, so the modules under test get the mocked dialog too. Until
// a test gives it a result, it returns undefined.
vi.mock('@/engine/files/save-file')

/**
 * Counts from midnight UTC, so that the expected times don't depend on the time zone of the
 * machine.
 */
const minute = (count: number) => new Date(Date.UTC(2024, 0, 1, 0, count))
/** Of a velocity log, at 5 bar. */
const bottomTrack = frame(27, layOut(200, { 6: [124, 0, 1], 32: f32s(5) }))

/**
 * The records become the parts of one File, and so lie end to end as in a recording. An error is
 * kept as "title: text", but the message of its cause replaces the text if there is one.
 */
function setUp(records: Uint8Array[], name = 'profile.orvex') {
  const statuses: string[] = []
  const errors: string[] = []
  const converter = createFileConverter({
    onStatusChange: text => statuses.push(text),
    onErrorMessage: (title, text, cause) =>
      errors.push([title, cause instanceof Error ? cause.message : text].join(': ')),
  })
  converter.setFiles([new File(records as BlobPart[], name)])
  return { converter, statuses, errors }
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(() => {
  // Also forgets earlier calls, without which "not.toHaveBeenCalled" would see the dialogs of
  // other tests.
  vi.resetAllMocks()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

describe('the scan', () => {
  // The damaged text comes first, yet must not become the configuration. The sound one loses its
  // leading byte \x10, and as it has no ID line, STR and SN are taken from READID. Minute 1
  // belongs to a damaged record, so the range begins and ends at minute 2. The last record has no
  // readable date: it is counted but leaves the range alone.
  test('counts all records, but takes times, pressures, units and the configuration from sound ones only', async () => {
    const { converter, errors } = setUp([
      damaged(textRecord('ID,STR="Wrong",SN=1')),
      textRecord('\x10READID,STR="Pellix",SN=7'),
      damaged(profileRecord({ minute: 1, velocities: [] })),
      profileRecord({ minute: 2, pressure: 11 }),
      // Too short for the date that its class looks for.
      frame(65, [1, 2, 3, 4]),
    ])
    // Properties that are not listed may differ, but the arrays must have exactly these entries,
    // in the order in which the ids first appeared.
    expect(await converter.loadFileMeta()).toMatchObject({
      content: [
        { value: 160, count: 2, nInvalid: 1, supportCoordinateTransformation: false },
        {
          value: 38,
          count: 2,
          nInvalid: 1,
          supportCoordinateTransformation: true,
          units: { vel: 'm/s', soundSpeed: 'm/s' },
        },
        { value: 65, count: 1 },
      ],
      stringData: 'READID,STR="Pellix",SN=7',
      sensorConfig: { ID: { STR: 'Pellix', SN: 7 } },
      range: [minute(2), minute(2)],
      pressureData: [[minute(2), 11]],
    })
    // One damaged record of id 160 and one of id 38, added up in a single notice.
    expect(errors).toEqual(['Invalid Data: 2 invalid data packages found, these will be skipped during conversion.'])
  })

  const sound = Array.from({ length: 20 }, () => profileRecord())
  // 26 bytes 200 times make 5200, far above the 1024 stray bytes that are tolerated. They pass
  // because printable text and line ends are subtracted first.
  const replies = 'GETAVG,NC=20,CS=1.00\r\nOK\r\n'.repeat(200)
  // Stray bytes that aren't text are reported above twice the longest record plus 1024. Text
  // records don't count as the longest: with one of over 5200 bytes the limit would exceed 11,400,
  // and the 4096 zeros would go unnoticed. The two cut ends are together shorter than two records,
  // so they stay below it.
  test.each<[string, Uint8Array[], RegExp[]]>([
    ['records overwritten by zeros', [...sound, new Uint8Array(5000), ...sound], [/^Invalid Data: 5000 bytes belong/]],
    ['both kinds of damage at once', [damaged(sound[0]), new Uint8Array(5000)], [/: 1 invalid .* 5000 bytes belong/]],
    ['zeros fewer than a long configuration', [textRecord(replies), ...sound, new Uint8Array(4096)], [/: 4096 bytes/]],
    ['nothing for replies between the records', [...sound, new TextEncoder().encode(replies), ...sound], []],
    ['nothing for ends that are cut', [sound[0].subarray(1), ...sound, sound[0].subarray(0, -1)], []],
  ])('tells of %s', async (_, records, notices) => {
    const { converter, errors } = setUp(records)
    await converter.loadFileMeta()
    // Compares the whole list, so an empty one demands that no error came, and two kinds of damage
    // must share one message.
    expect(errors).toEqual(notices.map(notice => expect.stringMatching(notice)))
  })

  // The text record comes first, but its configuration is read only after the 20,000 records
  // behind it have passed through the scan.
  test('keeps the configuration of a recording that is longer than its read buffer', async () => {
    const { converter } = setUp([textRecord('ID,STR="Long",SN=7'), ...new Array<Uint8Array>(20_000).fill(sound[0])])
    expect((await converter.loadFileMeta()).sensorConfig.ID).toEqual({ STR: 'Long', SN: 7 })
  })

  // The profile's 50 is in dBar already; the 5 bar of the other record are multiplied by 10.
  test('gives all pressures in dBar', async () => {
    const { converter } = setUp([profileRecord({ pressure: 50 }), bottomTrack])
    expect((await converter.loadFileMeta()).pressureData.map(([, pressure]) => pressure)).toEqual([50, 50])
  })

  // The series is halved whenever it reaches 65,536 points, here twice, so the step ends at 4. Of
  // 200,002 values those at 0, 4, 8 and so on remain: the single 1, then 25,000 of each long run.
  // The 4 stands at index 200,001, which is no multiple of 4, and is appended as the last value.
  test('thins out a long pressure series evenly, and keeps both its ends', () => {
    const inventory = createDatasetInventory()
    const records = [1, 2, 3, 4].map(pressure => new CurrentProfileDataV7(profileRecord({ pressure })))
    inventory.addDataset(records[0])
    for (let i = 0; i < 200_000; i++) inventory.addDataset(records[i < 100_000 ? 1 : 2])
    inventory.addDataset(records[3])
    const pressures = inventory.pressureData.map(([, pressure]) => pressure)
    expect([1, 2, 3, 4].map(value => pressures.filter(pressure => pressure === value).length)).toEqual([
      1, 25_000, 25_000, 1,
    ])
  })

  test('is cancelled, and clears "Done" after a second unless other work has begun', async () => {
    // Only these two are faked, and the clock also moves on with real time, so that the scan
    // itself can go on.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
    const { converter, statuses } = setUp([profileRecord()])
    await converter.loadFileMeta()
    vi.advanceTimersByTime(1000)
    await converter.loadFileMeta()
    const cancelled = converter.loadFileMeta()
    // Needs no wait: loadFileMeta sets its abort controller before it first awaits anything.
    converter.cancel()
    expect((await cancelled).content).toEqual([])
    vi.advanceTimersByTime(1000)
    // The first "Done" had its second and was cleared. The next scan began before the second one
    // had, so no empty text follows it.
    expect(statuses.filter(text => !text.startsWith('Loading'))).toEqual(['Done', '', 'Done', 'Canceled'])
  })
})

// One table without units stays a CSV; the units file makes it two, and so a zip. The label joins
// the name only for a single dataset that the scan found: id 35 is not in the recording, so "a"
// stands alone.
test.each<[string, Partial<ConversionConfig>, string]>([
  ['profile.orvex', { validDatasetIds: [38], includeUnitsFile: false }, 'profile_AverageVelocityDF.csv'],
  ['profile.orvex', { validDatasetIds: [38] }, 'profile_AverageVelocityDF.zip'],
  ['profile', { validDatasetIds: [38, 160], includeUnitsFile: false }, 'profile.zip'],
  ['a.b.orvex', { validDatasetIds: [35], outputFormat: 'Matlab' }, 'a.mat'],
])('%s with %o is offered as %s', async (name, settings, suggestedName) => {
  const { converter, statuses } = setUp([profileRecord()], name)
  await converter.loadFileMeta()
  converter.setConfig(settings)
  // A dialog closed without a choice: convert() returns before it starts a worker.
  vi.mocked(chooseFileToSave).mockResolvedValue(undefined)
  await converter.convert()
  expect(chooseFileToSave).toHaveBeenCalledWith(expect.objectContaining({ suggestedName }))
  expect(statuses).not.toContain('Converting Data')
})

// Nothing was scanned here, so the refusal also has to come before the check for readiness.
test('raw echoes are refused for tables before anything is asked', async () => {
  const { converter, errors } = setUp([profileRecord()])
  converter.setConfig({ validDatasetIds: [38, 36] })
  await converter.convert()
  expect(errors).toEqual(['Unsupported Output Format: Raw Echosounder conversion only possible with Matlab.'])
  expect(chooseFileToSave).not.toHaveBeenCalled()
})

// The promise of convert() must not reject: the failure goes to the callbacks, with the dialog's
// own message as the cause.
test('tells why no file could be chosen', async () => {
  const { converter, statuses, errors } = setUp([profileRecord()])
  await converter.loadFileMeta()
  vi.mocked(chooseFileToSave).mockRejectedValue(new Error('No file dialog can be shown'))
  await converter.convert()
  expect([statuses.at(-1), ...errors]).toEqual(['Operation Failed', 'Conversion Error: No file dialog can be shown'])
})

describe('a conversion whose worker has begun its file', () => {
  async function begin(settings: Partial<ConversionConfig> = {}) {
    const worker = { postMessage: vi.fn<(message: PageMessage) => void>(), terminate: vi.fn() }
    // An ordinary function, because an arrow function can't be called with "new". As it returns an
    // object, "new Worker" yields this very one, on which the job then sets its handlers.
    vi.stubGlobal('Worker', function () {
      return worker
    })
    const { file, output } = createTestOutput()
    vi.mocked(chooseFileToSave).mockResolvedValue(output as SaveTarget)
    const { converter, statuses, errors } = setUp([profileRecord(), bottomTrack])
    await converter.loadFileMeta()
    converter.setConfig({ validDatasetIds: [38], ...settings })
    const converting = converter.convert()
    await vi.waitFor(() => expect(worker.postMessage).toHaveBeenCalled())
    // The first message is the start message, and its port is the worker's end of the output.
    const writer = await connectOutput(worker.postMessage.mock.calls[0][0].data?.output as MessagePort)
    const events = worker as unknown as { onmessage(event: object): void; onerror(event: object): void }
    // Call it only after the event that ends the job, since it waits for the whole conversion.
    const getEnd = async () => {
      await converting
      expect(worker.terminate).toHaveBeenCalled()
      return [statuses.at(-1), file.end, ...errors]
    }
    return { converter, writer, events, getEnd }
  }

  test('fails when the worker breaks down', async () => {
    const { events, getEnd } = await begin()
    events.onerror({ message: 'Out of memory', preventDefault() {} })
    expect(await getEnd()).toEqual(['Operation Failed', 'dropped', 'Conversion Error: Out of memory'])
  })

  // The mocked worker ignores the cancel message, so the job ends by its own timer of 1000 ms. The
  // timers must be faked before cancel() sets it.
  test('is cancelled even when the worker does not listen', async () => {
    const { converter, getEnd } = await begin()
    vi.useFakeTimers({ toFake: ['setTimeout'] })
    converter.cancel()
    vi.advanceTimersByTime(1000)
    expect(await getEnd()).toEqual(['Canceled', 'dropped'])
  })

  // The file was closed first, so output.end() turns the "canceled" of the worker into "done".
  test('is done when the cancel came after the file was saved', async () => {
    const { writer, events, getEnd } = await begin()
    await writer.close()
    events.onmessage({ data: { type: 'state', data: ConversionState.canceled } })
    expect(await getEnd()).toEqual(['Done', 'closed'])
  })

  // These messages only fill in the shortfall and must precede "done", after which the job stops
  // listening.
  test.each([
    ['values that had no place', { type: 'trimmed', data: 3 }, /^Incomplete Export: .* 3 data packages/],
    ['a file without data', { type: 'empty' }, /^Empty Export/],
  ])('tells of %s', async (_, message, notice) => {
    const { writer, events, getEnd } = await begin()
    await writer.close()
    events.onmessage({ data: message })
    events.onmessage({ data: { type: 'state', data: ConversionState.done } })
    expect(await getEnd()).toEqual(['Done', 'closed', expect.stringMatching(notice)])
  })

  // Id 27 alone leaves no values at all, hence "Empty"; beside id 38 the file merely lacks some.
  // At level "all" the values are exported and no notice is due.
  test.each<[Partial<ConversionConfig>, RegExp[]]>([
    [{ validDatasetIds: [27] }, [/^Empty Export: .* only the times .* Bottom Track.* Full/]],
    [{ validDatasetIds: [27, 38] }, [/^Incomplete Export: .* Bottom Track\./]],
    [{ validDatasetIds: [27], level: ExportLevel.all }, []],
  ])('tells of records that have only their times: %o', async (settings, notices) => {
    const { writer, events, getEnd } = await begin(settings)
    await writer.close()
    events.onmessage({ data: { type: 'state', data: ConversionState.done } })
    expect(await getEnd()).toEqual(['Done', 'closed', ...notices.map(notice => expect.stringMatching(notice))])
  })
})

describe('the panel', () => {
  const series: PressurePoint[] = [
    [minute(10), 1],
    [minute(30), 2],
  ]

  // Minutes 10 to 20 are half of the series' span, which brings the 400 MB under the limit;
  // without a series the range doesn't help. The last two differ in kind: with the units file one
  // dataset makes a zip, without it a plain CSV.
  test.each<[Partial<ConversionConfig>, PressurePoint[], boolean]>([
    [{ outputFormat: 'Matlab' }, series, true],
    [{ outputFormat: 'Matlab', dateRange: [minute(10), minute(20)] }, series, false],
    [{ outputFormat: 'Matlab', dateRange: [minute(10), minute(20)] }, [], true],
    [{ includeUnitsFile: true }, series, true],
    [{ includeUnitsFile: false }, series, false],
  ])('limits 400 MB with %o', (settings, pressures, isTooLarge) => {
    expect(exceedsSizeLimit({ ...defaultConversionConfig, validDatasetIds: [38], ...settings }, 400, pressures)).toBe(
      isTooLarge,
    )
  })

  // The series begins at minute 10, so a NaN point is put at minute 0; it already ends with the
  // records at 30, so nothing is added there. An empty series gets both ends.
  test('stretches the pressure series over all records', () => {
    expect(padPressureSeries(series, [minute(0), minute(30)])).toEqual([[minute(0), NaN], ...series])
    const bare = [
      [minute(0), NaN],
      [minute(30), NaN],
    ]
    expect(padPressureSeries([], [minute(0), minute(30)])).toEqual(bare)
  })
})
