import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useState } from 'react'
import { toast } from 'sonner'
import { isTypingTarget } from '../../shell-signals/typing-target.ts'
import { ASK_OPEN_FAILED, openNewestAskDraft } from '../ask-drafts.ts'
import { chatComposeInitial } from '../sending/chat-composer.ts'
import type { ComposeInitial } from '../core/compose-initial.ts'
import type { ComposeRequest, ComposeSession } from '../compose-sessions.ts'
import { keepTypeAhead } from '../type-ahead.ts'
import { ComposeWindowView } from './compose-window-view.tsx'
import { personOf } from './person.ts'

/** Until the user has read that. */
const FAILURE_NOTICE_MS = 2000

/** Whether the user has clicked back into the shown mail meanwhile, and goes on with that. */
function hasReturned(): boolean {
  const field = document.activeElement
  return isTypingTarget(field) && field?.closest('[data-compose-layout]') !== null
}

interface AskComposeWindowProps {
  session: ComposeSession
  initial: ComposeInitial
  ask: NonNullable<ComposeRequest['ask']>
}

/** Steps through the drafts of an ask. */
export function AskComposeWindow({ session, initial, ask: { askId, drafts } }: AskComposeWindowProps) {
  const owner = useDashboardScope()
  const [shown, setShown] = useState({ index: Math.max(0, drafts.indexOf(initial.draftId ?? '')), initial })
  const [busy, setBusy] = useState(false)

  async function step(index: number) {
    setBusy(true)
    const handoff = owner && (await openNewestAskDraft({ askId, draftId: drafts[index]!, owner }))
    if (hasReturned()) return setBusy(false)
    if (handoff) setShown({ index, initial: chatComposeInitial(handoff) })
    else {
      // The rest of the sentence was for the next mail too.
      keepTypeAhead(undefined, FAILURE_NOTICE_MS)
      toast.error(ASK_OPEN_FAILED)
    }
    setBusy(false)
  }

  return (
    <ComposeWindowView
      key={shown.index}
      session={session}
      initial={shown.initial}
      person={personOf(shown.initial)}
      steps={drafts.length > 1 ? { index: shown.index, count: drafts.length, busy, onStep: step } : undefined}
    />
  )
}
