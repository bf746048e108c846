import { Dialog } from 'quasar'
import type { Component } from 'vue'

/** `() => import('./SomeDialog.vue')` */
export type DialogLoader = () => Promise<{ default: Component }>

/** Loads a dialog and then opens it: the dialog service calls its `show` at once, which an async component lacks. */
export async function openDialog(load: DialogLoader, componentProps?: object): Promise<void> {
  Dialog.create({ component: (await load()).default, componentProps })
}
