import { useEffect, useState } from 'react'
import { useStoredDraft } from '../../mailbox/use-draft.ts'
import type { ComposeInitial } from '../core/compose-initial.ts'
import { type ComposeSession, endCompose } from '../compose-sessions.ts'
import { storedValues } from '../core/stored-draft.ts'
import { takeOverDraft } from '../core/draft-holders.ts'
import { ComposeWindowView } from './compose-window-view.tsx'
import { useUnresolvedSession } from './use-unresolved-session.ts'

const OPEN_FAILED = 'Couldn’t open this draft. Check your connection and try again.'

export const isSavedDraft = ({ chatHandoff, mode, draftId }: ComposeInitial) =>
  !chatHandoff && mode === 'edit-draft' && draftId !== undefined

/** Reads a draft once. No composer may open before its body is known, or it would save an empty one over it. */
export function SavedDraftSession({ session, initial }: { session: ComposeSession; initial: ComposeInitial }) {
  const { id } = session
  const { draftId = null } = initial
  const [isFree, setFree] = useState(false)
  useEffect(() => {
    if (draftId) void takeOverDraft(draftId).then(isTaken => (isTaken ? setFree(true) : endCompose(id)))
  }, [id, draftId])

  const [values, setValues] = useState<ComposeInitial | null>(null)
  const stored = useStoredDraft(isFree && !values ? draftId : null)
  if (!values && stored.status === 'ready' && stored.draft) setValues({ ...initial, ...storedValues(stored.draft) })
  useUnresolvedSession(session, values !== null, stored.status === 'failure' ? OPEN_FAILED : null)
  return values && <ComposeWindowView session={session} initial={values} person={null} />
}
