import { useEffect, useRef, type RefObject } from 'react'
import type { AgentChatState } from '../chat-session/chat-state.ts'
import { isTurnRunning } from '../chat-session/turns.ts'
import { useAgentChatSelector } from '../chat-session/use-agent-chat.ts'
import { isFocusLost } from '../navigation/keep-focus.ts'
import { isTypingTarget } from '../shell-signals/typing-target.ts'
import { asksBack } from './composer/draft-text.ts'

export function focusUnlessTyping(field: HTMLElement | null): void {
  const focused = document.activeElement
  // The field of a page that was just hidden keeps the focus until the next frame.
  const isTyping = isTypingTarget(focused) && focused?.checkVisibility()
  if (!isTyping) field?.focus({ preventScroll: true })
}

function awaitsReply({ status, messages }: AgentChatState): boolean {
  const last = messages.at(-1)
  return status === 'idle' && last?.role === 'assistant' && asksBack(last.text)
}

/** Focuses the composer when an answer ends with a question, and after an edited question was sent. */
export function useReplyFocus(field: RefObject<HTMLElement | null>): void {
  const isRunning = useAgentChatSelector(state => isTurnRunning(state.status))
  const isAsked = useAgentChatSelector(awaitsReply)
  const wasRunning = useRef(isRunning)
  useEffect(() => {
    if (wasRunning.current && isAsked) focusUnlessTyping(field.current)
    if (!wasRunning.current && isRunning && isFocusLost()) field.current?.focus({ preventScroll: true })
    wasRunning.current = isRunning
  }, [isRunning, isAsked, field])
}
