import type { Stop } from '@zenqo/contracts/time.ts'
import { shortcutKey } from '../../shell-signals/shortcut-key.ts'
import { isTypingTarget, LAYERS } from '../../shell-signals/typing-target.ts'

const TYPING_PAUSE_MS = 1500

const WRITING_KEYS = ['Backspace', 'Delete', 'Dead', 'Process']
/** Letters without a meaning as a shortcut on any page. */
const MERE_LETTER = /^(?![acefjknrsux])\p{L}$/u
/** Who archives, stars or marks a mail looks at that before another such key. As fast as this, "se" begins "see you". */
const WORD = /^([esu])(?!\1)[acefrsu]$/
const WORD_MS = 250

const isWriting = ({ key, ctrlKey, metaKey }: KeyboardEvent) =>
  !ctrlKey && !metaKey && (key.length === 1 || WRITING_KEYS.includes(key))

/**
 * When a field goes away while the user is typing in it, as when its row moves, the rest of the text would act as
 * shortcuts. So would a sentence that was begun in no field at all. Its keys do nothing until the user pauses. After Enter,
 * Escape, Tab or a click the field was left on purpose.
 */
export function ignoreOrphanedTyping(): Stop {
  const controller = new AbortController()
  const { signal } = controller
  /** Whether what is being written has a field. Null while nothing is written. */
  let hasField: (() => boolean) | null = null
  let last = { key: '', atMs: 0 }
  const isStray = (event: KeyboardEvent) =>
    isWriting(event) && !isTypingTarget(event.target) && !(event.target as Element).closest(LAYERS)
  function handleKey(event: KeyboardEvent) {
    const { target, timeStamp } = event
    if (event.key === 'Shift') return
    const key = shortcutKey(event)
    const pauseMs = timeStamp - last.atMs
    if (isStray(event) && pauseMs < WORD_MS && WORD.test(last.key + key)) hasField = () => false
    if (isTypingTarget(target)) hasField = isWriting(event) ? () => (target as Element).checkVisibility() : null
    else if (!hasField || hasField() || pauseMs >= TYPING_PAUSE_MS) hasField = null
    else if (isWriting(event) || key === 'Enter') {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    last = { key, atMs: timeStamp }
  }
  /** Comes after all shortcuts, among them the second keys that lead to another page. */
  function handleUnused(event: KeyboardEvent) {
    if (!event.defaultPrevented && isStray(event) && MERE_LETTER.test(shortcutKey(event))) hasField = () => false
  }
  window.addEventListener('keydown', handleKey, { capture: true, signal })
  window.addEventListener('keydown', handleUnused, { signal })
  window.addEventListener('pointerdown', () => (hasField = null), { capture: true, signal })
  return () => controller.abort()
}
