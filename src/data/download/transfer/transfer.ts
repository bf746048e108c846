import { watch, type Ref } from 'vue'

/** What the caller of a transfer owns, and through which it follows and ends it. */
export interface Transfer {
  /** Bytes received so far. */
  progress: Ref<number>
  isCanceled: Readonly<Ref<boolean>>
}

export function failIfCanceled({ isCanceled }: Transfer): void {
  if (isCanceled.value) throw canceled()
}

/** A cancel ends the wait, not the step: a command keeps the line until its reply is over, or its time. */
export async function runUnlessCanceled<T>(transfer: Transfer, step: () => Promise<T>): Promise<T> {
  failIfCanceled(transfer)
  let stopWatching: (() => void) | undefined
  return new Promise<T>((resolve, reject) => {
    stopWatching = watch(transfer.isCanceled, () => reject(canceled()), { flush: 'sync' })
    step().then(resolve, reject)
  }).finally(stopWatching)
}

const canceled = () => new Error('Download canceled by user')
