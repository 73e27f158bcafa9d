import type { Stop } from '@zenqo/contracts/time.ts'
import { isNestedInteractiveTarget } from '@zenqo/ui/rows/interactive-row.tsx'
import { CELL_GAP } from '../../mail-body/html-text.ts'
import { focusAgain } from '../../navigation/keep-focus.ts'
import { lastWritten } from '../../shell-signals/half-written.ts'
import {
  COMPOSER,
  hasText,
  isLetter,
  isPaste,
  isTypingTarget,
  LAYERS,
  TIME_FIELD,
} from '../../shell-signals/typing-target.ts'

/** A text that was being written when the user clicked on something else. */
interface LeftText {
  field: HTMLElement
  /** Whether that was in the text's own place, as its "Send later" and the answered mail are. */
  isNear: boolean
  atMs: number
}

const MENU = '[role=menu]'
/** A recipient that a click has marked. What deletes it or names another one isn't for the text. */
const CHIP = '[data-chip]'
/** Around a composer: the mail that is answered, and Qiro's conversation. */
const PLACE = '[data-thread-reader], [data-conversation], [role=dialog]'
const ROW = '[data-interactive-row]'
/** Not a mail's window in the corner, beside which the page is used. */
const LAYER = `:is(${LAYERS}):not([aria-modal=false])`
const LINKS = 'a[href], [role=tab], [role=checkbox], [role=switch], [aria-label="Selected messages"]'
const TEXTS = `textarea, [contenteditable], input:is(:not([type]), [type=text], [type=search], [type=email], [type=tel], [type=url]):not(${TIME_FIELD})`

