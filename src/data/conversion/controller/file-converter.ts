import { downsampleEvenly } from '@/base/lists'
import { chooseOutputFile, fileStem, lettersOnly } from '@/data/conversion/output-file'
import {
  ConversionState,
  defaultConversionConfig,
  defaultSensorConfig,
  RAW_ECHOSOUNDER_IDS,
  STRING_DATA_ID,
  type ConversionConfig,
  type OutputFormat,
  type SentConversionConfig,
} from '@/data/workers/conversion-config'
import { concatFileStreams } from '@/data/workers/input-files'
import { ExportLevel } from '@/records/export-level'
import { visitDatasets } from '@/records/lookup'
import type { SensorConfigTree } from '@/records/orvex/sensor-config'
import { startConversionJob, type ConversionJob, type Shortfall } from './conversion-job'
import {
  createDatasetInventory,
  type DatasetInventory,
  type DatasetSummary,
  type PressurePoint,
} from './dataset-inventory'
import { createStatusReporter, type StatusCallbacks } from './status-reporter'

interface FileConverterOptions extends Partial<ConversionConfig>, StatusCallbacks {
  onReadyChange?: (isReady: boolean) => void
  onLoadedChange?: (isLoaded: boolean) => void
  /** `cause` is the failure behind a text that doesn't name it. */
  onErrorMessage?: (title: string, text: string, cause?: unknown) => void
  /** The file is in its place and lacks nothing. */
  onSaved?: (fileName: string) => void
}

/** What a scan found. */
export interface FileMeta {
  content: DatasetSummary[]
  stringData: string
  sensorConfig: SensorConfigTree
  /** Empty, or the first and the last time. */
  range: Date[]
  pressureData: PressurePoint[]
}

/**
 * From chosen files to a converted one. It shows nothing itself: all news goes to the callbacks.
 *
 *     converter.setFiles(files)
 *     const { content } = await converter.loadFileMeta()
 *     converter.setConfig({ validDatasetIds: content.map(summary => summary.value) })
 *     await converter.convert()
 */
interface FileConverter {
  setConfig(settings: Partial<ConversionConfig>): void
  getCfg(): Readonly<ConversionConfig>
  /** Voids the last scan, and ends one that runs. */
  setFiles(files: readonly File[]): void
  /** Empty when the scan finds nothing, fails or is cancelled. */
  loadFileMeta(): Promise<FileMeta>
  /** Asks where to save, under that title; completes when the conversion has ended, in whatever way. */
  convert(dialogTitle?: string): Promise<void>
  /** The conversion or the scan, whichever runs. */
  cancel(): void
}

interface Scan {
  inventory: DatasetInventory
  /** Of no record; 0 when they are no more than a sound recording may have. */
  strayBytes: number
}

const pressurePreviewLength = 1000
/** Such as the noise of a break in a recorded stream. */
const harmlessStrayBytes = 1024

export const emptyFileMeta = (): FileMeta => ({
  content: [],
  stringData: '',
  sensorConfig: defaultSensorConfig,
  range: [],
  pressureData: [],
})

/** Several tables, the units among them, go into a zip archive. */
export function outputKindOf({
  outputFormat,
  validDatasetIds,
  includeUnitsFile,
}: Pick<ConversionConfig, 'outputFormat' | 'validDatasetIds' | 'includeUnitsFile'>): OutputFormat {
  const outputFileCount = validDatasetIds.length + (includeUnitsFile ? 1 : 0)
  return outputFormat === 'CSV' && outputFileCount > 1 ? 'Zip' : outputFormat
}

