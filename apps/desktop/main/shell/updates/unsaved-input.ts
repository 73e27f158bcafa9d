import type { Time } from '@zenqo/contracts/time.ts'
import type { ShellWindow } from '../../../platform/desktop-shell.ts'

/** A page that is too busy to answer by then may hold anything. */
const PROBE_TIMEOUT_MS = 3000

/**
 * Runs in the page. What is unsaved but not typed into a field bears the mark "data-unsaved-input"; a field that only
 * shows a saved value bears "data-saved-input".
 */
const PROBE = `(() => {
  if (document.querySelector('[data-unsaved-input]')) return true
  const typed = ['text', 'search', 'email', 'url', 'tel']
  return [...document.querySelectorAll('textarea, input, [contenteditable]')].some(element => {
    if (element.getAttribute('aria-hidden') === 'true' || element.hasAttribute('data-saved-input')) return false
    if (!element.matches('textarea, input')) return element.getAttribute('contenteditable') !== 'false' && element.textContent.trim() !== ''
    if (element.disabled || element.readOnly) return false
    return (element.matches('textarea') || typed.includes(element.type)) && element.value.trim() !== ''
  })
})()`

/** Whether the window's page holds something that the user has typed and not sent. */
export function hasUnsavedInput(window: ShellWindow | null, time: Time): Promise<boolean> {
  if (!window || window.isDestroyed) return Promise.resolve(false)
  return new Promise(resolve => {
    const limit = time.after(PROBE_TIMEOUT_MS, () => resolve(true))
    window.content
      .runScript(PROBE)
      .then(
        answer => resolve(answer !== false),
        () => resolve(true),
      )
      .finally(() => limit.cancel())
  })
}
