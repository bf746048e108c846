// @vitest-environment happy-dom
import { strFromU8, unzipSync } from 'fflate'
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { chooseFileToSave } from '@/engine/files/save-file'
import { collectNotifications } from '@/instruments/logging/test-notifications'
import type { Instrument } from '@/instruments/objects/class-lookup'
import { buildSupportFiles } from './build-support-files'

vi.mock('@/engine/files/save-file')

/** The texts of the files by name. */
async function build(readiness: string, logEntry: string) {
  setActivePinia(createPinia())
  const write = vi.fn<(content: Uint8Array) => Promise<void>>()
  const writer = { write, close: vi.fn(), abort: vi.fn() }
  vi.mocked(chooseFileToSave).mockResolvedValue({ createWritable: async () => writer } as never)
  // Holds only what the run needs. The settings carry the same password as the log line of the
  // first test, so a leak from either place would show.
  const instrument = {
    type: 'welm2',
    isVirtual: false,
    isConnected: ref(true),
    readiness: ref(readiness),
    config: ref({ ethernet: { password: 's3cret' } }),
    // Answers alike for every log id, so all three dated logs get the same line.
    readLog: async () => [{ entry: logEntry }],
  }
  await buildSupportFiles(instrument as unknown as Instrument, ref(0), ref(false), '1.0')
  // The whole zip file arrives in a single `write`; unpacking gives pairs of name and text in the
  // order in which the files were added.
  return Object.entries(unzipSync(write.mock.lastCall![0])).map(([name, content]) => [name, strFromU8(content)])
}

it('keeps passwords out of logs and settings', async () => {
  const files = await build('ready', 'SETETH,IP="1.2.3.4",PASSWORD="s3cret"')
  // The mask replaces the value together with its quotes and leaves the rest of the line readable.
  expect(files).toContainEqual(['Deployment Log.log', 'SETETH,IP="1.2.3.4",PASSWORD=********'])
  expect(JSON.stringify(files)).not.toContain('s3cret')
})

it('leaves out the logs of a deployed instrument without an error', async () => {
  const told = collectNotifications()
  const files = await build('deployed', '')
  // A deployed instrument gives an obstacle, so the list of log ids is empty: no log is asked for,
  // and thus none fails and is reported. The settings need no command and stay in.
  expect(files.map(([name]) => name)).toEqual(['InstrumentSettings.json', 'SoftwareLogs.json', 'CommandLog.json'])
  expect(told).toEqual([])
})
