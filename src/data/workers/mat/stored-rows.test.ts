import { expect, test } from 'vitest'
import { defaultConversionConfig, defaultSensorConfig } from '@/data/workers/conversion-config'
import { profileRecord, type TestProfile } from '@/data/workers/test-records'
import { CurrentProfileDataV7 } from '@/records/profile/current-profile-data-v7'
import { createMatStructBuilder } from './mat-struct-builder'
import { createMatWriter } from './mat-writer'

let seed = 11
const random = (below: number) => (seed = (seed * 48271) % 0x7fffffff) % below
const row = (sample: () => number, length = 300) => Array.from({ length }, sample)
const small = () => random(200) - 100
const anyOrNone = () => (random(9) === 0 ? -32768 : random(65536) - 32768)

async function write(records: CurrentProfileDataV7[], useStoredRows: boolean): Promise<Buffer> {
  const job = { cfg: defaultConversionConfig, sensorConfig: defaultSensorConfig }
  const builder = createMatStructBuilder(job, useStoredRows)
  records.forEach(builder.addDataset)
  const pieces: Uint8Array[] = []
  const stream = { write: async (piece: Uint8Array) => void pieces.push(piece.slice()) }
  await createMatWriter().writeMatFile(stream, builder.getDataStructs())
  return Buffer.concat(pieces).subarray(128)
}

// Enough values for several pages, and as doubles for more than one piece.
test.each<[string, () => number, number, TestProfile]>([
  ['whole numbers, of a kind for each row', small, 1, {}],
  ['halves with gaps', anyOrNone, 0.5, {}],
  ['a record of another scale among them', small, 0.001, { scale: 0.25 }],
  ['a record with fewer cells among them', small, 1, { velocities: [[1], [2], [3]], quality: [2] }],
  ['a record in other coordinates among them', small, 0.5, { system: 'XYZ' }],
])('blocks kept as stored give the file that decoded ones give: %s', async (_, sample, scale, odd) => {
  const records = Array.from({ length: 250 }, (_, i) => {
    const velocities = [row(sample), row(() => random(256)), row(sample)]
    const profile = { velocities, quality: row(() => random(1024)), scale }
    return new CurrentProfileDataV7(profileRecord(i === 200 ? { ...profile, ...odd } : profile))
  })
  expect((await write(records, true)).equals(await write(records, false))).toBe(true)
})