export function createFileConverter(options: FileConverterOptions = {}): FileConverter {
  const cfg: ConversionConfig = { ...defaultConversionConfig, ...options }
  const { reportState, reportProgress } = createStatusReporter(options)
  const reportError = options.onErrorMessage ?? (() => {})
  let files: File[] = []
  /** Of the present files, once they are scanned and hold something. */
  let scanned: DatasetInventory | undefined
  let isReady = false
  let isConverting = false
  let scan: AbortController | undefined
  let job: ConversionJob | undefined

  function updateReady(): void {
    const wasReady = isReady
    isReady = scanned !== undefined && cfg.validDatasetIds.length > 0
    if (isReady !== wasReady) options.onReadyChange?.(isReady)
  }

  function setScanned(inventory: DatasetInventory | undefined): void {
    scanned = inventory
    options.onLoadedChange?.(inventory !== undefined)
    updateReady()
  }

  async function loadFileMeta(): Promise<FileMeta> {
    if (files.length === 0) throw new Error('No file set')
    reportState(ConversionState.loading)
    const abortController = (scan = new AbortController())
    try {
      const meta = acceptScan(await scanFiles(abortController))
      reportState(ConversionState.done)
      return meta
    } catch (failure) {
      const { aborted } = abortController.signal
      if (!aborted) console.error('Error loading file:', failure)
      // The state is that of a newer scan, if there is one.
      if (scan === abortController) reportState(aborted ? ConversionState.canceled : ConversionState.failed)
      return emptyFileMeta()
    }
  }

  async function scanFiles(abortController: AbortController): Promise<Scan> {
    const inventory = createDatasetInventory()
    const { stream, size } = concatFileStreams(files)
    let [recordBytes, longestRecord, textBytes] = [0, 0, 0]
    const onSkipped = (bytes: Uint8Array) => (textBytes += countText(bytes))
    const readOptions = { size, abortController, invalidAction: 'log', onSkipped } as const
    const reading = visitDatasets(stream, readOptions, ({ dataset, bytesRead }) => {
      if (dataset.id !== STRING_DATA_ID) longestRecord = Math.max(longestRecord, bytesRead - recordBytes)
      recordBytes = bytesRead
      if (!cfg.ignoreDatasetIds.includes(dataset.id)) inventory.addDataset(dataset)
    })
    for await (const progress of reading) reportProgress(progress)
    reportProgress(1)
    // A sound recording may begin and end in the middle of a record, and hold any amount of replies and telemetry lines.
    const strayBytes = size - recordBytes
    const isSound = strayBytes - textBytes <= 2 * longestRecord + harmlessStrayBytes
    return { inventory, strayBytes: isSound ? 0 : strayBytes }
  }

  function acceptScan({ inventory, strayBytes }: Scan): FileMeta {
    const { content, stringData, sensorConfig, range } = inventory
    if (content.length === 0) {
      reportError('No Content', 'No valid data packages found in the file, please check the file.')
      return emptyFileMeta()
    }
    setScanned(inventory)
    const invalidCount = content.reduce((sum, { nInvalid }) => sum + nInvalid, 0)
    const damages = [
      invalidCount > 0 && `${invalidCount} invalid data packages found, these will be skipped during conversion.`,
      strayBytes > 0 &&
        `${strayBytes} bytes belong to no data package and will be skipped: measurements may be missing there.`,
    ].filter(text => text !== false)
    if (damages.length > 0) reportError('Invalid Data', damages.join(' '))
    return {
      content,
      stringData,
      sensorConfig,
      range,
      pressureData: downsampleEvenly(inventory.pressureData, pressurePreviewLength),
    }
  }

  async function convert(dialogTitle?: string): Promise<void> {
    if (files.length === 0) throw new Error('No file set')
    if (cfg.outputFormat !== 'Matlab' && cfg.validDatasetIds.some(id => RAW_ECHOSOUNDER_IDS.includes(id))) {
      return reportError('Unsupported Output Format', 'Raw Echosounder conversion only possible with Matlab.')
    }
    // The page stays in reach while the dialog is open: the job is the one that the dialog was opened for.
    const kind = outputKindOf(cfg)
    const sentCfg = JSON.parse(JSON.stringify(cfg)) as SentConversionConfig
    const inventory = scanned
    const target = await chooseOutputFile(getOutputStem(), kind, dialogTitle).catch(failure => {
      console.error('Error getting output file:', failure)
      reportError('Conversion Error', 'The file to save could not be chosen', failure)
      reportState(ConversionState.failed)
    })
    if (!target) return
    if (!isReady || !inventory || inventory !== scanned) throw new Error('Not ready')

    const listener = { onProgress: reportProgress, onSaving: () => reportState(ConversionState.saving) }
    const inputs = files
    job = startConversionJob(
      kind,
      { files: inputs, cfg: sentCfg, sensorConfig: inventory.sensorConfig },
      target,
      listener,
    )
    reportState(ConversionState.converting)
    const result = await job.result
    if (result.state === ConversionState.failed) result.error = (await findUnreadable(inputs)) ?? result.error
    job = undefined
    if (result.state === ConversionState.done) reportSaved(target.name, result.shortfall, sentCfg, inventory)
    else if (result.state === ConversionState.failed) reportFailed(result.error)
    reportState(result.state)
  }

  function getOutputStem(): string {
    const stem = fileStem(files[0].name)
    const only = cfg.validDatasetIds.length === 1 ? scanned?.datasets.get(cfg.validDatasetIds[0]) : undefined
    return only ? `${stem}_${lettersOnly(only.label)}` : stem
  }

  function reportFailed(error: unknown): void {
    console.error(error)
    reportError('Conversion Error', 'There was an error during conversion, please contact support', error)
  }

  function reportSaved(
    fileName: string,
    { isEmpty, trimmedCount }: Shortfall,
    { level, validDatasetIds }: SentConversionConfig,
    { datasets }: DatasetInventory,
  ): void {
    if (isEmpty) {
      return reportError(
        'Empty Export',
        'The file was saved, but it holds no data: the chosen datasets have no valid data packages in the chosen range.',
      )
    }
    const bareLabels = validDatasetIds.flatMap(id => {
      const summary = datasets.get(id)
      return level === ExportLevel.basic && summary?.isBareAtBasic ? [summary.label] : []
    })
    const gaps = [
      bareLabels.length > 0 &&
        `it has only the times of these datasets: ${bareLabels.join(', ')}. To get their values, set the export level to Full.`,
      trimmedCount > 0 &&
        `${trimmedCount} data packages have values that the first of their type lack, such as more cells, other axes or another sensor. These values were left out. To get them, export a range that begins with such a package.`,
    ].filter(text => text !== false)
    if (gaps.length === 0) return options.onSaved?.(fileName)
    const isBare = bareLabels.length === validDatasetIds.length
    reportError(isBare ? 'Empty Export' : 'Incomplete Export', `The file was saved, but ${gaps.join(' ')}`)
  }

  return {
    setConfig(settings) {
      Object.assign(cfg, settings)
      updateReady()
    },
    getCfg: () => cfg,
    setFiles(newFiles) {
      scan?.abort()
      // A list of its own: a reactive one can't be sent to a worker.
      files = [...newFiles]
      setScanned(undefined)
    },
    loadFileMeta,
    async convert(dialogTitle) {
      if (isConverting) return
      isConverting = true
      await convert(dialogTitle).finally(() => (isConverting = false))
    },
    cancel: () => (job ? job.cancel() : scan?.abort()),
  }
}

/** Printable ASCII and line ends. */
function countText(bytes: Uint8Array): number {
  let count = 0
  for (const byte of bytes) if ((byte >= 0x20 && byte < 0x7f) || byte === 0x0a || byte === 0x0d) count++
  return count
}

/** The stream of a file that was moved or changed, or whose drive was pulled, fails with a mere "network error". */
async function findUnreadable(files: readonly File[]): Promise<Error | undefined> {
  for (const file of files) {
    try {
      await file.slice(0, 1).arrayBuffer()
    } catch (cause) {
      return new Error(`"${file.name}" was moved or changed since it was chosen: choose it again`, { cause })
    }
  }
  return undefined
}
