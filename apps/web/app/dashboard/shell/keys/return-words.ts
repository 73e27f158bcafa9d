import type { Stop } from '@zenqo/contracts/time.ts'
import { focusAgain } from '../../navigation/keep-focus.ts'
import { openText } from '../../shell-signals/half-written.ts'
import { LAYERS, takesShortcuts } from '../../shell-signals/typing-target.ts'

/** The letters of a word follow each other faster than this. */
const WORD_MS = 350
/** With the next letter, "n" leads to another page. */
const WORD_START = /^(?!n)[\p{L}\d]$/u
/** Moves, ticks, and what is done to several mails in a row. No word begins so. */
const SHORTCUTS = /^(?:[jkx]{2}|x.|[eu][jk]|(.)\1)$/

function take(event: KeyboardEvent) {
  event.preventDefault()
  event.stopImmediatePropagation()
}

/**
 * Single letters are shortcuts, and a word is none: beside a half-written text it goes on there, whatever the user has looked
 * at since. Its first letter would archive the open mail, or send the reply to all. So a letter waits for the next one.
 */
export function returnWords(): Stop {
  const controller = new AbortController()
  let held: KeyboardEvent | null = null
  /** The letter, and a space right before it, which may have scrolled the page or opened a row. */
  let typed = ''
  let isReleasing = false

  function release() {
    const event = held
    if (!event) return
    held = null
    isReleasing = true
    event.target!.dispatchEvent(new KeyboardEvent(event.type, event))
    isReleasing = false
  }
  function handleKey(event: KeyboardEvent) {
    const { key, target, repeat, metaKey, ctrlKey } = event
    if (isReleasing || key === 'Shift') return
    const isWriting = key.length === 1 && !repeat && !metaKey && !ctrlKey
    const isStray = isWriting && takesShortcuts(target) && !(target as Element).closest(LAYERS)
    const text = isStray ? openText() : null
    if (held && text && !SHORTCUTS.test(held.key + key)) {
      held = null
      take(event)
      focusAgain(text)
      return void document.execCommand('insertText', false, typed + key)
    }
    release()
    typed = (typed === ' ' ? ' ' : '') + (isStray ? key : '')
    if (!text || !WORD_START.test(key)) return
    take(event)
    held = event
    setTimeout(() => held === event && release(), WORD_MS)
  }
  window.addEventListener('keydown', handleKey, { capture: true, signal: controller.signal })
  return () => controller.abort()
}
