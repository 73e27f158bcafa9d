import type { Stop } from '@zenqo/contracts/time.ts'
import { focusAgain, noteCaret, returnFocus } from '@zenqo/ui/layers/return-focus.ts'

/** Whether no control has the focus: it went out of sight, or only the page around it has the focus. */
export const isFocusLost = (): boolean =>
  document.activeElement?.matches('body, main') === true || document.activeElement?.checkVisibility() === false

/**
 * To call while a mail's window, its pill, a toast or Qiro's panel is about to go: once it has gone, the focus returns to what
 * had it before. If that lies in Qiro's panel, the field for the question gets it instead.
 */
export function returnFocusUnderneath(): void {
  // React takes the element out of the page after the handler or the effect that calls this.
  queueMicrotask(() => {
    if (!isFocusLost()) return
    returnFocus()
    document.activeElement
      ?.closest('aside [data-conversation]')
      ?.querySelector('textarea')
      ?.focus({ preventScroll: true })
  })
}

/** To call when a button is pressed that its own work removes: the focus moves to the rail or the page around it. */
export const parkFocus = (): void =>
  document.activeElement?.closest<HTMLElement>('[data-rail-class], main')?.focus({ preventScroll: true })

/**
 * Remembers which control of a view had the focus. The returned function is to be called whenever the view is shown, and what
 * that returns when the view is hidden again.
 */
export function createFocusMemory() {
  let lastFocused: HTMLElement | null = null
  return function restoreFocus(view: HTMLElement, takesFocus = true): Stop {
    if (lastFocused && takesFocus && isFocusLost()) focusAgain(lastFocused)
    return () => {
      const { activeElement } = document
      lastFocused = null
      if (!(activeElement instanceof HTMLElement) || !view.contains(activeElement)) return
      // A back button was only pressed to leave the view.
      if (activeElement.matches('[data-back-pill]')) return
      lastFocused = activeElement
      noteCaret(activeElement)
    }
  }
}
