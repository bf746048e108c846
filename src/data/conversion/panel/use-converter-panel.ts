import { computed, onScopeDispose, reactive, ref, shallowReactive, shallowRef, watchEffect } from 'vue'
import { createFileConverter, emptyFileMeta } from '@/data/conversion/controller/file-converter'
import { defaultConversionConfig, PreferredCoordinateSystem } from '@/data/workers/conversion-config'
import { logger, LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { reportSuccess } from '@/instruments/logging/report-success'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { exceedsSizeLimit, padPressureSeries } from './panel-rules'

/** Answers whether the files may be scanned; it tells the user itself why not. */
export type FilesChecker = (files: File[]) => Promise<boolean>

interface RunningExport {
  fileName: string
  status: { readonly progress: number; readonly text: string }
  cancel(): void
}

/** Exports whose panel is gone. The next panel shows them, so that they can still be watched and cancelled. */
export const exportsLeftRunning = shallowReactive(new Set<RunningExport>())

/** The state of one converter panel, with the controller that lives as long as it does. */
export function useConverterPanel(checkFiles: FilesChecker) {
  const status = reactive({ progress: 0, text: '', ready: false, working: false, loaded: false })
  /** What the user has chosen. */
  const settings = shallowReactive({ ...defaultConversionConfig })
  const meta = shallowRef(emptyFileMeta())
  const filesValid = ref(true)
  const inputSizeMB = ref(0)
  const error = reactive({ title: '', text: '', detail: '', isOpen: false })
  let choiceCount = 0
  let running: RunningExport | undefined

  const converter = createFileConverter({
    onProgressChange: fraction => (status.progress = fraction),
    onStatusChange: text => (status.text = text),
    onReadyChange: isReady => (status.ready = isReady),
    onWorkingChange: isWorking => (status.working = isWorking),
    onLoadedChange: isLoaded => (status.loaded = isLoaded),
    onErrorMessage(title, text, cause) {
      const detail = cause instanceof Error ? cause.message : ''
      Object.assign(error, { title, text, detail, isOpen: true })
      reportFailure(new Error(detail ? `${text}: ${detail}` : text, { cause }), LogMap.FILE_EXPORT_ERROR, text)
    },
    // The bar says "Done" for a second only, in which the save dialog may still be closing.
    onSaved: fileName => reportSuccess(`The conversion is done and was saved as ${fileName}`, LogMap.FILE_EXPORT_OK),
  })

  const hasContent = computed(() => meta.value.content.length > 0)
  const coordinateTransformAvailable = computed(() =>
    meta.value.content.some(summary => summary.supportCoordinateTransformation),
  )
  const pressureSeries = computed(() => padPressureSeries(meta.value.pressureData, meta.value.range))
  const isTooLarge = computed(() => exceedsSizeLimit(settings, inputSizeMB.value, pressureSeries.value))

  watchEffect(
    () => {
      const { ORIGINAL } = PreferredCoordinateSystem
      const preferredCoordinateSystem = coordinateTransformAvailable.value
        ? settings.preferredCoordinateSystem
        : ORIGINAL
      converter.setConfig({ ...settings, preferredCoordinateSystem })
    },
    { flush: 'sync' },
  )

  // A scan serves nobody once the page is left. A conversion goes on to its file, and its end is notified.
  onScopeDispose(() => {
    if (running && status.working) exportsLeftRunning.add(running)
    else void chooseFiles([])
  })

  async function chooseFiles(files: File[]): Promise<void> {
    const choice = ++choiceCount
    // Also for files that will be refused: Start must never convert others than the field shows.
    converter.setFiles([])
    meta.value = emptyFileMeta()
    settings.dateRange = []
    status.text = ''
    if (files.length === 0) return
    try {
      const isValid = await checkFiles(files)
      if (choice !== choiceCount) return
      filesValid.value = isValid
      if (!isValid) return
      inputSizeMB.value = files.reduce((sum, file) => sum + file.size, 0) / 1e6
      converter.setFiles(files)
      const found = await converter.loadFileMeta()
      if (choice === choiceCount) meta.value = found
    } catch (failure) {
      reportFailure(failure, LogMap.FILE_EXPORT_ERROR, 'Could not set files for conversion')
    }
  }

  async function startExport(dialogTitle: string, files: File[]): Promise<void> {
    if (running) return
    const config = JSON.stringify(converter.getCfg())
    void logger.genericLog(`Converting file: ${config}`, { code: LogMap.FILE_EXPORT_START, copyInsight: false })
    logger.genericInsight('Using feature', {
      name: 'File conversion',
      type: 'NewConverter',
      function: 'startExport',
      config,
      fileCount: files.length,
    })
    running = { fileName: files.map(file => file.name).join(', '), status, cancel: converter.cancel }
    await useRunningWork()
      .run({ name: 'export', needs: 'window', cancel: converter.cancel }, () => converter.convert(dialogTitle))
      .catch(failure => reportFailure(failure, LogMap.FILE_EXPORT_ERROR))
    exportsLeftRunning.delete(running)
    running = undefined
  }

  return {
    status,
    settings,
    meta,
    filesValid,
    error,
    hasContent,
    coordinateTransformAvailable,
    pressureSeries,
    isTooLarge,
    chooseFiles,
    startExport,
    cancel: converter.cancel,
  }
}
