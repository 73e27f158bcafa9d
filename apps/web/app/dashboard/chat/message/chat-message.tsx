import type { ReactNode } from 'react'
import type { ChatMessageView, Presentation } from '../transcript/message-view.ts'
import { AssistantMessage } from './assistant-message.tsx'
import type { ChatMessageCallbacks } from './callbacks.ts'
import { UserMessage } from './user-message.tsx'

const NO_CALLBACKS: ChatMessageCallbacks = {}

interface ChatMessageProps {
  message: ChatMessageView
  callbacks?: ChatMessageCallbacks | undefined
  presentation?: Presentation
  /** The thread's latest answer keeps its actions in view. */
  latest?: boolean
  memberBody?: ReactNode
}

export function ChatMessage(props: ChatMessageProps) {
  const { message, callbacks = NO_CALLBACKS, presentation = 'page', latest = false, memberBody } = props
  return message.role === 'user' ? (
    <UserMessage message={message} callbacks={callbacks} presentation={presentation} body={memberBody} />
  ) : (
    <AssistantMessage message={message} callbacks={callbacks} presentation={presentation} latest={latest} />
  )
}
