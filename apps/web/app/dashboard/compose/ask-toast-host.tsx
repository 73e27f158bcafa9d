import { systemTime } from '@zenqo/contracts/time.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useEffect, useState, useSyncExternalStore } from 'react'
import { toast } from 'sonner'
import type { AgentChatState } from '../chat-session/chat-state.ts'
import { useAgentChatSelector } from '../chat-session/use-agent-chat.ts'
import { useScheme } from '../mail-body/use-scheme.ts'
import { LEGACY_CHAT_PATH } from '../navigation/conversation-address.ts'
import { usePathname } from '../navigation/router.ts'
import { AskCard } from './notices/ask-card.tsx'
import { askIdOf, askInvite, refreshAskComposer } from './ask-drafts.ts'
import { createAskToasts } from './notices/ask-toasts.ts'
import { composeSessions, useComposeSessions } from './compose-sessions.ts'
import { answerDeskAsk, readDeskAsk, readOpenDeskAsks } from './notices/desk-asks.ts'
import { useChatComposer } from './use-chat-composer.tsx'

/** Retained views keep their rows while hidden, so only a visible row counts. */
const isChatOnScreen = () =>
  location.pathname.startsWith(LEGACY_CHAT_PATH) ||
  [...document.querySelectorAll('[data-thread-row]')].some(row => row.checkVisibility())

const hasComposer = (askId: string) => composeSessions().some(session => askIdOf(session) === askId)

/** Changes whenever the assistant may have raised or revised an ask. */
const askSignal = ({ status, messages }: AgentChatState) =>
  [status, ...messages.slice(-2).map(turn => `${turn.raisedAsks?.join() ?? ''}/${turn.workSteps.length}`)].join('|')

/** Keeps the assistant's most pressing ask in front of the user, as a toast that never times out. */
export function AskToastHost() {
  const scope = useDashboardScope()
  return scope && <AskToast key={`${scope.userId}:${scope.workspaceId}`} />
}

function AskToast() {
  const { openAskComposer, saveAskDrafts } = useChatComposer()
  const [store] = useState(() =>
    createAskToasts({
      time: systemTime,
      readOpenDeskAsks,
      readDeskAsk,
      answerDeskAsk,
      askInvite,
      saveAskDrafts,
      refreshAskComposer,
      hasComposer,
      isChatOnScreen,
      isPageVisible: () => document.visibilityState === 'visible',
    }),
  )
  const { shown, busy, issue } = useSyncExternalStore(store.subscribe, store.getState)
  const scheme = useScheme()

  useEffect(() => {
    const stop = store.start()
    const refresh = () => document.visibilityState === 'visible' && void store.refresh()
    window.addEventListener('focus', refresh)
    document.addEventListener('visibilitychange', refresh)
    return () => {
      stop()
      window.removeEventListener('focus', refresh)
      document.removeEventListener('visibilitychange', refresh)
    }
  }, [store])

  const signal = useAgentChatSelector(askSignal)
  const composers = useComposeSessions()
    .flatMap(session => askIdOf(session) ?? [])
    .join()
  const path = usePathname()
  // oxlint-disable-next-line react/exhaustive-effect-dependencies -- each change is a reason to read again
  useEffect(() => void store.refresh(), [store, signal, composers])
  // oxlint-disable-next-line react/exhaustive-effect-dependencies -- the chat comes and goes with the path
  useEffect(() => store.reconsider(), [store, path, composers])

  const toastId = shown && `ask:${shown.ask.id}`
  useEffect(() => (toastId ? () => void toast.dismiss(toastId) : undefined), [toastId])
  useEffect(() => {
    if (!shown || !toastId) return
    const { ask, phase } = shown
    const card = (
      <div data-theme={scheme} className="flex w-full justify-end">
        {/* A changed ask replaces the card, so that no key or click meant for the old version answers the new one. */}
        <AskCard
          key={ask.actionHash}
          askId={ask.id}
          face={ask.face}
          phase={phase}
          accepts={ask.accepts}
          busy={busy}
          issue={issue}
          onEdit={() => void store.edit(ask, openAskComposer)}
          onLeft={() => void store.answer(ask, 'not_now')}
          onKeep={() => void store.answer(ask, 'not_now', true)}
          onVerb={() => void store.answer(ask, 'approve')}
        />
      </div>
    )
    const style = { padding: 0, background: 'none', boxShadow: 'none' }
    toast.custom(() => card, { id: toastId, duration: Infinity, dismissible: false, unstyled: true, style })
  }, [store, shown, toastId, busy, issue, scheme, openAskComposer])

  return null
}
