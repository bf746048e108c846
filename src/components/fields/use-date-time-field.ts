/*
 * Lets a user edit the instant in `model` as text, with the keyboard, the mouse or a picker.
 * Typing and the Up and Down keys change only the draft; whatever commits goes through one
 * function that parses the text and writes the model. Between focus and blur, changes of the model
 * from outside are held back from the draft. The component must therefore bind both the focus and
 * the blur handler, since they alone switch `isEditing`.
 */
import { computed, nextTick, ref, watch, type Ref } from 'vue'
import {
  formatInstant,
  listSegments,
  parseInstant,
  segmentIndexAt,
  stepSegment,
  timeZoneLabelOf,
  type Segment,
} from './date-time-text'

/** The editing rules of a date-and-time text field: the user's text is a draft until Enter, blur or a pick commits it. */
export function useDateTimeField(field: { model: Ref<number>; isUTC: () => boolean; invalidMessage: () => string }) {
  const { model, isUTC, invalidMessage } = field
  const formatted = computed(() => formatInstant(model.value, isUTC()))
  const draftValue = ref(formatted.value)
  const hasError = ref(false)
  // The last text known to be good: Escape returns to it, and blur compares the draft with it to
  // see whether the user changed anything.
  let restorePoint = formatted.value
  let isEditing = false

  // The zone is watched too, because the same instant has another text in it.
  watch([model, isUTC], () => {
    if (!isEditing) showBound()
  })

  function showBound() {
    draftValue.value = restorePoint = formatted.value
    hasError.value = false
  }

  // On failure the model and the restore point stay untouched, so Escape can still go back.
  function commit(text: string): boolean {
    const instant = parseInstant(text, isUTC())
    hasError.value = instant === undefined
    if (instant === undefined) return false
    // The text has no milliseconds and names the repeated hour of autumn twice: unchanged, it must not move the instant.
    if (text !== formatted.value) model.value = instant
    restorePoint = text
    return true
  }

  function edit(text: string) {
    draftValue.value = text
    hasError.value = false
  }

  function select(input: HTMLInputElement, segment: Segment | undefined) {
    if (segment) input.setSelectionRange(segment.start, segment.end)
  }

  function onFocus() {
    // A second focus during an edit must not move the restore point to a value that came from
    // outside.
    if (!isEditing) restorePoint = formatted.value
    isEditing = true
  }

  function onBlur() {
    isEditing = false
    // A text that the user left as it was must not undo what changed from outside in the meantime.
    if (draftValue.value === restorePoint) showBound()
    else commit(draftValue.value)
  }

  function onClick(event: Event) {
    const input = event.target
    if (!(input instanceof HTMLInputElement) || input.selectionStart === null) return
    // A range that the user has dragged is left as it is; only a bare caret is widened to its
    // segment.
    if (input.selectionStart !== input.selectionEnd) return
    const segments = listSegments(input.value)
    select(input, segments[segmentIndexAt(segments, input.selectionStart)])
  }

  function onKeydown(event: KeyboardEvent) {
    const input = event.target
    if (!(input instanceof HTMLInputElement) || input.selectionStart === null) return
    if (event.key === 'Enter') {
      event.preventDefault()
      // The blur runs `onBlur` at once, which ends the edit. After a failed commit the focus
      // stays, so the text can be corrected.
      if (commit(draftValue.value)) input.blur()
      return
    }
    if (event.key === 'Escape') {
      event.preventDefault()
      edit(restorePoint)
      return
    }
    if (event.ctrlKey || event.metaKey || event.altKey || event.shiftKey) return
    const segments = listSegments(draftValue.value)
    const index = segmentIndexAt(segments, input.selectionStart)
    if (event.key === 'ArrowLeft' || event.key === 'ArrowRight') {
      event.preventDefault()
      const next = index + (event.key === 'ArrowLeft' ? -1 : 1)
      // In a text without digits the index becomes -1, and `select` ignores the missing segment.
      select(input, segments[Math.min(Math.max(next, 0), segments.length - 1)])
    } else if ((event.key === 'ArrowUp' || event.key === 'ArrowDown') && segments[index]) {
      const stepped = stepSegment(draftValue.value, segments[index].name, event.key === 'ArrowUp' ? 1 : -1)
      // An incomplete or impossible text can't be stepped; the key then keeps its normal effect.
      if (stepped === undefined) return
      event.preventDefault()
      edit(stepped)
      // The input gets the new text only with the next update, which would drop a selection made
      // now. The index still fits, since a stepped text has all six segments.
      void nextTick(() => select(input, listSegments(stepped)[index]))
    }
  }

  return {
    draftValue,
    hasError,
    errorMessage: computed(() => (hasError.value ? invalidMessage() : '')),
    timeZoneLabel: computed(() => timeZoneLabelOf(model.value, isUTC())),
    pickerValue: computed({
      // The picker sees the committed value, not the draft.
      get: () => formatted.value,
      set: text => {
        if (commit(text)) draftValue.value = text
      },
    }),
    onInput: (text: string | number | null | undefined) => edit(String(text ?? '')),
    onFocus,
    onBlur,
    onClick,
    onKeydown,
  }
}
