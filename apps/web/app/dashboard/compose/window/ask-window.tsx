import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { toast } from 'sonner'
import { ASK_OPEN_FAILED, askMessages, onAskComposerRefresh, openAskDraft } from '../ask-drafts.ts'
import { chatComposeInitial } from '../chat-composer.ts'
import type { ComposeInitial } from '../compose-initial.ts'
import type { ComposeRequest, ComposeSession } from '../compose-sessions.ts'
import type { ComposeCore } from '../use-compose-core.ts'
import { ComposeWindowView } from './compose-window-view.tsx'
import { personOf } from './person.ts'

interface AskComposeWindowProps {
  session: ComposeSession
  initial: ComposeInitial
  ask: NonNullable<ComposeRequest['ask']>
}

/** Steps through the drafts of an ask, and shows the assistant's revisions as long as the user has no edits. */
export function AskComposeWindow({ session, initial, ask: { askId, drafts } }: AskComposeWindowProps) {
  const owner = useDashboardScope()
  const [shown, setShown] = useState({ index: Math.max(0, drafts.indexOf(initial.draftId ?? '')), initial })
  const [busy, setBusy] = useState(false)
  const core = useRef<ComposeCore>(null)
  /** Only the latest load may change what is shown. */
  const turn = useRef(0)

  /** Returns whether the draft is now shown. `wants` is asked after each request. */
  async function load(index: number, wants: (revision: number) => boolean): Promise<boolean> {
    const draftId = drafts[index]
    if (!draftId || !owner) return false
    const ownTurn = ++turn.current
    const previews = await askMessages(askId, 'messages=summary')
    const revision = previews?.find(preview => preview.draftId === draftId)?.revision
    if (revision === undefined || !wants(revision)) return false
    const handoff = await openAskDraft({ askId, draftId, revision, owner })
    if (!handoff || ownTurn !== turn.current || !wants(revision)) return false
    setShown({ index, initial: chatComposeInitial(handoff) })
    return true
  }

  async function step(index: number) {
    setBusy(true)
    if (!(await load(index, () => true))) toast.error(ASK_OPEN_FAILED)
    setBusy(false)
  }

  const refresh = useEffectEvent(() => {
    if (busy) return
    void load(shown.index, revision => {
      const { current } = core
      return current !== null && !current.isDirty && !current.sending && revision > (current.chatRevision() ?? Infinity)
    })
  })
  useEffect(() => onAskComposerRefresh(askId, () => refresh()), [askId])
  const isOpen = session.phase === 'open'
  useEffect(() => {
    if (!isOpen) return undefined
    window.addEventListener('focus', refresh)
    return () => window.removeEventListener('focus', refresh)
  }, [isOpen])

  return (
    <ComposeWindowView
      key={`${shown.initial.draftId}:${shown.initial.chatHandoff?.draft.revision}`}
      session={session}
      initial={shown.initial}
      person={personOf(shown.initial)}
      coreOut={core}
      steps={drafts.length > 1 ? { index: shown.index, count: drafts.length, busy, onStep: step } : undefined}
    />
  )
}
