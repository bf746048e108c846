import { sleep } from '@/base/timing'

interface CloseSteps {
  /** Left out where an open link ends with the window. */
  disconnect?: () => Promise<void>
  logUnmountApp: () => Promise<void>
  close: () => void
}

/** Time for the instrument to take in the end of the link. */
const disconnectPauseMs = 1000

/**
 * Gives the handler of a close button. A failed step leaves the window open, and the next click starts anew; a click
 * while the steps run is ignored.
 */
export function createCloser(getSteps: () => CloseSteps, mayClose = async () => true): () => Promise<void> {
  let isClosing = false
  return async () => {
    if (isClosing) return
    isClosing = true
    try {
      if (!(await mayClose())) return
      const { disconnect, logUnmountApp, close } = getSteps()
      if (disconnect) {
        await disconnect()
        await sleep(disconnectPauseMs)
      }
      await logUnmountApp()
      close()
    } finally {
      isClosing = false
    }
  }
}
