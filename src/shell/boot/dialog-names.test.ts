// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { QDialog, Quasar } from 'quasar'
import { expect, test } from 'vitest'
import { h, ref } from 'vue'
import { quasarOptions } from '@/components/quasar'
import { nameDialogs } from './dialog-names'

/**
 * Gives no text while the dialog, its label or the labelled element is absent, so a poll simply
 * tries again.
 */
function readName() {
  const id = document.querySelector('[role="dialog"]')?.getAttribute('aria-labelledby')
  return id && document.getElementById(id)?.textContent
}

test('a dialog is named by its heading before it has the focus, also by a later one', async () => {
  nameDialogs()
  const title = ref('Waiting')
  // The key makes Vue replace the h2 when the title changes. The new one has no id, so the second
  // poll needs the dialog to be labelled anew.
  mount(() => h(QDialog, { modelValue: true, noFocus: true }, () => h('h2', { key: title.value }, title.value)), {
    global: { plugins: [[Quasar, quasarOptions]] },
  })
  await expect.poll(readName).toBe('Waiting')
  title.value = 'Failed'
  await expect.poll(readName).toBe('Failed')
})
