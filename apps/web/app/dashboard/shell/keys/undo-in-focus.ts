import type { Stop } from '@zenqo/contracts/time.ts'

/** Undo is for the field that has the focus. The browser takes back what was typed last in any field of the page. */
export function undoInFocus(): Stop {
  function keepOthers(event: InputEvent) {
    if (event.inputType.startsWith('history') && event.target !== document.activeElement) event.preventDefault()
  }
  window.addEventListener('beforeinput', keepOthers, { capture: true })
  return () => window.removeEventListener('beforeinput', keepOthers, { capture: true })
}
