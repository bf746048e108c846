import { createBlobReader } from '@/base/blob-reader'
import { concatBytes } from '@/base/bytes'
import { sleep } from '@/base/timing'
import type { FileWriter } from '@/engine/files/file-access'
import { RecordFramer, recordHeaderAt, type TakeRecord } from '@/records/framing'
import type { DataRecord } from '@/records/kit'
import { createDataset, readFileSlice } from '@/records/lookup'
import type { SensorConfigTree } from '@/records/orvex/sensor-config'
import { StringData } from '@/records/orvex/string-data'
import { findCompensation, type CompensationEntry } from './compensation'
import { buildMarkerTexts } from './markers'
import { noBugs, type RecordingBugs } from './recording-bugs'
import { buildStringDataRecord, repairStringDataRecord } from './string-record'
import { isRepairable, repairDataRecord } from './velocity-record'

export const REPAIR_CHUNK_SIZE = 4 * 1024 * 1024
/** A whole chunk in one go would stop the window for half a second. */
const bytesPerTurn = 256 * 1024

const damagedConfiguration = 'The configuration in this recording is damaged, and the repair needs its values'

export interface RepairJob {
  input: Blob
  /** Neither closed nor dropped here. */
  output: Pick<FileWriter, 'write'>
  bugs: RecordingBugs
  /** Needed for the temperature fault only. */
  compensationList?: readonly CompensationEntry[]
  signal?: AbortSignal
  /** From 0 to 1. */
  onProgress?(fraction: number): void
}

/**
 * Writes the recording's records, repaired where the faults touch them; what stands between records is left out. Gives
 * the number of repaired records.
 */
export async function repairRecording(job: RepairJob): Promise<number> {
  const { input, output, signal, onProgress } = job
  const file = createBlobReader(input)
  const framer = new RecordFramer()
  const repairer = createRepairer(job)
  const batch: Uint8Array[] = []
  const flush = () => output.write(concatBytes(batch.splice(0)))
  const take: TakeRecord = ({ id, version, header_size: headerSize }, bytes) => {
    const record = createDataset(id, version, bytes)
    // With fresh checksums a damaged record would pass for data.
    if (record.checkSumOk) batch.push(...repairer.repair(record))
    else batch.push(bytes.slice(0, findNextHeader(bytes, headerSize)), ...repairer.followDamaged(record))
    return record.checkSumOk
  }

  for (let position = 0; position < file.size; position += REPAIR_CHUNK_SIZE) {
    const chunk = await readFileSlice(file, position, REPAIR_CHUNK_SIZE, signal)
    // A file that shrinks while it is read may give less without an error.
    if (chunk.length < Math.min(REPAIR_CHUNK_SIZE, file.size - position)) {
      throw new Error('The file could not be read to its end')
    }
    for (let offset = 0; offset < chunk.length; offset += bytesPerTurn) {
      framer.append(chunk.subarray(offset, offset + bytesPerTurn), take)
      await sleep(0)
      signal?.throwIfAborted()
    }
    await flush()
    onProgress?.(Math.min((position + REPAIR_CHUNK_SIZE) / file.size, 1))
  }
  framer.finish(take)
  await flush()
  signal?.throwIfAborted()
  return repairer.count
}

/** `repair` gives what takes the place of a sound record, `followDamaged` what is to stand behind a damaged one. */
function createRepairer({ bugs: found, compensationList = [] }: RepairJob) {
  // The z-cell repair leaves the compass alone, so neither the configuration nor a marker may claim more.
  const bugs = found.hasZCellBug ? { ...noBugs, hasBug: true, hasZCellBug: true } : found
  const markers = buildMarkerTexts(bugs)
  let tree: SensorConfigTree | undefined
  let isConfigurationDamaged = false
  let compensation: CompensationEntry | undefined
  const takeMarks = (template: StringData) => markers.splice(0).map(text => buildStringDataRecord(template, text))

  const repairer = {
    count: 0,
    repair(record: DataRecord): Uint8Array[] {
      if (record instanceof StringData) {
        // Comments, positions and the markers of earlier repairs end no configuration.
        tree = record.sensorConfigTree ?? tree
        return [repairStringDataRecord(record, bugs), ...takeMarks(record)]
      }
      if (!isRepairable(record)) return [record.rawHeader, record.rawData]
      if (!tree) throw new Error(isConfigurationDamaged ? damagedConfiguration : 'StringData not found')
      if (bugs.hasFWMagTempBug) compensation ??= findCompensation(compensationList, record.serialNumber)
      repairer.count++
      return [repairDataRecord(record, tree, bugs, compensation)]
    },
    followDamaged(record: DataRecord): Uint8Array[] {
      if (tree || !(record instanceof StringData) || !record.sensorConfigTree) return []
      isConfigurationDamaged = true
      // The compass repairs would reckon with its numbers; that of the z-cell takes none of them.
      if (!bugs.hasZCellBug) return []
      tree = record.sensorConfigTree
      return takeMarks(record)
    },
  }
  return repairer
}

/**
 * Where a damaged record really ends. One that was cut off seems to hold the next ones, which must not get into the
 * copy a second time, and unrepaired.
 */
function findNextHeader(bytes: Uint8Array, from: number): number {
  let offset = from
  while (offset < bytes.length && !recordHeaderAt(bytes, offset)) offset++
  return offset
}
