import { useState } from 'react'
import type { DraftByIdRecord } from '../../mailbox/draft-record.ts'
import { NO_SUBJECT } from '../../mailbox/inbox-email.ts'
import { useDraftById } from '../../mailbox/use-draft.ts'
import { useMessageBody } from '../../mailbox/use-message-body.ts'
import type { ComposeInitial, RecipientChip } from '../compose-initial.ts'
import type { ComposeSession } from '../compose-sessions.ts'
import { ComposeWindowView } from './compose-window-view.tsx'
import { useUnresolvedSession } from './use-unresolved-session.ts'

const OPEN_FAILED = 'Couldn’t open this draft. Check your connection and try again.'

export const isSavedDraft = ({ chatHandoff, mode, draftId }: ComposeInitial) =>
  !chatHandoff && mode === 'edit-draft' && draftId !== undefined

const toChips = (recipients: DraftByIdRecord['to']): RecipientChip[] =>
  recipients.map(({ email, name }) => (name ? { email, name } : { email }))

function storedValues(draft: DraftByIdRecord): ComposeInitial {
  const { connectionId, attachments, threadId, inReplyTo, references } = draft
  return {
    mode: 'edit-draft',
    draftId: draft.id,
    subject: draft.subject === NO_SUBJECT ? '' : draft.subject,
    bodyText: draft.bodyText,
    bodyHtml: draft.bodyHtml,
    to: toChips(draft.to),
    cc: toChips(draft.cc),
    bcc: toChips(draft.bcc),
    ...(connectionId && { accountId: connectionId }),
    ...(attachments.length > 0 && { attachments }),
    ...(threadId && { threadId }),
    ...(inReplyTo && { inReplyTo }),
    ...(references && { references }),
  }
}

/** Reads a draft once. No composer may open before its body is known, or it would save an empty one over it. */
function useSavedCompose(initial: ComposeInitial) {
  const [values, setValues] = useState<ComposeInitial | null>(null)
  const { draft, status } = useDraftById(values ? null : (initial.draftId ?? null))
  const hasBody = draft !== null && draft.bodyState !== 'body-unresolved'
  const body = useMessageBody({
    messageId: draft?.id ?? null,
    hasBody,
    nullBodyIsLoadedEmpty: draft?.providerMessageId === null,
  })
  if (!values && draft && (hasBody || body.status === 'loaded-empty')) setValues({ ...initial, ...storedValues(draft) })
  return { values, hasFailed: status === 'failure' || body.status === 'failure' }
}

export function SavedDraftSession({ session, initial }: { session: ComposeSession; initial: ComposeInitial }) {
  const { values, hasFailed } = useSavedCompose(initial)
  useUnresolvedSession(session, values !== null, hasFailed ? OPEN_FAILED : null)
  return values && <ComposeWindowView session={session} initial={values} person={null} />
}
