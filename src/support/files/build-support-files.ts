import { strToU8, zipSync } from 'fflate'
import type { Ref } from 'vue'
import { pad } from '@/base/bytes'
import { formatUtcDate } from '@/base/dates'
import { messageOf } from '@/base/failures'
import type { FamilyId } from '@/commands/types'
import { writeWholeFile } from '@/engine/files/file-access'
import { chooseFileToSave, type SaveTarget } from '@/engine/files/save-file'
import { maskPasswords } from '@/engine/masking'
import { commandLineTool, LogMap, logger } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { isConnectedRealInstrument, type Instrument } from '@/instruments/objects/class-lookup'
import { formatInstrumentLog, getLogDisplayName } from '@/instruments/objects/read-outs'
import { describeSettings, findLogObstacle, readLogItems } from './connected-instrument'

/** Contents by file name, in the order of adding. */
type Archive = Record<string, Uint8Array>

export const bundleFailure = 'Failed to download and zip all log entries'

const datedLogs = ['DEPLOYMENT', 'INST4321', 'SYS']
const logIdsByType: Partial<Record<FamilyId, string[]>> = {
  ondrel2: datedLogs,
  welm2: datedLogs,
  horizontalProfiler2D: datedLogs,
  pellix2: ['NVM', 'RAM'],
}

/**
 * Saves one zip file with all that helps in a support case. `progress` counts the instrument's logs; `cancelled` is set
 * when the user chose no file. A log that can't be read is reported and left out, any other failure ends the run.
 */
export async function buildSupportFiles(
  instrument: Instrument | undefined,
  progress: Ref<number>,
  cancelled: Ref<boolean>,
  softwareVersion: string,
): Promise<void> {
  progress.value = 0
  const withInstrument = isConnectedRealInstrument(instrument)
  const target = await chooseSupportFilesTarget(withInstrument, instrument, cancelled)
  if (!target || cancelled.value) return

  const archive: Archive = {}
  if (withInstrument) {
    // The preview has said which are left out.
    const logIds = findLogObstacle(instrument) ? [] : logIdsByType[instrument.type]
    await addInstrumentLogs(instrument, progress, archive, logIds ?? [])
    const { firmware, hardware, config } = describeSettings(instrument)
    archive['InstrumentSettings.json'] = toJson({ software: softwareVersion, firmware, hardware, config })
  }
  archive['SoftwareLogs.json'] = toJson((await logger.getFrom?.({ fromIndex: 0, size: Number.MAX_SAFE_INTEGER })) ?? [])
  archive['CommandLog.json'] = toJson(commandLineTool.history)
  await writeWholeFile(target, zipSync(archive, { level: 0 }))
}

export async function chooseSupportFilesTarget(
  withInstrument: boolean,
  instrument: Instrument | undefined,
  cancelled: Ref<boolean>,
): Promise<SaveTarget | undefined> {
  const subject = withInstrument && instrument ? `${instrument.id} SN${pad(instrument.serialNumber, 6)}` : 'offline'
  const target = await chooseFileToSave({
    title: 'Get support file',
    suggestedName: `Diagnostics ${subject} ${formatUtcDate(new Date(), 'compact')}.zip`,
    types: [{ description: 'Data Files', extensions: ['zip'] }],
    // Without a word the button would seem to do nothing.
  }).catch(failure => void reportFailure(failure, LogMap.GENERIC_ERROR, bundleFailure))
  if (!target) cancelled.value = true
  return target
}

export async function addInstrumentLogs(
  instrument: Instrument,
  progress: Ref<number>,
  archive: Archive,
  logIds: readonly string[],
): Promise<void> {
  for (const logId of logIds) {
    try {
      const text = formatInstrumentLog(await readLogItems(instrument, logId))
      archive[`${getLogDisplayName(logId)} Log.log`] = strToU8(maskPasswords(text))
      progress.value++
    } catch (failure) {
      reportFailure(failure, LogMap.SAVE_ZIP_ERROR, `Error while downloading log: ${logId}. ${messageOf(failure)}`)
    }
  }
}

/** The log's database takes more than JSON does, and one such record must not cost every file of the next 30 days. */
function toJson(content: unknown): Uint8Array {
  const parents: unknown[] = []
  function replace(this: unknown, _: string, value: unknown): unknown {
    if (value instanceof Error || typeof value === 'bigint') return maskPasswords(String(value))
    if (typeof value !== 'object' || value === null) return value
    parents.length = parents.indexOf(this) + 1
    if (parents.includes(value)) return '…'
    parents.push(value)
    return value
  }
  return strToU8(JSON.stringify(content, replace))
}
