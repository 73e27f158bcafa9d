import { isUuid } from '@zenqo/contracts/fields.ts'
import { useEffect, useRef } from 'react'
import type { AgentChatTurn } from '../turns.ts'

const CANONICAL_RETRY_LATER_MS = 30_000
const CANONICAL_RETRY_MAX = 3

/** Reads the history again, later and on each return to the window, while the last answer is only the streamed copy. */
export function useCanonicalRetry(messages: readonly AgentChatTurn[], idle: boolean, reread: () => unknown): void {
  const last = messages.at(-1)
  const awaitedId = idle && last?.role === 'assistant' && !isUuid(last.id) ? last.id : null
  const attempts = useRef({ id: awaitedId, count: 0 })

  useEffect(() => {
    if (awaitedId === null) return
    if (attempts.current.id !== awaitedId) attempts.current = { id: awaitedId, count: 0 }
    // Focus and visibility events arrive together, and count once.
    let hasJustTried = false
    const attempt = () => {
      if (document.visibilityState !== 'visible' || hasJustTried || attempts.current.count >= CANONICAL_RETRY_MAX)
        return
      hasJustTried = true
      setTimeout(() => {
        hasJustTried = false
      })
      attempts.current.count += 1
      reread()
    }
    const timer = setTimeout(attempt, CANONICAL_RETRY_LATER_MS)
    document.addEventListener('visibilitychange', attempt)
    window.addEventListener('focus', attempt)
    return () => {
      clearTimeout(timer)
      document.removeEventListener('visibilitychange', attempt)
      window.removeEventListener('focus', attempt)
    }
  }, [awaitedId, reread])
}
