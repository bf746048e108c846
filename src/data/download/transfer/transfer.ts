import type { Ref } from 'vue'

/** What the caller of a transfer owns, and through which it follows and ends it. */
export interface Transfer {
  /** Bytes received so far. */
  progress: Ref<number>
  /** Looked at between chunks and steps. */
  isCanceled: Readonly<Ref<boolean>>
}

export function failIfCanceled({ isCanceled }: Transfer): void {
  if (isCanceled.value) throw new Error('Download canceled by user')
}
