import { Dialog } from 'quasar'
import type { Component } from 'vue'

/** `() => import('./SomeDialog.vue')` */
export type DialogLoader = () => Promise<{ default: Component }>

const shown = new Set<{ component: Component; componentProps: object }>()

/** Loads a dialog and then opens it: the dialog service calls its `show` at once, which an async component lacks. */
export async function openDialog(load: DialogLoader, componentProps: object = {}): Promise<void> {
  const dialog = { component: (await load()).default, componentProps }
  // While it loads nothing covers its button, so a double click asks for it twice.
  for (const other of shown) {
    if (other.component === dialog.component && areAlike(other.componentProps, componentProps)) return
  }
  shown.add(dialog)
  Dialog.create(dialog).onDismiss(() => shown.delete(dialog))
}

function areAlike(one: object, other: object): boolean {
  return Object.keys({ ...one, ...other }).every(name => Reflect.get(one, name) === Reflect.get(other, name))
}
