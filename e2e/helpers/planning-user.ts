/*
 * Takes a connected user and adds the steps of the planning page: opening it, filling in fields,
 * answering dialogs and moving on. `plan` comes first, as it leaves an earlier instrument, plugs
 * in and connects the next one and opens the planning page; the other steps act on what that page
 * then shows. Steps that close a dialog wait until it is gone, so that the next step does not meet
 * it.
 */
import type { SimulatorOptions } from '../../simulator/simulator'
import { startConnecting } from './connecting'
import type { ApplicationOptions } from '../harness'

/** A user on the planning page, with one simulated instrument after the other on a serial line. */
export async function startPlanning(options?: ApplicationOptions) {
  const user = await startConnecting('serial', options)
  const { page, button } = user
  const field = (name: string) => page.getByRole('main').getByLabel(name, { exact: true })
  const dialog = (text: string) => page.getByRole('dialog').filter({ hasText: text })

  async function openPlan() {
    await user.goTo('/planning/hardware')
    // An inert card takes no input, so the page counts as open once a card can be used.
    await page.locator('.planning-card:not([inert])').waitFor()
  }

  async function answer(question: string, label: string) {
    await dialog(question).getByRole('button', { name: label, exact: true }).click()
    await dialog(question).waitFor({ state: 'detached' })
  }

  return {
    ...user,
    field,
    dialog,
    openPlan,
    answer,
    async plan(instrument: Omit<SimulatorOptions, 'link'>) {
      const disconnect = page.locator('.disconnect-button')
      if (await disconnect.isVisible()) await disconnect.click()
      // With no such button there, as before the first instrument, this ends at once: a missing
      // element counts as detached.
      await disconnect.waitFor({ state: 'detached' })
      await user.goTo('/connection')
      await page.getByRole('tab', { name: 'Serial' }).click()
      await button('Connect').waitFor()
      const simulator = await user.plugIn(instrument)
      await user.connect()
      await user.expectConnected(user.path)
      await openPlan()
      return simulator
    },
    async next(steps = 1) {
      for (let step = 0; step < steps; step++) await button('Continue').click()
    },
    /** Key by key, over what stands there. */
    async type(name: string, text: string) {
      // The selection makes the typed text replace the old value, and the newline after it is
      // typed as Enter.
      await field(name).first().selectText()
      await page.keyboard.type(`${text}\n`)
    },
    async write(name: string, text: string) {
      await page.getByRole('button', { name: `${name}:` }).click()
      const editor = page.getByRole('dialog', { name })
      await editor.getByRole('textbox').fill(text)
      await editor.getByRole('button', { name: 'Confirm' }).click()
      await editor.waitFor({ state: 'detached' })
    },
    tick: (name: string) => page.getByRole('checkbox', { name, exact: true }).first().click(),
    figure: (name: string) => page.getByRole('row').filter({ hasText: name }).first().getByRole('cell').innerText(),
    /** The questions that every start asks. */
    async passChecks() {
      // Each answer waits for its own dialog, so these lines must stand in the order in which the
      // questions come up.
      await answer('The pressure sensor currently reads', 'No')
      await answer('The compass offsets', 'No')
    },
  }
}
