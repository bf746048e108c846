// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { QDialog, Quasar } from 'quasar'
import { expect, test } from 'vitest'
import { quasarOptions } from '@/components/quasar'
import { createAppI18n } from '@/i18n/create-i18n'
import ConfirmCommands from './ConfirmCommands.vue'

// The comment line and the 400 line breaks must give no entries, and the block comment inside
// FORMAT must close up without a gap.
test('the question names the lines that will be sent, and not the text that they stand in', async () => {
  const question = mount(ConfirmCommands, {
    props: { commands: `// Bay\nID${'\n'.repeat(400)}FOR/* */MAT` },
    global: { plugins: [[Quasar, quasarOptions], createAppI18n()] },
  })
  // Quasar renders an open dialog outside the mounted wrapper, hence the polling of the whole
  // document.
  question.findComponent(QDialog).vm.show()
  await expect
    .poll(() => Array.from(document.querySelectorAll('li'), line => line.textContent))
    .toEqual(['ID', 'FORMAT'])
})
