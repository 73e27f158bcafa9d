import type { Stop } from '@zenqo/contracts/time.ts'

/**
 * The browser takes back what was typed last in any field of the page: after a mail was archived, words of the half-written
 * one beside the list.
 */
export function undoInFocus(): Stop {
  function keepOthers(event: InputEvent) {
    if (event.inputType.startsWith('history') && event.target !== document.activeElement) event.preventDefault()
  }
  window.addEventListener('beforeinput', keepOthers, { capture: true })
  return () => window.removeEventListener('beforeinput', keepOthers, { capture: true })
}
