import { defineStore } from 'pinia'
import { computed, reactive, ref, shallowRef } from 'vue'
import { LogMap } from '@/instruments/logging/logger'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { reportFailedRead } from '@/instruments/stores/report-failed-read'
import {
  groupRecorderFiles,
  hideAveragedRaw,
  mainLabelOf,
  type DownloadFileGroup,
  type RecorderFile,
} from './recorder-files'

/** What the page says after a download. */
export interface DownloadMessages {
  /** Empty: nothing to show. */
  message: string
  details: string[]
  color: 'positive' | 'warning' | 'negative'
}

export const emptyDownloadMessages: DownloadMessages = { message: '', details: [], color: 'positive' }

/** The recorder of the connected instrument as it was last listed. */
export const useDownloadDataStore = defineStore('downloadData', () => {
  const fileList = shallowRef<RecorderFile[]>([])
  const datasets = shallowRef<DownloadFileGroup[]>([])
  const downloadMessages = shallowRef(emptyDownloadMessages)
  const hasFiles = ref(false)
  const isReadingFiles = ref(false)
  /** The page must not take a recorder that could not be listed for an empty one. */
  const hasListingFailed = ref(false)
  const isRawDataIncluded = ref(false)
  /** Keys of files, for each listing has new entries for the same ones. */
  const downloaded = reactive(new Set<string>())

  const fileGroupList = computed(() =>
    isRawDataIncluded.value ? datasets.value : datasets.value.map(withoutRawLabels),
  )

  /** Files that the page leaves out and that were not downloaded since the application started. */
  const hiddenCount = computed(() => {
    if (isRawDataIncluded.value) return 0
    const shown = hideAveragedRaw(fileList.value)
    return fileList.value.filter(file => !shown.includes(file) && !downloaded.has(keyOf(file))).length
  })

  const noteDownloaded = (files: readonly RecorderFile[]) => files.forEach(file => downloaded.add(keyOf(file)))

  function updateDownloadMessages(change: Partial<DownloadMessages>): void {
    downloadMessages.value = { ...downloadMessages.value, ...change }
  }

  const clearDownloadMessages = () => updateDownloadMessages({ message: '', details: [] })

  /** Never fails: the user has been told. */
  async function readFiles(): Promise<void> {
    try {
      const instrument = requireRecorder()
      clearDownloadMessages()
      isReadingFiles.value = true
      const listing = (await instrument.listFiles().finally(() => (isReadingFiles.value = false))) as RecorderFile[]
      fileList.value = listing
      hasListingFailed.value = false
      hasFiles.value = listing.length > 0
      datasets.value = groupRecorderFiles(listing, mainLabelOf(instrument.type))
    } catch (failure) {
      hasListingFailed.value = true
      reportFailedRead(failure, LogMap.READ_FILES_ERROR, 'Failed to read files')
    }
  }

  return {
    fileList,
    fileGroupList,
    downloadMessages,
    hasFiles,
    isReadingFiles,
    hasListingFailed,
    isRawDataIncluded,
    hiddenCount,
    noteDownloaded,
    readFiles,
    updateDownloadMessages,
    clearDownloadMessages,
  }
})

function keyOf({ fullFilename, size, modified }: RecorderFile): string {
  return [useInstrumentStore().instrument?.serialNumber, fullFilename, size, Number(modified)].join()
}

/** The labels then tell what a download brings; the dataset keeps all its files. */
function withoutRawLabels(group: DownloadFileGroup): DownloadFileGroup {
  const fetched = hideAveragedRaw(group.files)
  return { ...group, extensions: group.extensions.filter((_, index) => fetched.includes(group.files[index])) }
}

/** The current instrument, if it has a recorder with files. */
export function requireRecorder(): OrvexInstrument {
  const { instrument } = useInstrumentStore()
  if (!instrument) throw new Error('Instrument is not defined')
  if (instrument.isVirtual) throw new Error('Instrument is virtual')
  if (instrument.family === 'TESSEL') throw new Error('Instrument is tessel')
  return instrument
}
