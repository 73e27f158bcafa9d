import type { Stop } from '@zenqo/contracts/time.ts'
import { isTypingTarget } from '../../shell-signals/typing-target.ts'

const TYPING_PAUSE_MS = 1500

const WRITING_KEYS = ['Backspace', 'Delete', 'Dead', 'Process']

const isWriting = ({ key, ctrlKey, metaKey }: KeyboardEvent) =>
  !ctrlKey && !metaKey && (key.length === 1 || WRITING_KEYS.includes(key))

/**
 * When a field goes away while the user is typing in it, as when its row moves, the rest of the text would act as
 * shortcuts. Its keys do nothing until the user pauses. After Enter, Escape, Tab or a click the field was left on purpose.
 */
export function ignoreOrphanedTyping(): Stop {
  const controller = new AbortController()
  const options = { capture: true, signal: controller.signal }
  let field: Element | null = null
  let lastKeyMs = 0
  function handleKey(event: KeyboardEvent) {
    const { key, target, timeStamp } = event
    if (key === 'Shift') return
    if (isTypingTarget(target)) field = isWriting(event) ? (target as Element) : null
    else if (!field || field.checkVisibility() || timeStamp - lastKeyMs >= TYPING_PAUSE_MS) field = null
    else if (isWriting(event) || key === 'Enter') {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    lastKeyMs = timeStamp
  }
  window.addEventListener('keydown', handleKey, options)
  window.addEventListener('pointerdown', () => (field = null), options)
  return () => controller.abort()
}
