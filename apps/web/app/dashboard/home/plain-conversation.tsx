import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Input } from '@zenqo/ui/forms/input.tsx'
import { memo, type SubmitEvent } from 'react'
import { TurnStopLine } from '../chat-session/turn-stop-line.tsx'
import { turnStopLineCoversError } from '../chat-session/turn-stop.ts'
import { isTurnRunning, type AgentChatTurn } from '../chat-session/turns.ts'
import { useAgentChatDispatch, useAgentChatSelector } from '../chat-session/use-agent-chat.ts'
import { useThreadHost } from '../chat-session/use-thread-host.ts'
import { homeConversationHref } from '../navigation/conversation-address.ts'
import { usePrimaryViewReady } from '../navigation/primary-view.tsx'
import { useLocalRouter } from '../navigation/router.ts'
import { homePageContext } from './use-home-conversation.ts'

const COPY = {
  ask: 'Ask Qiro',
  send: 'Send',
  stop: 'Stop',
  newChat: 'New chat',
  tryAgain: 'Try again',
  busy: 'Thinking…',
}

/** The open conversation as plain text, with a field for the next question. */
export function PlainConversation({ className }: { className: string }) {
  usePrimaryViewReady(true)
  return (
    <div className="flex h-full flex-col">
      {/* A reversed column stays scrolled to its end while the answer grows. */}
      <div className={`flex min-h-0 flex-1 flex-col-reverse overflow-y-auto ${className}`}>
        <div className="mb-auto flex flex-col gap-(--thread-reply) px-6 pt-16 pb-6">
          <Turns />
          <StatusLine />
        </div>
      </div>
      <div className={className}>
        <QuestionField />
      </div>
    </div>
  )
}

function Turns() {
  const messages = useAgentChatSelector(state => state.messages)
  return (
    <ol aria-label="Conversation" className="flex flex-col gap-(--thread-reply)">
      {messages.map(turn => (
        <Turn key={turn.id} turn={turn} />
      ))}
    </ol>
  )
}

const Turn = memo(function Turn({ turn: { role, text, stop } }: { turn: AgentChatTurn }) {
  const bubble = role === 'user' ? 'self-end rounded-2xl bg-ink-1/6 px-4 py-2' : ''
  return (
    <li data-role={role} className="flex flex-col gap-(--thread-tight)">
      <p className={`type-body whitespace-pre-wrap text-ink-1 ${bubble}`}>{text}</p>
      {stop && <TurnStopLine reason={stop} />}
    </li>
  )
})

function StatusLine() {
  const { busy, tryAgain } = useThreadHost()
  const error = useAgentChatSelector(state => state.error)
  const isCovered = useAgentChatSelector(state => turnStopLineCoversError(state.messages, state.error))
  if (!busy && !error) return null
  return (
    <p role="status" className="type-caption flex items-center gap-3 text-ink-3">
      {busy && COPY.busy}
      {!isCovered && error}
      {tryAgain && (
        <Button variant="secondary" size="sm" onClick={tryAgain}>
          {COPY.tryAgain}
        </Button>
      )}
    </p>
  )
}

function QuestionField() {
  const { push } = useLocalRouter()
  const { sendMessage, setDraft, stop, newConversation } = useAgentChatDispatch()
  const draft = useAgentChatSelector(state => state.draft)
  const isRunning = useAgentChatSelector(state => isTurnRunning(state.status))

  const submit = (event: SubmitEvent) => {
    event.preventDefault()
    if (isRunning) return
    sendMessage(draft, homePageContext())
    setDraft('')
  }
  const startOver = () => {
    newConversation()
    push(homeConversationHref())
  }
  return (
    <form onSubmit={submit} className="flex items-center gap-2 px-6 pb-6">
      <Input
        aria-label={COPY.ask}
        placeholder={COPY.ask}
        value={draft}
        onChange={event => setDraft(event.target.value)}
      />
      {isRunning ? (
        <Button key="stop" type="button" variant="secondary" onClick={stop}>
          {COPY.stop}
        </Button>
      ) : (
        <Button key="send" type="submit" disabled={!draft.trim()}>
          {COPY.send}
        </Button>
      )}
      <Button type="button" variant="tertiary" onClick={startOver}>
        {COPY.newChat}
      </Button>
    </form>
  )
}
