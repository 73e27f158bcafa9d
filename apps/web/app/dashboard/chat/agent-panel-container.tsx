/*
 * Shows the assistant in the rail: a header with the chat controls, the transcript, and the
 * composer. The conversation comes from the chat store, while `view` says how the panel was opened
 * and may carry an action to send, which goes to a hook together with the page's context. Much of
 * the remaining code places the keyboard focus: in the field after a chat is started or chosen,
 * and back underneath after a send below a mail window or when the panel goes away.
 */
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { focusBefore, returnFocus } from '@zenqo/ui/layers/return-focus.ts'
import { useLayoutEffect, useRef } from 'react'
import { useAgentChatDispatch, useAgentChatSelector } from '../chat-session/use-agent-chat.ts'
import { homeConversationHref } from '../navigation/conversation-address.ts'
import { returnFocusUnderneath } from '../navigation/keep-focus.ts'
import { useLocalRouter } from '../navigation/router.ts'
import { type AgentLayer, useContextPanelDispatch } from '../rail/context-panel.tsx'
import { isTypingTarget } from '../shell-signals/typing-target.ts'
import { ChatTranscript } from './host/chat-transcript.tsx'
import { PanelComposer } from './panel/panel-composer.tsx'
import { QuickHistoryDropdown } from './panel/quick-history-dropdown.tsx'
import { QuestionPlace } from './question-place.tsx'
import { useChatPageContext } from './use-chat-page-context.ts'
import { usePendingAgentAction } from './use-pending-agent-action.ts'
import { focusUnlessTyping } from './use-reply-focus.ts'

/**
 * JSX takes a capitalised name as a component and can't use an index expression as a tag, hence
 * these constants.
 */
const NewChatGlyph = SEMANTIC_ICONS['action.newConversation']
const ExpandGlyph = SEMANTIC_ICONS['action.expand']
const CloseGlyph = SEMANTIC_ICONS['action.close']
const COPY = { title: 'Ask Qiro', newChat: 'New chat', expand: 'Open in full view', close: 'Close (Esc)' }

/** The assistant in the rail, beside any screen but Home. */
export function AgentPanelContainer({ view, onClose }: { view: AgentLayer; onClose: () => void }) {
  const { push } = useLocalRouter()
  const { clearAgentPendingAction } = useContextPanelDispatch()
  const { newConversation, hydrateConversation } = useAgentChatDispatch()
  const conversationId = useAgentChatSelector(state => state.conversationId)
  const isHydrating = useAgentChatSelector(state => state.isHydrating)
  // The focus helpers start from this element, and the composer's field is found inside it by a
  // query, because no ref to the field comes out of `PanelComposer`.
  const panel = useRef<HTMLElement>(null)
  // The callback for the pending action. It clears the action from the context panel, and then
  // decides whether the focus should leave the panel.
  function handleSent() {
    clearAgentPendingAction()
    // A mail's window lies above the next question. Who came from a text goes on there.
    const isCovered = [...document.querySelectorAll('[data-compose-layout]')].some(window => window.checkVisibility())
    // Both conditions are needed. With no visible mail window, or when the user came from
    // something other than a text field, the focus stays put, so that a follow-up can be typed
    // here.
    if (isCovered && isTypingTarget(focusBefore(panel.current) ?? null)) returnFocus({ from: panel.current })
  }
  const forgetSentAction = usePendingAgentAction(view.pendingAction, handleSent, useChatPageContext())

  // Nothing happens on mount: the returned function is the cleanup. A layout effect runs it within
  // the commit that removes the panel, whereas that of a plain effect could come after the focus
  // was lost with the DOM.
  useLayoutEffect(() => returnFocusUnderneath, [])
  const focusField = () => focusUnlessTyping(panel.current?.querySelector('textarea') ?? null)
  // Serves the header button and the history dropdown alike. The pending-action hook keeps its own
  // memory of what was sent, so it is reset along with the conversation.
  function startNewChat() {
    newConversation()
    forgetSentAction()
    focusField()
  }

  return (
    <section ref={panel} aria-label={COPY.title} className="flex h-full flex-col">
      <QuestionPlace focusField={focusField}>
        <header className="flex h-13 shrink-0 items-center border-b border-hairline pr-2.5 pl-5">
          <h2 className="type-title-3 flex-1 truncate text-ink-1">{COPY.title}</h2>
          <IconButton tooltip={COPY.newChat} disabled={isHydrating} onClick={startNewChat}>
            <NewChatGlyph />
          </IconButton>
          <QuickHistoryDropdown
            activeConversationId={conversationId}
            onSelect={id => {
              // Not awaited, so the field gets the focus at once and not when the conversation has
              // loaded.
              void hydrateConversation(id)
              focusField()
            }}
            onCreate={startNewChat}
          />
          <IconButton tooltip={COPY.expand} onClick={() => push(homeConversationHref(conversationId))}>
            <ExpandGlyph />
          </IconButton>
          <IconButton tooltip={COPY.close} onClick={onClose}>
            <CloseGlyph />
          </IconButton>
        </header>
        <div className="flex min-h-0 flex-1 flex-col">
          <ChatTranscript presentation="panel" />
        </div>
        {/* The minimised drafts would cover the composer's buttons. */}
        <div className="p-3 pt-1 in-[.zenqo-dashboard:has(>[data-draft-pills])]:pb-20">
          {/* A panel that a page opened by itself leaves the keyboard to that page. */}
          <PanelComposer autoFocus={view.source !== 'page-mount'} />
        </div>
      </QuestionPlace>
    </section>
  )
}
