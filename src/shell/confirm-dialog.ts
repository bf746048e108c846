import { Dialog } from 'quasar'

/** Asks before something that can't be undone; true only when the user pressed the OK button. */
export function confirmDialog(title: string, message: string, okLabel: string, cancelLabel: string): Promise<boolean> {
  return new Promise(resolve => {
    Dialog.create({
      title,
      message,
      ok: { label: okLabel, color: 'secondary', unelevated: true, noCaps: true },
      cancel: { label: cancelLabel, color: 'primary', outline: true, noCaps: true },
      // The safe answer is the one that a hasty Enter gives.
      focus: 'cancel',
    })
      .onOk(() => resolve(true))
      // Also after OK, when the promise is already settled.
      .onDismiss(() => resolve(false))
  })
}
