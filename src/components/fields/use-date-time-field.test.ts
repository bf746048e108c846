// @vitest-environment happy-dom
import { nextTick, ref } from 'vue'
import { beforeEach, expect, test } from 'vitest'
import { useDateTimeField } from './use-date-time-field'

/**
 * The 123 milliseconds can't be seen in the text, so a needless commit would show up as their
 * loss.
 */
const bound = Date.UTC(2024, 4, 1, 10, 59, 0, 123)
const model = ref(bound)
const isUTC = ref(true)
let field: ReturnType<typeof useDateTimeField>
let input: HTMLInputElement

// The handlers are attached by hand, without a component. Focus comes last, so that `onFocus` runs
// and each test starts in the middle of editing.
beforeEach(() => {
  model.value = bound
  isUTC.value = true
  field = useDateTimeField({ model, isUTC: () => isUTC.value, invalidMessage: () => 'invalid' })
  document.body.innerHTML = '<input>'
  input = document.querySelector('input')!
  input.addEventListener('focus', field.onFocus)
  input.addEventListener('blur', field.onBlur)
  input.addEventListener('keydown', field.onKeydown)
  input.value = field.draftValue.value
  input.focus()
})

function press(key: string, options: KeyboardEventInit = {}) {
  // Without `cancelable` the event would ignore `preventDefault`, and `defaultPrevented` would
  // stay false.
  const event = new KeyboardEvent('keydown', { key, cancelable: true, ...options })
  input.dispatchEvent(event)
  return event
}
/**
 * Does what a bound input would do: the draft is written first, then the tick lets the selection
 * run that the key handler has queued. In the other order, writing the text would lose that
 * selection.
 */
async function redraw() {
  input.value = field.draftValue.value
  await nextTick()
}
const selected = () => input.value.slice(input.selectionStart ?? 0, input.selectionEnd ?? 0)

test('leaving an untouched field keeps the milliseconds, and what changed from outside in the meantime', () => {
  input.blur()
  expect(model.value).toBe(bound)
  input.focus()
  model.value = 1000
  input.blur()
  expect([model.value, field.draftValue.value]).toEqual([1000, '1970-01-01 00:00:01'])
})

// Caret 14 stands before the minutes. 59 steps to 00 and carries into the hour, and the blur then
// writes 11:00:00 without the old milliseconds.
test('Up steps the segment under the caret and selects it again; only leaving the field commits', async () => {
  input.setSelectionRange(14, 14)
  press('ArrowUp')
  await redraw()
  expect(field.draftValue.value).toBe('2024-05-01 11:00:00')
  expect([selected(), input.selectionStart]).toEqual(['00', 14])
  expect(model.value).toBe(bound)
  input.blur()
  expect(model.value).toBe(Date.UTC(2024, 4, 1, 11))
})

// The seconds take positions 17 to 19, so an arrow to the right from 18 selects the same segment
// again.
test('the arrows stay within the first and the last segment and leave held keys alone', () => {
  input.setSelectionRange(0, 0)
  press('ArrowLeft')
  expect(selected()).toBe('2024')
  input.setSelectionRange(18, 18)
  press('ArrowRight')
  expect([selected(), input.selectionStart]).toEqual(['00', 17])
  expect(press('ArrowLeft', { ctrlKey: true }).defaultPrevented).toBe(false)
  expect(press('ArrowUp', { shiftKey: true }).defaultPrevented).toBe(false)
})

// The failed Enter leaves the focus, the draft and the model as they are; Escape brings back the
// text from before the edit.
test('a text that names no time is kept with its error until Escape', () => {
  field.onInput('2024-02-31 00:00:00')
  press('Enter')
  expect([document.activeElement, field.errorMessage.value, model.value]).toEqual([input, 'invalid', bound])
  press('Escape')
  expect([field.draftValue.value, field.hasError.value]).toEqual(['2024-05-01 10:59:00', false])
})

test('changes from outside reach the text only while nobody edits it', async () => {
  model.value = 0
  await nextTick()
  expect(field.draftValue.value).toBe('2024-05-01 10:59:00')
  // A pick commits at once, even during editing, and becomes the new restore point. The blur after
  // it therefore finds an untouched draft.
  field.pickerValue.value = '2024-05-02 00:00:00'
  input.blur()
  expect(model.value).toBe(Date.UTC(2024, 4, 2))
  model.value = 1000
  await nextTick()
  expect(field.draftValue.value).toBe('1970-01-01 00:00:01')
})
