import type { Stop } from '@zenqo/contracts/time.ts'
import { keepTypeAhead } from '../../compose/type-ahead.ts'
import { focusAgain } from '../../navigation/keep-focus.ts'
import { openText } from '../../shell-signals/half-written.ts'
import { isPaste, isTypingTarget, LAYERS, takesShortcuts } from '../../shell-signals/typing-target.ts'
import { takeKey } from './take-key.ts'

/** The letters of a word follow each other faster than this, also when two fingers type. */
const WORD_MS = 450
/** Between two sentences. */
const PAUSE_MS = 1500
/** A user who sees that a shortcut did nothing presses it again, but no sooner. */
const AGAIN_MS = 500
const WORD_START = /^[\p{L}\d]$/u
/**
 * Moves, ticks, what leads to another page, the same one again, or one that opens a mail and what is written there. Hardly a
 * word begins so. A space ends one that was begun elsewhere, as in "loo" and "k at it".
 */
const SHORTCUTS =
  /^(?!. )(?:x.|j[^aiou]|k[^aeimno]|[esu]j|[eu]k|n[fhinqst]|r[^aehiou]|f[^aeijloruy]|c[^aehiloruy]|([^o])\1|\p{Ll}\p{Lu})$/u
const NOTHING = { key: '', atMs: -PAUSE_MS }
const REPLIES = /^[afr]$/
const REPLY = '[data-thread-reader] [data-composer]'
const REPLY_MS = 1000

/**
 * Single letters are shortcuts, and a word is none: beside a half-written text it goes on there, whatever the user has looked
 * at since. Its first letter would archive the open mail, or send the reply to all. So a letter waits for the next one, until
 * one has been a shortcut: who works through a list by keyboard goes on so.
 */
export function returnWords(): Stop {
  const controller = new AbortController()
  const options = { capture: true, signal: controller.signal }
  let held: KeyboardEvent | null = null
  /** The letter, and the space or marks right before it. The space may have scrolled the page or opened a row. */
  let typed = ''
  let areShortcuts = false
  /** The last letter of words that have no place. */
  let lost = NOTHING
  let isPressing = false

  function press(target: EventTarget, event: KeyboardEvent) {
    isPressing = true
    target.dispatchEvent(new KeyboardEvent(event.type, event))
    isPressing = false
  }
  function release() {
    const event = held
    if (!event) return
    held = null
    areShortcuts = true
    press(event.target!, event)
  }
  function handleKey(event: KeyboardEvent) {
    const { key, target, repeat, metaKey, ctrlKey, timeStamp: atMs } = event
    if (isPressing || key === 'Shift') return
    if (isTypingTarget(target)) areShortcuts = false
    // The second key has led back into the text, as a space does. The first was its word.
    if (held && isTypingTarget(target)) {
      document.execCommand('insertText', false, held.key)
      held = null
      return
    }
    const isElsewhere = takesShortcuts(target) && !(target as Element).closest(LAYERS)
    if (isPaste(event) && isElsewhere) {
      const text = openText()
      if (text instanceof HTMLElement) focusAgain(text)
      return
    }
    const isStray = key.length === 1 && !repeat && !metaKey && !ctrlKey && isElsewhere
    const text = isStray && !areShortcuts ? openText() : null
    if (isStray && atMs - lost.atMs < PAUSE_MS) {
      const isAgain = key === lost.key && (/[jk]/.test(key) || atMs - lost.atMs >= AGAIN_MS)
      lost = isAgain ? NOTHING : { key, atMs }
      if (!isAgain) return takeKey(event)
    }
    if (held && text && !SHORTCUTS.test(held.key + key)) {
      held = null
      takeKey(event)
      if (text === 'unclear') return void (lost = { key, atMs })
      focusAgain(text)
      return void document.execCommand('insertText', false, typed.replace(/ +/, ' ') + key)
    }
    if (held && isStray) {
      const opensReply = REPLIES.test(held.key)
      takeKey(event)
      release()
      if (opensReply) keepTypeAhead(REPLY, REPLY_MS)
      // The first may have moved the focus.
      return press(document.activeElement!, event)
    }
    release()
    typed = isStray ? (/^[\s,.;:!()]+$/.test(typed) ? typed : '') + key : ''
    if (!text || !WORD_START.test(key)) return
    takeKey(event)
    held = event
    setTimeout(() => held === event && release(), WORD_MS)
  }
  function handlePress() {
    areShortcuts = false
    lost = NOTHING
  }
  window.addEventListener('keydown', handleKey, options)
  window.addEventListener('pointerdown', handlePress, options)
  return () => controller.abort()
}
