import { Dialog } from 'quasar'

/** Completes when the user has pressed OK; nothing else closes it, not even a change of page. */
export function tell(title: string, message: string): Promise<void> {
  const ok = { color: 'secondary', unelevated: true, noCaps: true }
  return new Promise(resolve => {
    Dialog.create({ title, message, ok, persistent: true, noRouteDismiss: true }).onDismiss(() => resolve())
  })
}
