import { useEffect, useEffectEvent, useMemo, type ComponentProps } from 'react'
import { threadWorkingLine } from '../../chat-session/thread.ts'
import { turnStopLineCoversError } from '../../chat-session/turn-stop.ts'
import { useAgentChatDispatch, useAgentChatSelector } from '../../chat-session/use-agent-chat.ts'
import { useThreadHost } from '../../chat-session/use-thread-host.ts'
import { useChatComposer } from '../../compose/use-chat-composer.tsx'
import { useMessageActions } from '../message/use-message-actions.ts'
import { showsThinkingLine } from '../transcript/message-view.ts'
import { Transcript } from '../transcript/transcript.tsx'
import { TurnErrorRow } from '../transcript/turn-error-row.tsx'
import { usePendingVoiceEntries } from '../voice/use-pending-voice-entries.tsx'
import { createEntryBuilder } from './transcript-entries.tsx'
import { useMessageCallbacks } from './use-message-callbacks.tsx'

type ChatTranscriptProps = Pick<ComponentProps<typeof Transcript>, 'presentation' | 'onScroll' | 'children'>

/** The open conversation, on Home and in the panel. `children` take the place of the thread. */
export function ChatTranscript({ presentation, ...props }: ChatTranscriptProps) {
  const turns = useAgentChatSelector(state => state.messages)
  const status = useAgentChatSelector(state => state.status)
  const error = useAgentChatSelector(state => state.error)
  const conversationId = useAgentChatSelector(state => state.conversationId)
  const { busy, sendCount, editableId, openWork, tryAgain, reload } = useThreadHost()
  const { editMessage, voteMessage } = useMessageActions()
  const { openComposer, composer: marker } = useChatComposer()
  const callbacks = useMessageCallbacks({ onOpenComposer: openComposer, onVote: voteMessage })
  useCurrentCards(
    turns.some(({ toolParts }) => toolParts.length > 0),
    marker !== null,
  )

  const buildEntries = useMemo(() => createEntryBuilder(presentation, callbacks), [presentation, callbacks])
  const hiddenId = openWork?.hiddenId
  const sent = useMemo(
    () => buildEntries(turns, { hiddenId, editableId, onEdit: editMessage, onTryAgain: tryAgain }),
    [buildEntries, turns, hiddenId, editableId, editMessage, tryAgain],
  )
  const pending = usePendingVoiceEntries(conversationId)
  const entries = useMemo(() => [...sent, ...pending], [sent, pending])

  const hasFailed =
    (error !== null && !turnStopLineCoversError(turns, error)) ||
    (presentation === 'page' && openWork?.state === 'failed')
  return (
    <>
      {marker}
      <Transcript
        {...props}
        {...{ presentation, conversationId, entries, busy, sendCount }}
        working={threadWorkingLine(showsThinkingLine(status, turns), openWork)}
        error={hasFailed ? <TurnErrorRow onRetry={reload ?? tryAgain} detail={error} /> : undefined}
      />
    </>
  )
}

/** What a card shows, such as a draft, can be changed in a compose window, or anywhere while the transcript is hidden. */
function useCurrentCards(hasCards: boolean, isComposing: boolean): void {
  const { reconcileConversation } = useAgentChatDispatch()
  const refresh = useEffectEvent(() => void (hasCards && reconcileConversation()))
  useEffect(() => {
    if (!isComposing) refresh()
  }, [isComposing])
}
