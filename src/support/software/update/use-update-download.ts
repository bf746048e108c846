import { ref } from 'vue'
import { concatBytes } from '@/base/bytes'
import { writeWholeFile } from '@/engine/files/file-access'
import { chooseFileToSave } from '@/engine/files/save-file'
import type { Translate } from '@/i18n/messages'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'

type DownloadState = 'offered' | 'choosing' | 'downloading' | 'completed' | 'failed'

/** The dialog can't be closed while it downloads, so a link that falls silent must end by itself. */
const longestSilenceMs = 60_000

/** Fetches an update into a file of the user's choice; that file is written only when all has arrived. */
export function useUpdateDownload(t: Translate) {
  const state = ref<DownloadState>('offered')
  const percentage = ref(0)

  async function download(url: string): Promise<void> {
    try {
      state.value = 'choosing'
      const target = await chooseTarget(new URL(url))
      state.value = target ? 'downloading' : 'offered'
      if (!target) return
      await writeWholeFile(target, await fetchBytes(url, reached => (percentage.value = reached)))
      state.value = 'completed'
    } catch (failure) {
      reportFailure(failure, LogMap.FW_DOWNLOAD_ERROR, t('downloadFailed'))
      state.value = 'failed'
    }
    percentage.value = 100
  }

  function chooseTarget({ pathname }: URL) {
    const suggestedName = pathname.slice(pathname.lastIndexOf('/') + 1)
    const extension = /\.(\w+)$/.exec(suggestedName)?.[1]
    const types = extension ? [{ description: t('firmwareFile'), extensions: [extension] }] : []
    return chooseFileToSave({ title: t('firmwareFile'), suggestedName, types })
  }

  return { state, percentage, download }
}

async function fetchBytes(url: string, onPercentage: (percentage: number) => void): Promise<Uint8Array> {
  const abort = new AbortController()
  const awaitMore = () => setTimeout(() => abort.abort(new Error('The server has stopped sending')), longestSilenceMs)
  let timer = awaitMore()
  try {
    const response = await fetch(url, { signal: abort.signal })
    if (!response.ok || !response.body) throw new Error(`The server answered with status ${response.status}`)
    const total = Number(response.headers.get('Content-Length'))
    const chunks: Uint8Array[] = []
    let loaded = 0
    for await (const chunk of response.body) {
      clearTimeout(timer)
      timer = awaitMore()
      chunks.push(chunk)
      loaded += chunk.length
      // Of a compressed answer the length is less than what arrives.
      if (total > 0) onPercentage(Math.min(100, Math.floor((loaded / total) * 100)))
    }
    return concatBytes(chunks)
  } finally {
    clearTimeout(timer)
  }
}
