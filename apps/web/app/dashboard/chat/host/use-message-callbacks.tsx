import type { PersonReference } from '@zenqo/contracts/chat/semantic-references.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useReceiptUndo } from '@zenqo/hooks/local-actions/use-receipt-undo.ts'
import { useMemo } from 'react'
import { useAgentChatDispatch } from '../../chat-session/use-agent-chat.ts'
import { useLocalRouter } from '../../navigation/router.ts'
import { useContextPanelDispatch } from '../../rail/context-panel.tsx'
import { applyChatUiAction } from '../cards/ui-action.ts'
import { openComputerFile } from '../computer-files.ts'
import type { ChatMessageCallbacks } from '../message/callbacks.ts'
import { useChatPageContext } from '../use-chat-page-context.ts'
import { chatObjectHref, chatPageHref, openChatPerson } from './chat-navigation.ts'
import { PendingJobCardLive } from './pending-job-card-live.tsx'
import { ChatPersonHoverChip } from './person-hover-chip.tsx'

/** Connects the cards and chips of a transcript to the rest of the application. */
export function useMessageCallbacks({
  onOpenComposer,
  onVote,
}: Required<Pick<ChatMessageCallbacks, 'onOpenComposer' | 'onVote'>>): ChatMessageCallbacks {
  const { push } = useLocalRouter()
  const rail = useContextPanelDispatch()
  const scope = useDashboardScope()
  const { sendMessage, reconcileConversation } = useAgentChatDispatch()
  const getPageContext = useChatPageContext()
  const onUndoReceipt = useReceiptUndo()

  return useMemo((): ChatMessageCallbacks => {
    const visit = (href: string | undefined) => void (href && push(href))
    const onOpenPerson = (person: PersonReference) => openChatPerson(rail.showProfile, person)
    return {
      onOpenComposer,
      onVote,
      onUndoReceipt,
      onOutdated: () => void reconcileConversation(),
      onOpenPerson,
      onOpenFile: file => openComputerFile(file, scope),
      onOpenCompany: ({ companyId, name }) => rail.showCompany(companyId, name),
      onOpenObject(reference) {
        visit(chatObjectHref(reference))
        // Their details would lie behind Qiro's panel.
        if (reference.kind === 'event' || reference.kind === 'task') rail.hideIdleAgent()
      },
      onNavigate: (page, entityId) => visit(chatPageHref(page, entityId)),
      onUiAction: action => applyChatUiAction({ push }, action),
      onDispatchUserTurn: text => sendMessage(text, getPageContext()),
      renderPersonChip: person => <ChatPersonHoverChip person={person} onOpen={onOpenPerson} />,
      renderPendingJob: payload => <PendingJobCardLive payload={payload} />,
    }
  }, [push, rail, scope, sendMessage, reconcileConversation, getPageContext, onUndoReceipt, onOpenComposer, onVote])
}
