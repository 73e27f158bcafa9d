import type { Stop } from '@zenqo/contracts/time.ts'
import { caretIn, putCaret } from '../../navigation/keep-focus.ts'
import { isTypingTarget } from '../../shell-signals/typing-target.ts'

/** Who pauses for longer has gone on to something else, unless the button belongs to the text. */
const PAUSE_MS = 15_000
const CONTROLS = 'button, [role=button], [role=checkbox], [role=switch], [role^=menuitem]'
const MENU = '[role=menu]'
const LAYERS = `[role=dialog], [role=alertdialog], [role=listbox], ${MENU}`
const COMPOSERS = '[data-compose-layout], [data-layout][data-mode]'
/** Who opens or ticks rows goes on with these. */
const ROWS = '[data-row-primary-action], [data-interactive-row] [role=checkbox], [aria-label="Selected messages"] *'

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
  let left: { field: HTMLElement; caret: Range | null; untilMs: number } | null = null

  function handlePress({ target, timeStamp }: PointerEvent) {
    const control = target instanceof Element ? target.closest(CONTROLS) : null
    const focused = document.activeElement as HTMLElement
    // A menu of the text's own can have fields.
    const field = isTypingTarget(focused) && !focused.closest(MENU) ? focused : left?.field
    const isLongLeft = field !== focused && left !== null && timeStamp > left.untilMs
    if (!control || !field || control.matches(ROWS) || isLongLeft) return void (left = null)
    const isItsOwn = control.closest(MENU) || field.closest(COMPOSERS)?.contains(control)
    const caret = field === focused ? caretIn(field) : (left?.caret ?? null)
    left = { field, caret, untilMs: isItsOwn ? Infinity : timeStamp + PAUSE_MS }
  }
  function handleKey(event: KeyboardEvent) {
    const { target } = event
    if (!left || event.key === 'Shift' || (target instanceof Element && target.closest(MENU))) return
    const { field, caret } = left
    // A mail's text is in a frame, whose clicks are not seen here.
    const isElsewhere = isTypingTarget(target) || target instanceof HTMLIFrameElement || event.key === 'Tab'
    const isGone = !field.checkVisibility() || field.closest('[inert]') !== null
    if (isElsewhere || isGone || event.timeStamp > left.untilMs) left = null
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
