import type { Ref, RefObject } from 'react'
import { queueInputsForNextMessage } from '../../chat-session/queued-inputs.ts'
import { useAgentChatSelector } from '../../chat-session/use-agent-chat.ts'
import { useQiroThread } from '../../chat/conversation-queries.ts'
import { composerPlaceholder, QiroComposer } from '../../chat/qiro-composer.tsx'
import { useQiroComposer } from '../../chat/use-qiro-composer.ts'
import { useReplyFocus } from '../../chat/use-reply-focus.ts'
import { useSettingsShortcut } from '../../navigation/use-settings-shortcut.ts'

const TEXTING_COPY = 'This thread continues by text. Asking here starts a new chat.'

interface HomeAskBarProps {
  inConversation: boolean
  hasThread: boolean
  autoFocus: boolean
  selectionPending: boolean
  /** A question or a voice message has been sent. */
  onAsked: () => void
  onAskInNewChat: (text: string) => void
  inputRef: RefObject<HTMLTextAreaElement | null>
  ref: Ref<HTMLDivElement>
}

/** Reads the draft itself, so that a key renders nothing else of Home. */
export function HomeAskBar(props: HomeAskBarProps) {
  const { inConversation, hasThread, selectionPending, onAsked, onAskInNewChat, ...passed } = props
  const { send, voice, ...composer } = useQiroComposer({ selectionPending })
  const conversationId = useAgentChatSelector(state => state.conversationId)
  const texting = useQiroThread(conversationId !== null)
  const isTexting = texting.linked && conversationId !== null && texting.conversationId === conversationId
  useReplyFocus(passed.inputRef)
  // The shell leaves this shortcut to text fields, and this one has the focus from the start.
  useSettingsShortcut(target => target === passed.inputRef.current)

  function submit(text: string) {
    if (isTexting) {
      queueInputsForNextMessage(composer.files.take())
      // Now, while it is this conversation's draft. The new chat may have one of its own.
      composer.onDraftChange('')
      onAskInNewChat(text)
    } else send(text)
    onAsked()
    return !isTexting
  }
  const onVoiceMessage: typeof voice.onVoiceMessage = (...recorded) => {
    voice.onVoiceMessage(...recorded)
    onAsked()
  }

  return (
    <QiroComposer
      {...composer}
      {...passed}
      {...(isTexting ? { statusText: TEXTING_COPY } : { voice: { ...voice, onVoiceMessage } })}
      onSubmit={submit}
      placeholder={composerPlaceholder(hasThread)}
      raised={inConversation}
      menuPlacement={inConversation ? 'above' : 'below'}
      className={inConversation ? 'min-h-0 [anchor-name:--composer]' : 'min-h-34'}
    />
  )
}
