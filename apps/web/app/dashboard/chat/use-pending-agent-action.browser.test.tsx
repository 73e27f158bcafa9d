import type { TurnPageContext } from '@zenqo/contracts/chat/turn-request.ts'
import { render } from '@zenqo/ui/testing/render.ts'
import { createRef, type Ref, useEffect, useEffectEvent, useImperativeHandle, useState } from 'react'
import { flushSync } from 'react-dom'
import { expect, test, vi } from 'vitest'
import type { AgentChatDispatch, AgentChatState } from '../chat-session/chat-state.ts'
import { type ChatStatus, isTurnRunning } from '../chat-session/turns.ts'
import { AgentChatContext, useAgentChatSelector } from '../chat-session/use-agent-chat.ts'
import type { PendingAgentAction } from '../shell-signals/agent-panel.ts'
import { usePendingAgentAction } from './use-pending-agent-action.ts'

const ID = 'abcdef00-0000-4000-8000-000000000001'

let openPage: TurnPageContext = {}

function Holder({ ref }: { ref: Ref<(action: PendingAgentAction) => void> }) {
  const [action, setAction] = useState<PendingAgentAction | null>(null)
  useImperativeHandle(ref, () => setAction)
  usePendingAgentAction(
    action,
    () => setAction(null),
    () => openPage,
  )
  return null
}

/** Something else that waits for the end of an answer. */
function Rival({ onIdle }: { onIdle: (() => void) | undefined }) {
  const isIdle = useAgentChatSelector(state => state.status === 'idle')
  const act = useEffectEvent(() => onIdle?.())
  useEffect(() => {
    if (isIdle) act()
  }, [isIdle])
  return null
}

function mount(initial: Partial<AgentChatState>, onIdle?: ChatStatus) {
  let state = { status: 'idle', isHydrating: false, conversationId: ID, messages: [], ...initial } as AgentChatState
  const listeners = new Set<() => void>()
  const update = (change: Partial<AgentChatState>) => {
    state = { ...state, ...change }
    for (const listener of listeners) listener()
  }
  const subscribe = (listener: () => void) => {
    listeners.add(listener)
    return () => listeners.delete(listener)
  }
  const sendMessage = vi.fn<AgentChatDispatch['sendMessage']>(() => update({ status: 'submitted' }))
  const newConversation = vi.fn(() => update({ conversationId: null }))
  const editDraft = vi.fn<AgentChatDispatch['editDraft']>()
  const store = {
    getState: () => state,
    subscribe,
    dispatch: {
      sendMessage,
      newConversation,
      editDraft,
      canSendIn: () => !isTurnRunning(state.status),
    } as unknown as AgentChatDispatch,
  }
  const holder = createRef<(action: PendingAgentAction) => void>()
  render(
    <AgentChatContext value={store}>
      <Rival onIdle={onIdle && (() => update({ status: onIdle }))} />
      <Holder ref={holder} />
    </AgentChatContext>,
  )
  return {
    sendMessage,
    newConversation,
    request: (action: PendingAgentAction) => flushSync(() => holder.current?.(action)),
    editDraft,
    assignId: (conversationId: string) => flushSync(() => update({ conversationId })),
    open: (conversationId: string, status: ChatStatus) => flushSync(() => update({ status, conversationId })),
    endTurn: () => flushSync(() => update({ status: 'idle' })),
  }
}

test('a prompt goes out after an error; a repeat is dropped during its turn, and sent after it', () => {
  const { request, endTurn, sendMessage, newConversation } = mount({ status: 'error' })
  request({ kind: 'prompt', text: 'Hi' })
  request({ kind: 'prompt', text: 'Hi' })
  endTurn()
  expect(sendMessage).toHaveBeenCalledTimes(1)
  request({ kind: 'prompt', text: 'Hi' })
  expect(sendMessage).toHaveBeenCalledTimes(2)
  expect(newConversation).not.toHaveBeenCalled()
})

test('a prompt that waits does not cut off a message that is sent first', () => {
  const { request, endTurn, sendMessage } = mount({ status: 'streaming' }, 'submitted')
  request({ kind: 'prompt', text: 'Hi' })
  endTurn()
  expect(sendMessage).not.toHaveBeenCalled()
})

test('a prompt that waits for the running turn is about the page on which it was asked', () => {
  const { request, endTurn, sendMessage } = mount({ status: 'streaming' })
  const asked = (openPage = { pageContext: 'profile' })
  request({ kind: 'prompt', text: 'Hi' })
  openPage = {}
  endTurn()
  expect(sendMessage.mock.calls).toEqual([['Hi', asked]])
})

test.each<ChatStatus>(['idle', 'streaming'])(
  'a prompt that waits in a new chat goes to its draft when the user opens another conversation (%s)',
  status => {
    const { request, assignId, open, editDraft, sendMessage } = mount({ status: 'submitted', conversationId: null })
    request({ kind: 'prompt', text: 'Hi' })
    assignId(ID)
    expect(editDraft).not.toHaveBeenCalled()
    open('another', status)
    expect(sendMessage).not.toHaveBeenCalled()
    expect(editDraft.mock.calls).toEqual([[ID, expect.any(Function)]])
    expect(editDraft.mock.calls[0]![1]('Typed')).toBe('Typed\nHi')
  },
)

const ask = { kind: 'prepared_ask', source: { tile: 'actions', rowId: 'r' }, act: 'reconnect' } as const

test.each<[PendingAgentAction, string, object]>([
  [
    { kind: 'mail_reply', messageId: ID, accountId: null, subject: null },
    'Reply: this email',
    { pageContext: 'inbox' },
  ],
  [{ kind: 'mail_reply', messageId: ID, accountId: 'x', subject: null }, 'Draft a reply to the email I have open.', {}],
  [
    { kind: 'meeting_prep', eventId: ID, title: null },
    'Prep: this meeting',
    { pageContext: 'other', pageEntityRef: { id: ID } },
  ],
  [
    { ...ask, subject: { kind: 'contact', id: ID } },
    'Reconnect',
    { pageEntityRef: { kind: 'contact' }, workingContext: { rowId: 'r' } },
  ],
])('another action waits for the running turn, and starts its own conversation (%#)', (action, text, context) => {
  const { request, endTurn, sendMessage, newConversation } = mount({ status: 'streaming' })
  request(action)
  expect(newConversation).not.toHaveBeenCalled()
  endTurn()
  expect(newConversation).toHaveBeenCalledBefore(sendMessage)
  expect(sendMessage.mock.calls).toMatchObject([[text, context]])
})
