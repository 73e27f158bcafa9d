import type { Time } from '@zenqo/contracts/time.ts'
import type { ShellWindow } from '../../../platform/desktop-shell.ts'

/** A page that is too busy to answer by then may hold anything. */
const PROBE_TIMEOUT_MS = 3000

/** Runs in the page. What it would lose as it goes bears the mark "data-unsaved-input". */
const LOSS_PROBE = `document.querySelector('[data-unsaved-input]') !== null`
/** Finds typed text as well. A field that only shows a saved value bears "data-saved-input". */
const PROBE = `(() => {
  if (${LOSS_PROBE}) return true
  const typed = ['text', 'search', 'email', 'url', 'tel']
  return [...document.querySelectorAll('textarea, input, [contenteditable]')].some(element => {
    if (element.getAttribute('aria-hidden') === 'true' || element.hasAttribute('data-saved-input')) return false
    if (!element.matches('textarea, input')) return element.getAttribute('contenteditable') !== 'false' && element.textContent.trim() !== ''
    if (element.disabled || element.readOnly) return false
    return (element.matches('textarea') || typed.includes(element.type)) && element.value.trim() !== ''
  })
})()`

/** Whether the window's page holds something that the user has typed and not sent. */
export const hasUnsavedInput = (window: ShellWindow | null, time: Time) => probe(PROBE, window, time)

/** Whether it holds something that doesn't return with the next start. */
export const wouldLoseInput = (window: ShellWindow | null, time: Time) => probe(LOSS_PROBE, window, time)

function probe(script: string, window: ShellWindow | null, time: Time): Promise<boolean> {
  if (!window || window.isDestroyed) return Promise.resolve(false)
  return new Promise(resolve => {
    const limit = time.after(PROBE_TIMEOUT_MS, () => resolve(true))
    window.content
      .runScript(script)
      .then(
        answer => resolve(answer !== false),
        () => resolve(true),
      )
      .finally(() => limit.cancel())
  })
}