const TEXT_KEYS = /^(?:.|Enter|Backspace|Delete|Dead|Process)$/u
/** For a marked recipient, as letters are. After any other key a sentence still goes on, and its space presses nothing. */
const CHIP_KEYS = /^(?:Arrow\w+|Backspace|Delete|Dead|Process)$/
const WALKING_KEYS = /^(?:Tab|Arrow)/
/** A sentence goes on with a space or a mark, while a mere letter can be a shortcut for what was clicked. */
const MARKS = /^[^\p{L}\d/?#]$/u
const MARK_PAUSE_MS = 15_000

/** Null once the user has gone on to another text or to a row. */
function leave(field: HTMLElement, pressed: Element, atMs: number): LeftText | null {
  if (field.closest(COMPOSER)?.contains(pressed)) return { field, isNear: true, atMs }
  if (!hasText(field) || pressed.closest(COMPOSER)) return null
  if (field.closest(PLACE)?.contains(pressed)) return { field, isNear: true, atMs }
  const row = pressed.closest(ROW)
  if (pressed.closest(LINKS) || (row && !isNestedInteractiveTarget(pressed, row))) return null
  return { field, isNear: false, atMs }
}

function isForText({ key, metaKey, ctrlKey, timeStamp }: KeyboardEvent, { isNear, atMs }: LeftText): boolean {
  return isNear ? TEXT_KEYS.test(key) : MARKS.test(key) && !metaKey && !ctrlKey && timeStamp - atMs < MARK_PAUSE_MS
}

/** The text written last, for a key that would press the button whose dialog or menu has just closed. */
function halfWrittenText({ target, timeStamp }: KeyboardEvent): LeftText | null {
  const element = target as Element
  // Above a row's button something may have opened, such as the person's groups. That leads back.
  const isRow = element.closest(ROW) && !element.matches('[aria-haspopup]')
  if (isRow || isTypingTarget(target) || element.closest(`${COMPOSER}, ${LAYERS}, [data-conversation]`)) return null
  const field = lastWritten()
  return field && (hasText(field) || field.closest('[data-compose-layout]'))
    ? { field, isNear: true, atMs: timeStamp }
    : null
}

/** Whether something has opened above the text, and has the keys. */
const isCovered = ({ field }: LeftText) => {
  const layer = document.activeElement?.closest(LAYERS)
  return layer ? !layer.contains(field) : false
}

/** Who has selected words may want to copy them, and who has clicked into a mail's frame may want to select or find some. */
function isForSelection(event: KeyboardEvent, { field }: LeftText): boolean {
  const { key, target, metaKey, ctrlKey } = event
  if (!(metaKey || ctrlKey) || isPaste(event)) return false
  if (target instanceof HTMLIFrameElement) return /^[^z]$/i.test(key)
  const selection = getSelection()
  return selection !== null && !selection.isCollapsed && !field.contains(selection.anchorNode)
}

function isBehindWord(field: HTMLElement): boolean {
  if (field instanceof HTMLTextAreaElement) return /\S$/.test(field.value.slice(0, field.selectionStart))
  const { anchorNode, anchorOffset } = getSelection()!
  return anchorNode instanceof Text && /\S$/.test(anchorNode.data.slice(0, anchorOffset))
}

/**
 * As elsewhere on a Mac, a click beside a text ends no writing: the next key goes where the cursor was, and is neither a
 * shortcut nor another press. The focus itself moves as always, so that fields take what was typed, and what the click
 * opens can take the keys.
 */
export function returnToText(): Stop {
  const controller = new AbortController()
  const options = { capture: true, signal: controller.signal }
  let left: LeftText | null = null
  /** Whether the user came to the focused control by key. The space bar presses it then, and writes nothing. */
  let isWalking = false
  /**
   * The page on which the user last wrote, or was in a dialog or menu, as long as nothing was pressed on it since. When that
   * has closed, the focus is on the button that had opened it, or on none.
   */
  let leftLayerOn: string | null = null
  /** The mail or note in which that was. */
  let composer: Element | null = null
  /** The text of a mail that was left by Tab. Who sets words apart with that key writes on. */
  let tabbed: HTMLElement | null = null

  function handlePress({ target, timeStamp }: PointerEvent) {
    const pressed = target as Element
    isWalking = false
    const focused = document.activeElement as HTMLElement
    const isClosing = focused.closest(LAYER) && !pressed.closest(`button, ${LINKS}, ${ROW}`)
    composer = pressed.closest(COMPOSER)
    leftLayerOn = isClosing || composer || pressed.closest(LAYER) ? location.href : null
    // A menu of the text's own can have fields.
    const isWriting = focused.matches(TEXTS) && !focused.closest(MENU)
    if (isWriting) left = leave(focused, pressed, timeStamp)
    else if (left && !pressed.closest(MENU)) left = leave(left.field, pressed, timeStamp)
    // After a look at the page, the user chooses the sender of a mail that is still empty, and then writes it.
    const text = pressed.closest('[data-compose-layout]')?.querySelector<HTMLElement>('[contenteditable=true]')
    if (text) left ??= { field: text, isNear: true, atMs: timeStamp }
  }
  /** A click into a mail's text is only seen by the focus that goes to its frame. */
  function handleBlur({ target, timeStamp }: FocusEvent) {
    if (!(target instanceof HTMLElement && target.matches(TEXTS))) return
    setTimeout(() => {
      const frame = document.activeElement
      if (frame instanceof HTMLIFrameElement) left = leave(target, frame, timeStamp)
    })
  }
  function handleKey(event: KeyboardEvent) {
    const { key, target, metaKey, ctrlKey } = event
    const element = target instanceof Element ? target : null
    const isForChip = CHIP_KEYS.test(key) || (isLetter(event) && !MARKS.test(key))
    const isTyping = isTypingTarget(target) || (element?.matches(CHIP) && isForChip)
    if (WALKING_KEYS.test(key)) isWalking = true
    else if (isTyping) isWalking = false
    if (key !== 'Tab' && (isTyping || element?.closest(`${LAYER}, ${COMPOSER}`))) {
      leftLayerOn = location.href
      composer = element!.closest(COMPOSER)
    } else if (WALKING_KEYS.test(key)) leftLayerOn = null
    if (!left?.field.checkVisibility() || left.field.closest('[inert]')) left = null
    // After a menu of the open mail, "r" answers that mail. In another one the answer would go to somebody else.
    const reader = element?.closest('[data-thread-reader]')
    const isBack =
      leftLayerOn === location.href && (!reader || (MARKS.test(key) && reader.contains(lastWritten() ?? null)))
    // After a saved note, Enter presses the button for the next one, and must not send the mail.
    const goesOn =
      composer?.checkVisibility() === false
        ? TEXT_KEYS.test(key) && key !== 'Enter'
        : ((MARKS.test(key) && !metaKey && !ctrlKey) || key === 'Enter') && !isWalking
    if (isBack && goesOn && !left?.isNear) left = halfWrittenText(event) ?? left
    if (key === 'Tab' && element?.matches(`${COMPOSER} :is([contenteditable], textarea)`))
      tabbed = element as HTMLElement
    else if (isTyping) tabbed = null
    else if (tabbed?.closest(COMPOSER)?.contains(element) && (isLetter(event) || isPaste(event)))
      left = { field: tabbed, isNear: true, atMs: event.timeStamp }
    if (!left || key === 'Shift' || element?.closest(MENU) || isForSelection(event, left)) return
    if (key === 'Tab' || isTyping) left = null
    else if (isForText(event, left) && !isCovered(left)) {
      const { field } = left
      left = null
      event.stopImmediatePropagation()
      focusAgain(field)
      if (field === tabbed && isBehindWord(field)) document.execCommand('insertText', false, CELL_GAP)
      // The browser writes where the focus is now, but only what the field would let it write, and no key of a mail's frame.
      const isTaken = !field.dispatchEvent(new KeyboardEvent(event.type, event))
      const isOfFrame = target instanceof HTMLIFrameElement && !metaKey && !ctrlKey
      if (isOfFrame && !isTaken && key.length === 1) document.execCommand('insertText', false, key)
      if (isOfFrame || isTaken) event.preventDefault()
    } else if (!left.isNear) left = null
  }
  window.addEventListener('pointerdown', handlePress, options)
  window.addEventListener('blur', handleBlur, options)
  window.addEventListener('keydown', handleKey, options)
  return () => controller.abort()
}
