import type { Stop } from '@zenqo/contracts/time.ts'
import { isNestedInteractiveTarget } from '@zenqo/ui/rows/interactive-row.tsx'
import { caretIn, putCaret } from '../../navigation/keep-focus.ts'
import { COMPOSER, isTypingTarget } from '../../shell-signals/typing-target.ts'

/** A text that was being written when the user clicked on something else. */
interface LeftText {
  field: HTMLElement
  caret: Range | null
  /** Whether that belongs to the text, as its "Send later" does. Otherwise the user may be going on to another thing. */
  isItsOwn: boolean
  atMs: number
}

/** Who pauses for longer after a click elsewhere has gone on. */
const PAUSE_MS = 15_000
const MENU = '[role=menu]'
const LAYERS = `[role=dialog], [role=alertdialog], [role=listbox], ${MENU}`
const ROW = '[data-interactive-row]'
const LEADS_ON = `a[href], [role=tab], ${ROW} [role=checkbox], [aria-label="Selected messages"]`
/** Not dates and the like, which begin at their first part when they are focused anew. */
const TEXTS =
  'textarea, [contenteditable], input:is(:not([type]), [type=text], [type=search], [type=email], [type=tel], [type=url])'

const TEXT_KEYS = /^⌘?(?:.|Enter|Backspace|Delete|Dead|Process)$/u
/** Those that mean the text also after a click elsewhere: ⌘K searches there, and Enter opens the next row. */
const SURE_TEXT_KEYS = /^(?:.|Backspace|Delete|Dead|Process|⌘v|⌘Enter)$/iu
const MOVES = /^(?:Arrow|Page|Home|End)/

const hasText = (field: HTMLElement) => (field.textContent || (field as HTMLInputElement).value) !== ''

/** Who follows a link, opens a row or ticks one goes on there. */
function leadsOn(pressed: Element): boolean {
  const row = pressed.closest(ROW)
  return pressed.closest(LEADS_ON) !== null || (row !== null && !isNestedInteractiveTarget(pressed, row))
}

function isForText({ key, metaKey, ctrlKey }: KeyboardEvent, { field, isItsOwn }: LeftText): boolean {
  const isCommand = metaKey || ctrlKey
  // Where Enter sends instead, half a question would leave.
  if (key === 'Enter' && !isCommand && !isItsOwn)
    return field.isContentEditable && !document.activeElement?.closest(ROW)
  return (isItsOwn ? TEXT_KEYS : SURE_TEXT_KEYS).test(isCommand ? `⌘${key}` : key)
}

function hasGoneOn({ key, target, timeStamp }: KeyboardEvent, { field, isItsOwn, atMs }: LeftText): boolean {
  if (key === 'Tab' || (!isItsOwn && (MOVES.test(key) || timeStamp - atMs > PAUSE_MS))) return true
  if (isTypingTarget(target)) return true
  const composer = target instanceof Element ? target.closest(COMPOSER) : null
  if (composer && !composer.contains(field)) return true
  // Who selects words wants to copy them, in a mail's frame too.
  const selection = (target instanceof HTMLIFrameElement ? target.contentWindow! : window).getSelection()
  return selection !== null && !selection.isCollapsed && !field.contains(selection.anchorNode)
}

/** Whether something has opened above the text, and has the keys. */
const isCovered = ({ field }: LeftText) => {
  const layer = document.activeElement?.closest(LAYERS)
  return layer ? !layer.contains(field) : false
}

/**
 * As elsewhere on a Mac, a click on a button or on nothing ends no writing: the next key goes where the cursor was, and is
 * neither a shortcut nor another press. The focus itself moves as always, so that fields take what was typed, and what the
 * button opens can take the keys.
 */
export function returnToText(): Stop {
  const controller = new AbortController()
  const options = { capture: true, signal: controller.signal }
  let left: LeftText | null = null

  function afterPress(pressed: Element, atMs: number): LeftText | null {
    if (leadsOn(pressed)) return null
    const focused = document.activeElement as HTMLElement
    // A menu of the text's own can have fields.
    const isWriting = focused.matches(TEXTS) && !focused.closest(MENU)
    if (!isWriting && (!left || (!left.isItsOwn && atMs - left.atMs > PAUSE_MS))) return null
    const { field, caret } = isWriting ? { field: focused, caret: caretIn(focused) } : left!
    const isItsOwn = pressed.closest(MENU)
      ? left?.isItsOwn === true
      : field.closest(COMPOSER)?.contains(pressed) === true
    return isItsOwn || hasText(field) ? { field, caret, isItsOwn, atMs } : null
  }
  /** A click into a mail's text is only seen by the focus that goes to its frame. */
  function handleBlur({ target, timeStamp }: FocusEvent) {
    if (!(target instanceof HTMLElement && target.matches(TEXTS) && hasText(target))) return
    const text = { field: target, caret: caretIn(target), isItsOwn: false, atMs: timeStamp }
    setTimeout(() => {
      if (document.activeElement instanceof HTMLIFrameElement) left = text
    })
  }
  function handleKey(event: KeyboardEvent) {
    const { target } = event
    if (!left || event.key === 'Shift' || (target instanceof Element && target.closest(MENU))) return
    const { field, caret } = left
    if (hasGoneOn(event, left) || !field.checkVisibility() || field.closest('[inert]')) left = null
    else if (isForText(event, left) && !isCovered(left)) {
      left = null
      event.stopImmediatePropagation()
      field.focus({ preventScroll: true })
      if (caret) putCaret(caret)
      // The browser writes where the focus is now, but only what the field would let it write.
      if (!field.dispatchEvent(new KeyboardEvent(event.type, event))) event.preventDefault()
    }
  }
  window.addEventListener(
    'pointerdown',
    ({ target, timeStamp }) => (left = afterPress(target as Element, timeStamp)),
    options,
  )
  window.addEventListener('blur', handleBlur, options)
  window.addEventListener('keydown', handleKey, options)
  return () => controller.abort()
}
