import { Dialog, type QDialogOptions } from 'quasar'

interface ConfirmOptions {
  /** Only its buttons close the dialog. */
  isPersistent?: boolean
  /** Data is lost by OK: the button is red, and the dialog persistent. */
  isDestructive?: boolean
  /** OK is the harmless answer, and has the focus. */
  isOkSafe?: boolean
  /** Takes the question back, which counts as a No. */
  signal?: AbortSignal
}

/**
 * Asks before something that can't be undone; true only when the user pressed the OK button. Without a cancel label that
 * is the only button.
 */
export function confirmDialog(
  title: string,
  message: string,
  okLabel: string,
  cancelLabel: string,
  { isDestructive = false, isPersistent = isDestructive, isOkSafe = !cancelLabel, signal }: ConfirmOptions = {},
): Promise<boolean> {
  return new Promise(resolve => {
    const dialog = Dialog.create({
      title,
      message,
      persistent: isPersistent,
      ok: { label: okLabel, color: isDestructive ? 'negative' : 'secondary', unelevated: true, noCaps: true },
      cancel: cancelLabel !== '' && { label: cancelLabel, color: 'primary', outline: true, noCaps: true },
      // The safe answer is the one that a hasty Enter gives.
      focus: isOkSafe ? 'ok' : 'cancel',
    })
      .onOk(() => resolve(true))
      // Also after OK, when the promise is already settled.
      .onDismiss(() => {
        signal?.removeEventListener('abort', hide)
        resolve(false)
      })
    const hide = () => dialog.hide()
    signal?.addEventListener('abort', hide)
  })
}

/** Opens any dialog; true only when it was closed with OK. */
export function closesWithOk(options: QDialogOptions): Promise<boolean> {
  return new Promise(resolve => {
    Dialog.create(options)
      .onOk(() => resolve(true))
      .onDismiss(() => resolve(false))
  })
}
