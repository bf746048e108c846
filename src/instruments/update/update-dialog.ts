import { openDialog, type DialogLoader } from '@/components/open-dialog'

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

let UpdateDialog: DialogLoader

/** The dialog that also downloads the update stands above the instruments; whoever has it hands it over at the start. */
export function setUpdateDialog(dialog: DialogLoader): void {
  UpdateDialog = dialog
}

export function openUpdateDialog(notice: UpdateNotice): void {
  void openDialog(UpdateDialog, notice)
}
