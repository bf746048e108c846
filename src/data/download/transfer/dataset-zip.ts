import { zipSync } from 'fflate'
import { concatBytes, pad } from '@/base/bytes'
import { formatUtcDate } from '@/base/dates'
import { writeWholeFile } from '@/engine/files/file-access'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { formatInstrumentLog, getLogDisplayName, type InstrumentLogItem } from '@/instruments/objects/read-outs'
import type { DownloadFileGroup } from '../recorder-files'
import { openZipWriter, type DownloadTarget } from './download-target'
import { readFileChunks } from './serial-download'
import { failIfCanceled, runUnlessCanceled, type Transfer } from './transfer'

type Entries = Record<string, Uint8Array>

const commonLogs = ['DEPLOYMENT', 'INST4321', 'SYS']
const pellixLogs = ['NVM', 'RAM']

/** Saves a dataset's files and the instrument's logs as one archive. Only a log may be missing from it. */
export async function downloadDatasetZip(
  instrument: OrvexInstrument,
  group: DownloadFileGroup,
  transfer: Transfer,
  target?: DownloadTarget,
): Promise<void> {
  transfer.progress.value = 0
  const files = await readMembers(instrument, group, transfer)
  const logs = await readLogs(instrument, transfer)
  failIfCanceled(transfer)
  try {
    // Stored as they are: recordings hardly shrink, and the window would stand still meanwhile.
    const archive = zipSync({ ...files, ...logs }, { level: 0 })
    await writeWholeFile({ createWritable: () => openZipWriter(group, target) }, archive)
  } catch (failure) {
    reportFailure(failure, LogMap.SAVE_ZIP_ERROR, 'Error while saving zip bundle')
    throw failure
  }
}

async function readMembers(instrument: OrvexInstrument, { files }: DownloadFileGroup, transfer: Transfer) {
  const entries: Entries = {}
  for (const file of files) {
    try {
      entries[file.fullFilename] = concatBytes(await readFileChunks(instrument, file, transfer))
    } catch (failure) {
      failIfCanceled(transfer)
      reportFailure(failure, LogMap.FILE_DOWNLOAD_ERROR, `Error while downloading file ${file.fullFilename}`)
      throw failure
    }
  }
  return entries
}

async function readLogs(instrument: OrvexInstrument, transfer: Transfer) {
  const entries: Entries = {}
  const folder = `${instrument.id} SN${pad(instrument.serialNumber, 6)} ${formatUtcDate(new Date(), 'compact')}`
  for (const name of instrument.type === 'pellix2' ? [...commonLogs, ...pellixLogs] : commonLogs) {
    try {
      const log = await runUnlessCanceled(transfer, () => instrument.readLog(name))
      const text = formatInstrumentLog(log as InstrumentLogItem[])
      entries[`${folder}/${getLogDisplayName(name)}.log`] = new TextEncoder().encode(text)
    } catch (failure) {
      failIfCanceled(transfer)
      reportFailure(failure, LogMap.LOG_DOWNLOAD_ERROR, `Error while downloading log: ${name}`)
    }
  }
  return entries
}
