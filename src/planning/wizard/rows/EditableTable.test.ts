// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { QDate, QTime, Quasar } from 'quasar'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { h, ref } from 'vue'
import { formatLocalDateTime } from '@/base/dates'
import { quasarOptions } from '@/components/quasar'
import { createAppI18n } from '@/i18n/create-i18n'
import type { DeploymentField } from '../../document/field'
import EditableTable from './EditableTable.vue'

// Tables are attached to `document.body`, and some tests search the whole document for a textarea
// or a button, so a table left mounted would be found by the test after it.
enableAutoUnmount(afterEach)

/** A table before an engine in small: each update clamps, and brings new row objects. */
function mountTable(...fields: DeploymentField[]) {
  // `required` stands before the spread, so that a field can still say `required: false`, as the
  // last test does.
  const rows = ref<DeploymentField[]>(fields.map(field => ({ required: true, ...field })))
  const onUpdate = vi.fn(() => {
    rows.value = rows.value.map(row => ({ ...row, value: row.min ? Math.max(row.min, +row.value!) : row.value }))
  })
  // The render function reads `rows.value` anew, so the new row objects that `onUpdate` makes come
  // back to the table as props.
  const table = mount(() => h(EditableTable, { rows: rows.value, onUpdate }), {
    attachTo: document.body,
    global: { plugins: [[Quasar, quasarOptions], createAppI18n()], stubs: { transition: false } },
  })
  return { table, onUpdate, value: () => rows.value[0].value }
}

// Typed a key at a time, 1 and 16 lie below 1300 and would be clamped if they were stored at once.
// An entry of 12 is stored as 1300 by one update; an empty one brings 1300 back and 1300.0 equals
// what is stored, so neither causes an update.
test.each([
  [['1', '16', '1600'], 1600, 1],
  [['12'], 1300, 1],
  [[''], 1300, 0],
  [['1300.0'], 1300, 0],
])('the keys %o are left alone until the entry is done, which gives %d', async (texts, stored, updates) => {
  const { table, onUpdate, value } = mountTable({ label: 'sound', value: 1300, control: 'input', min: 1300, max: 1700 })
  const input = table.get('input')
  for (const text of texts) {
    input.element.value = text
    await input.trigger('input')
    expect([input.element.value, value()]).toEqual([text, 1300])
  }
  await input.trigger('change')
  await input.trigger('focusout')
  await flushPromises()
  expect([value(), input.element.value, onUpdate.mock.calls.length]).toEqual([stored, `${stored}`, updates])
  // Identity counts here: an input built anew for the new row object would lose the focus.
  expect(table.get('input').element).toBe(input.element)
})

test.each([
  ['Cancel', 'old'],
  ['Confirm', 'new'],
])('"%s" in the editor of a text leaves "%s", without an update', async (label, expected) => {
  const { table, onUpdate, value } = mountTable({ label: 'comments', value: 'old', control: 'popup' })
  await table.get('button').trigger('click')
  const area = await vi.waitUntil(() => document.querySelector('textarea'))
  area.value = 'new'
  area.dispatchEvent(new Event('input'))
  const buttons = [...document.querySelectorAll('button')]
  buttons.find(({ textContent }) => textContent === label)!.click()
  // There is no update even after Confirm, because the editor writes the new text into the row
  // object itself.
  expect([value(), onUpdate.mock.calls.length]).toEqual([expected, 0])
})

test('a name that the instrument would refuse is not taken', async () => {
  const { table, value } = mountTable({ label: 'name', value: 'old', control: 'popup', mask: 'NNNNNNN' })
  await table.get('button').trigger('click')
  const area = await vi.waitUntil(() => document.querySelector('textarea'))
  const enter = (text: string) => {
    area.value = text
    area.dispatchEvent(new Event('input'))
    area.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
    return value()
  }
  // None is longer than the seven places of the mask, so it is the space and the ø that are
  // refused. The accepted name comes last, as the first two must find `old` unchanged.
  expect(['Fjord 1', 'Tromsø', 'Fjord_1'].map(enter)).toEqual(['old', 'old', 'Fjord_1'])
})

test('the calendar begins today, and each picker keeps the part of the other', async () => {
  // Without `useFakeTimers` this sets only the date, and real timers keep running for the
  // components.
  vi.setSystemTime('2026-03-01T12:00:00')
  onTestFinished(() => void vi.useRealTimers())
  const { table, value } = mountTable({ label: 'timeLocal', value: '2099-03-01 05:06:07', control: 'date' })
  for (const button of table.findAll('button')) await button.trigger('click')
  await flushPromises()
  const calendar = table.getComponent(QDate)
  const isOffered = calendar.props('options') as (day: string) => boolean
  // QDate asks about days written with slashes: an offset of -1 gives 2026/02/28, which is before
  // today and not offered.
  const dayAt = (offset: number) => {
    const date = new Date()
    date.setDate(date.getDate() + offset)
    return formatLocalDateTime(date).slice(0, 10).replaceAll('-', '/')
  }
  expect([-1, 0, 1].map(dayAt).map(isOffered)).toEqual([false, true, true])
  calendar.vm.$emit('update:modelValue', '2099-04-02')
  await flushPromises()
  expect(value()).toBe('2099-04-02 05:06:07')
  table.getComponent(QTime).vm.$emit('update:modelValue', '23:00:00')
  expect(value()).toBe('2099-04-02 23:00:00')
})

test('a click on its name ticks a box that can be changed', async () => {
  const { table, onUpdate } = mountTable(
    { label: 'free', value: false, control: 'checkbox' },
    { label: 'locked', value: false, control: 'checkbox', readonly: true },
  )
  for (const name of table.findAll('[role=rowheader] span')) await name.trigger('click')
  const states = table.findAll('[role=checkbox]').map(box => box.attributes('aria-checked'))
  expect([states, onUpdate.mock.calls.length]).toEqual([['true', 'false'], 1])
})

test('draws required rows only, and advanced ones on demand', async () => {
  const { table } = mountTable(
    { label: 'context.length', value: 30, units: 'days' },
    { label: 'hidden', value: 1, required: false },
    { label: 'deep', value: 2, advanced: true },
  )
  const names = () => table.findAll('[role=rowheader]').map(name => name.text())
  expect(names()).toEqual(['Deployment length [days]'])
  // No row has a checkbox as its control, so this box is the one that brings out the advanced
  // rows. The row that is not required stays away even then.
  await table.get('[role=checkbox]').trigger('click')
  expect(names()).toEqual(['Deployment length [days]', 'deep'])
})
