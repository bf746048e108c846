/*
 * Follows plans from edited fields to the command texts that an instrument would get, and checks
 * the names of recordings. Snapshots hold the full command list of one plan for each model, while
 * the smaller tables pin single rules: who owns the serial line, which firmware is told the
 * application's version, and how a file is numbered.
 */
import { expect, test } from 'vitest'
import { openPlan, setValues } from '../engine/test-plans'
import { getConfigurationCommands } from './configuration-commands'
import { buildInstrumentConfiguration } from './instrument-configuration'
import { makePlanFileName } from './recorder-files'

async function configure(model: string, values: Record<string, unknown>, firmware?: { dsp: number; dspMinor: number }) {
  const document = (await openPlan(model)).edit(document => setValues(document, values))
  // A fixed version keeps the snapshots the same from one release of the application to the next.
  document.info.swVersion = '1.2'
  const configuration = buildInstrumentConfiguration(document, firmware)
  return getConfigurationCommands(configuration, { type: document.context.instrument.type.value })
}

/**
 * An average interval of 1 reaches the case in which some families send 0. Format 602 has no place
 * for correlations on most families but does on the 2D profiler.
 */
const serialTelemetry = {
  serialOutput: true,
  'average.averageInterval': 1,
  'average.telemetrySettings.enable': true,
  'average.telemetrySettings.serialOutput': true,
  'average.telemetrySettings.fileOutput': false,
  'average.telemetrySettings.dataFormat': 602,
}

test.each<[string, Record<string, unknown>]>([
  ['Z-Cell 1', { ...serialTelemetry, 'instrument.modem.enable': true, 'application.waveProcessing': true }],
  ['Ondrel Current', { 'application.highResolution': true, 'instrument.digitalInput': true }],
  ['Welm1000', { ...serialTelemetry, 'application.waveProcessing': true }],
  ['2D 400', { ...serialTelemetry, 'environment.soundVelocityType': 'Fixed' }],
  ['Veyra500', serialTelemetry],
  ['Pellix Deep', { 'application.echosounder': true }],
])('the commands for a %s', async (model, values) => {
  // The joined lines get a final line break, so that the snapshot ends as a text file does.
  await expect(`${(await configure(model, values)).join('\n')}\n`).toMatchFileSnapshot(`expected-commands/${model}.txt`)
})

const serialBurst = { 'burst.telemetrySettings.enable': true, 'burst.telemetrySettings.serialOutput': true }

// Telemetry that is not sent must not silence the plain records: high resolution drops the
// average's telemetry, and a Welm2 without waves drops the burst's.
test.each([
  ['Ondrel Profiler 2', 'high resolution', { ...serialTelemetry, 'application.highResolution': true }],
  ['Welm1000', 'no waves', { serialOutput: true, ...serialBurst }],
])('a %s with %s leaves the serial line to its records, whatever telemetry is ticked', async (model, _, values) => {
  // The plan is the first key of a configuration, so its command is the first line.
  expect((await configure(model, values))[0]).toMatch(/^SETPLAN,.*,SO=1$/)
})

// The rows lie on both sides of each threshold. 10004.0 passes although its minor number is below
// 9, as that counts only when the major numbers are equal.
test.each([
  ['Ondrel Profiler', 10003, 8, false],
  ['Ondrel Profiler', 10003, 9, true],
  ['Ondrel Profiler', 10004, 0, true],
  ['Welm', 9002, 3, false],
  ['Welm', 9002, 4, true],
])('%s %i.%i is told the version of the application: %s', async (model, dsp, dspMinor, isTold) => {
  expect((await configure(model, {}, { dsp, dspMinor })).includes('SETSWMETA,SWVER="1.2"')).toBe(isTold)
})

// The number is the file count plus one, cut to its last three digits: 999 gives 000 and 1041
// gives 042. Serial numbers are padded to six digits, and longer ones stay whole.
test.each([
  ['Ondrel', 'ondrel2', 1234, 5, 'A001234006_data.odl'],
  ['2D Horizontal Profiler 1 MHz', 'horizontalProfiler2D', 1234567, 999, 'A1234567000_data.odl'],
  ['2D 400', 'horizontalProfiler2D', 1, 1041, 'A000001042_data.orvex'],
  ['Pellix 2', 'pellix2', 300321, 0, 'A300321001_data.plx2'],
])('a %s names its recording', (id, type, serialNumber, fileCount, name) => {
  expect(makePlanFileName({ id, type, serialNumber }, fileCount, 'data')).toBe(name)
})
