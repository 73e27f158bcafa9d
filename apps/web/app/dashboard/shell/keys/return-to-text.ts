import type { Stop } from '@zenqo/contracts/time.ts'
import { caretIn, putCaret } from '../../navigation/keep-focus.ts'
import { isTypingTarget } from '../../shell-signals/typing-target.ts'

/** Who pauses for longer has gone on to something else. */
const PAUSE_MS = 15_000
const CONTROLS = 'button, [role=button], [role=checkbox], [role=switch], [role^=menuitem]'
const LAYERS = '[role=dialog], [role=menu], [role=listbox]'

/** What has opened above the text has the keys. */
const isCovered = (field: Element) => {
  const layer = document.activeElement?.closest(LAYERS)
  return layer ? !layer.contains(field) : false
}

/**
 * As elsewhere on a Mac, a click on a button ends no writing: the next letter goes where the cursor was, and is neither a
 * shortcut nor another press. The focus itself moves as always, so that fields take what was typed, and what the button
 * opens can take the keys.
 */
export function returnToText(): Stop {
  const controller = new AbortController()
  const options = { capture: true, signal: controller.signal }
  let left: { field: HTMLElement; caret: Range | null } | null = null
  let pressedAtMs = 0

  function handlePress({ target, timeStamp }: PointerEvent) {
    const control = target instanceof Element ? target.closest(CONTROLS) : null
    const field = document.activeElement
    pressedAtMs = timeStamp
    // A row that is opened is gone on to.
    if (!control || control.matches('[data-row-primary-action]')) left = null
    else if (isTypingTarget(field)) left = { field: field as HTMLElement, caret: caretIn(field as HTMLElement) }
  }
  function handleKey(event: KeyboardEvent) {
    if (!left || event.key === 'Shift') return
    const { field, caret } = left
    const isLeft = isTypingTarget(event.target) || event.key === 'Tab' || event.timeStamp - pressedAtMs > PAUSE_MS
    if (isLeft || !field.checkVisibility()) left = null
    else if (event.key.length === 1 && !event.metaKey && !event.ctrlKey && !isCovered(field)) {
      event.stopImmediatePropagation()
      field.focus({ preventScroll: true })
      if (caret) putCaret(caret)
      left = null
    }
  }
  window.addEventListener('pointerdown', handlePress, options)
  window.addEventListener('keydown', handleKey, options)
  return () => controller.abort()
}
