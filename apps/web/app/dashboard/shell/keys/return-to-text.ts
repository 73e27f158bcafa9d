import type { Stop } from '@zenqo/contracts/time.ts'
import { caretIn, putCaret } from '../../navigation/keep-focus.ts'
import { COMPOSER, isTypingTarget } from '../../shell-signals/typing-target.ts'

/** Who pauses for longer has gone on to something else, unless the button belongs to the text. */
const PAUSE_MS = 15_000
const MENU = '[role=menu]'
/** Others, such as a date, have no place to return to: focused anew, they start at their first part. */
const TEXTS =
  'textarea, [contenteditable], input:is(:not([type]), [type=text], [type=search], [type=email], [type=tel], [type=url])'
/** With ⌘ too: ⌘V and ⌘Enter are meant for the text. */
const TEXT_KEYS = /^(?:.|Enter|Backspace|Delete|Dead|Process)$/u
/** Who moves with the keys after a click elsewhere goes on there. */
const MOVES = /^(?:Arrow|Page|Home|End)/
const LAYERS = `[role=dialog], [role=alertdialog], [role=listbox], ${MENU}`
/** Who follows a link, opens a row or ticks one goes on there. */
const LEADS_ON =
  'a[href], [data-row-primary-action], [data-interactive-row] [role=checkbox], [aria-label="Selected messages"] *'

/** What has opened above the text has the keys. */
const isCovered = (field: Element) => {
  const layer = document.activeElement?.closest(LAYERS)
  return layer ? !layer.contains(field) : false
}

/** Such as the button that ends a recording. */
const isInOtherComposer = (target: Element, field: Element) => {
  const composer = target.closest(COMPOSER)
  return composer !== null && !composer.contains(field)
}

/** Who selects words elsewhere wants to copy them. */
const hasSelectedBeside = (field: Element) => {
  const selection = getSelection()
  return selection !== null && !selection.isCollapsed && !field.contains(selection.anchorNode)
}

/**
 * As elsewhere on a Mac, a click on a button or on nothing ends no writing: the next key goes where the cursor was, and is
 * neither a shortcut nor another press. The focus itself moves as always, so that fields take what was typed, and what the
 * button opens can take the keys.
 */
export function returnToText(): Stop {
  const controller = new AbortController()
  const options = { capture: true, signal: controller.signal }
  let left: { field: HTMLElement; caret: Range | null; untilMs: number } | null = null

  function handlePress({ target, timeStamp }: PointerEvent) {
    const pressed = target as Element
    const focused = document.activeElement as HTMLElement
    // A menu of the text's own can have fields.
    const field = focused.matches(TEXTS) && !focused.closest(MENU) ? focused : left?.field
    const isLongLeft = field !== focused && left !== null && timeStamp > left.untilMs
    if (!field || pressed.closest(LEADS_ON) || isLongLeft) return void (left = null)
    const isItsOwn = pressed.closest(MENU) ? left?.untilMs === Infinity : field.closest(COMPOSER)?.contains(pressed)
    const isEmpty = !(field.textContent || (field as HTMLInputElement).value)
    if (!isItsOwn && isEmpty) return void (left = null)
    const caret = field === focused ? caretIn(field) : (left?.caret ?? null)
    left = { field, caret, untilMs: isItsOwn ? Infinity : timeStamp + PAUSE_MS }
  }
  function handleKey(event: KeyboardEvent) {
    const { target } = event
    if (!left || event.key === 'Shift' || (target instanceof Element && target.closest(MENU))) return
    const { field, caret } = left
    const hasGoneOn =
      event.key === 'Tab' ||
      (MOVES.test(event.key) && left.untilMs < Infinity) ||
      event.timeStamp > left.untilMs ||
      isTypingTarget(target) ||
      isInOtherComposer(target as Element, field) ||
      // A mail's text is in a frame, whose clicks are not seen here.
      target instanceof HTMLIFrameElement ||
      hasSelectedBeside(field)
    if (hasGoneOn || !field.checkVisibility() || field.closest('[inert]')) left = null
    else if (TEXT_KEYS.test(event.key) && !isCovered(field)) {
      left = null
      event.stopImmediatePropagation()
      field.focus({ preventScroll: true })
      if (caret) putCaret(caret)
      // The browser writes where the focus is now, but only what the field would let it write.
      if (!field.dispatchEvent(new KeyboardEvent(event.type, event))) event.preventDefault()
    }
  }
  window.addEventListener('pointerdown', handlePress, options)
  window.addEventListener('keydown', handleKey, options)
  return () => controller.abort()
}
