import { Dialog } from 'quasar'
import type { Component } from 'vue'

export interface UpdateNotice {
  isFirmware: boolean
  /** Nothing to download: only the message counts. */
  isLatest: boolean
  message: string
  /** Shown as it is. */
  version?: string
  info?: string
  url?: string
}

let UpdateDialog: Component | undefined

/** The dialog that also downloads the update stands above the instruments; whoever has it hands it over at the start. */
export function setUpdateDialog(dialog: Component | undefined): void {
  UpdateDialog = dialog
}

export function openUpdateDialog(notice: UpdateNotice): void {
  if (UpdateDialog) {
    Dialog.create({ component: UpdateDialog, componentProps: notice })
    return
  }
  const { isLatest, message, version, info, url } = notice
  const title = isLatest ? undefined : 'A new version is available'
  const text = isLatest ? message : [version, info, url].filter(Boolean).join('\n')
  // Without a colour the toolkit writes the button in amber on the dark theme.
  Dialog.create({ title, message: text, color: 'primary', style: 'white-space: pre-line' })
}
