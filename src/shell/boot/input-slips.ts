/** Keeps everyday slips of the hand from answering a question or changing a number unseen. */
export function catchInputSlips(): void {
  keepSecondClicksFromNewDialogs()
  keepWheelFromNumbers()
  takeDecimalCommas()
}

/** The second click of a double click would answer, or dismiss, the dialog that the first one has opened or shrunk. */
function keepSecondClicksFromNewDialogs() {
  let firstClicked: Element | null = null
  const judge = (event: MouseEvent) => {
    const dialog = event.target instanceof Element ? event.target.closest('.q-dialog') : null
    const isBeside = event.target instanceof Element && event.target.matches('.q-dialog__backdrop')
    if (event.detail <= 1) firstClicked = dialog
    else if (isBeside || (dialog && dialog !== firstClicked)) {
      event.stopPropagation()
      event.preventDefault()
    }
  }
  document.addEventListener('mousedown', judge, true)
  document.addEventListener('click', judge, true)
}

/** Over a number field that has the focus, the wheel would step the number instead of scrolling the page. */
function keepWheelFromNumbers() {
  document.addEventListener('wheel', ({ target }) => isNumberField(target) && target.blur(), { passive: true })
}

/** A number field follows the system's language, not ours: on an English system it would make 5 of "0,5". */
function takeDecimalCommas() {
  document.addEventListener('beforeinput', event => {
    // Typed or pasted. Beside a point or another comma it only groups digits.
    if (!event.data || !/^[^,.]*,[^,.]*$/.test(event.data) || !isNumberField(event.target)) return
    event.preventDefault()
    // The one way to write at the caret of a number field.
    document.execCommand('insertText', false, event.data.replace(',', '.'))
  })
}

function isNumberField(target: EventTarget | null): target is HTMLInputElement {
  return target instanceof HTMLInputElement && target.type === 'number'
}
