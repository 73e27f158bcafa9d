import type { Stop } from '@zenqo/contracts/time.ts'
import { shortcutKey } from '../../shell-signals/shortcut-key.ts'
import { openText } from '../../shell-signals/half-written.ts'
import { isTypingTarget, LAYERS } from '../../shell-signals/typing-target.ts'
import { takeKey } from './take-key.ts'
import { GOES_ON, WORD_MS } from './word.ts'

const TYPING_PAUSE_MS = 1500
/** A user who sees that a key did nothing presses it again, but no sooner. */
const AGAIN_MS = 500

const WRITING_KEYS = ['Backspace', 'Delete', 'Dead', 'Process']
const MODIFIERS = ['Shift', 'Alt', 'AltGraph', 'Control', 'Meta', 'CapsLock']
/** Letters without a meaning as a shortcut on any page. */
const MERE_LETTER = /^(?![acefjknrsux])\p{L}$/u
/** Two shortcuts, or the beginning of a word such as "see" or "use". */
const WORD_START = /^(?:e[afrs]|s[acefru]|u[rs])$/
/** No word has one of them twice in a row. */
const MOVES = /^[jk]$/

const isWriting = ({ key, ctrlKey, metaKey }: KeyboardEvent) =>
  !ctrlKey && !metaKey && (key.length === 1 || WRITING_KEYS.includes(key))
const isStray = (event: KeyboardEvent) =>
  isWriting(event) && !isTypingTarget(event.target) && !(event.target as Element).closest(LAYERS)

/**
 * When a field goes away while the user is typing in it, as when its row moves, the rest of the text would act as
 * shortcuts. So would a sentence that was begun in no field at all. Its keys do nothing until the user pauses, or presses the
 * same one again. After Enter, Escape, Tab or a click the field was left on purpose.
 */
export function ignoreOrphanedTyping(): Stop {
  const controller = new AbortController()
  const { signal } = controller
  /** Whether what is being written has a field. Null while nothing is written. */
  let hasField: (() => boolean) | null = null
  let last = { key: '', atMs: 0 }
  /** A shortcut that waits until no letter has made it part of a word. */
  let held: KeyboardEvent | null = null
  let isReleasing = false

  function press(event: KeyboardEvent, target: EventTarget) {
    isReleasing = true
    target.dispatchEvent(new KeyboardEvent(event.type, event))
    isReleasing = false
  }
  function release() {
    if (held) press(held, held.target!)
    held = null
  }
  function handleKey(event: KeyboardEvent) {
    if (isReleasing || MODIFIERS.includes(event.key)) return
    const { target, timeStamp } = event
    const key = shortcutKey(event)
    const pauseMs = timeStamp - last.atMs
    const isWord = isStray(event) && pauseMs < WORD_MS
    const isAgain = key === last.key && (MOVES.test(key) || pauseMs >= AGAIN_MS)
    if (held && isWord && GOES_ON.test(key)) {
      held = null
      hasField = () => false
    }
    const focused = document.activeElement
    release()
    // "e" has archived a row, and "j" goes on from the next one.
    if (focused === target && document.activeElement !== focused && isStray(event)) {
      takeKey(event)
      last = { key, atMs: timeStamp }
      return press(event, document.activeElement!)
    }
    if (isTypingTarget(target)) hasField = isWriting(event) ? () => (target as Element).checkVisibility() : null
    else if (!hasField || hasField() || pauseMs >= TYPING_PAUSE_MS || isAgain) hasField = null
    else if (isWriting(event) || key === 'Enter') takeKey(event)
    else hasField = null
    if (!hasField && isWord && WORD_START.test(last.key + key) && !openText()) {
      takeKey(event)
      held = event
      setTimeout(() => held === event && release(), WORD_MS)
    }
    last = { key, atMs: timeStamp }
  }
  /** Comes after all shortcuts, among them the second keys that lead to another page. */
  function handleUnused(event: KeyboardEvent) {
    if (!event.defaultPrevented && isStray(event) && MERE_LETTER.test(shortcutKey(event))) hasField = () => false
  }
  window.addEventListener('keydown', handleKey, { capture: true, signal })
  window.addEventListener('keydown', handleUnused, { signal })
  // Not `pointerdown`: a click right after another one may come without it.
  window.addEventListener('mousedown', () => (hasField = null), { capture: true, signal })
  return () => controller.abort()
}
