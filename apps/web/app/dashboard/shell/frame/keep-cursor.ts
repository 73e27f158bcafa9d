import type { Stop } from '@zenqo/contracts/time.ts'

const TEXTS = '[contenteditable=true], textarea, [data-compose-layout] input, [data-layout][data-mode] input'
/** What is typed there is taken as the field is left. */
const TAKEN_AT_BLUR = '[role=combobox], [type=email]'
const CONTROLS = 'button, [role=checkbox], [role=switch]'

function isWriting(field: Element | null): boolean {
  if (!field?.matches(TEXTS)) return false
  return !(field instanceof HTMLInputElement && field.matches(TAKEN_AT_BLUR) && field.value !== '')
}

/**
 * As elsewhere on a Mac, a click on a button leaves the cursor in the text. Otherwise the next letters act as shortcuts,
 * and a space presses the button again. A row that is opened gets the focus.
 */
export function keepCursor(): Stop {
  function press(event: MouseEvent) {
    const control = event.target instanceof Element ? event.target.closest(CONTROLS) : null
    if (control && !control.matches('[data-row-primary-action]') && isWriting(document.activeElement))
      event.preventDefault()
  }
  document.addEventListener('mousedown', press)
  return () => document.removeEventListener('mousedown', press)
}
