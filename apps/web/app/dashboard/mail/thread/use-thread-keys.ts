import { useEffect, useEffectEvent } from 'react'
import { shortcutKey } from '../../shell-signals/shortcut-key.ts'
import { isTypingTarget, LAYERS, takesShortcuts } from '../../shell-signals/typing-target.ts'

/** By `shortcutKey`. A key without a handler is left to other listeners. */
export type ThreadKeys = Readonly<Record<string, (() => void) | undefined>>

/** Any other key that is held does its work once. */
const REPEATING_KEYS = ['j', 'k', 'Escape']

/** Listens on the document, which comes after the dock and before the rail. A hidden reader doesn't listen. */
export function useThreadKeys(keys: ThreadKeys) {
  const handleKey = useEffectEvent((event: KeyboardEvent) => {
    const { target } = event
    const key = shortcutKey(event)
    // Escape in Qiro's panel closes that, not the mail beside it.
    const isElsewhere = target instanceof Element && target.closest(`${LAYERS}, [data-conversation]`)
    if (event.defaultPrevented || isTypingTarget(target) || isElsewhere) return
    if (key.length === 1 && !takesShortcuts(target)) return
    const handler = keys[key]
    if (event.repeat && !REPEATING_KEYS.includes(key)) return
    if (!handler || (key !== 'Escape' && (event.metaKey || event.ctrlKey || event.altKey))) return
    event.preventDefault()
    if (key === 'Escape') event.stopImmediatePropagation()
    handler()
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent) => handleKey(event)
    document.addEventListener('keydown', listener)
    return () => document.removeEventListener('keydown', listener)
  }, [])
}
