import type { MailboxMessage } from '@zenqo/local-db/display/mail.ts'
import { useState } from 'react'
import { bodyStatus } from '../../mailbox/body-status.ts'
import type { DraftRecord } from '../../mailbox/draft-record.ts'
import { useDraftById } from '../../mailbox/use-draft.ts'
import { useMessageBodies, useMessageBody } from '../../mailbox/use-message-body.ts'

/** Something that a dock needs before it can be built. */
export type DockEntry =
  | { status: 'ready'; draft: DraftRecord | null }
  | { status: 'loading' }
  | { status: 'failure'; retry: () => void }

const NOTHING_TO_OPEN: DockEntry = { status: 'ready', draft: null }

/** A saved draft with its body. An empty answer for a draft that the provider holds is a failure, not an empty draft. */
export function useDraftEntry(draftId: string | null): DockEntry {
  const record = useDraftById(draftId)
  const { draft } = record
  const body = useMessageBody({
    messageId: draft?.bodyState === 'body-unresolved' ? draft.id : null,
    nullBodyIsLoadedEmpty: !draft?.providerMessageId,
  })
  if (!draftId) return NOTHING_TO_OPEN
  if (record.status === 'failure') return { status: 'failure', retry: () => void record.retry() }
  if (!draft) return { status: 'loading' }
  if (draft.bodyState !== 'body-unresolved' || body.status === 'loaded-empty') return { status: 'ready', draft }
  if (body.status === 'failure') return { status: 'failure', retry: body.retry }
  if (body.status !== 'loaded') return { status: 'loading' }
  return {
    status: 'ready',
    draft: { ...draft, bodyText: body.row?.body_text ?? '', bodyHtml: body.row?.body_html ?? '' },
  }
}

/** The message that a dock answers, with the body that it quotes. */
export interface DockParent {
  row: MailboxMessage
  body: { html: string | null; text: string | null } | null
}

/**
 * Demands the parent's body. Row and body are kept once seen: the loaded window moves on, and a hidden reader's bodies
 * leave memory, but the user's reply must lose neither its dock nor its quote. `bodyEntry` is ready once the body is
 * there or known to be empty.
 */
export function useDockParent(id: string | null, loadedRow: MailboxMessage | undefined) {
  const { repository, snapshot } = useMessageBodies(id ? [id] : [])
  const { status } = bodyStatus(snapshot, { messageId: id })
  const content = status === 'loaded' ? snapshot.rows.find(row => row.id === id) : undefined

  const [kept, keep] = useState<DockParent | null>(null)
  const last = kept?.row.id === id ? kept : null
  const row = loadedRow ?? last?.row
  const body = last?.body ?? (content ? { html: content.body_html, text: content.body_text } : null)
  const isUnchanged = row === last?.row && body === (last?.body ?? null)
  const parent = row && !isUnchanged ? { row, body } : last
  if (parent !== kept) keep(parent)

  function bodyEntry(): DockEntry {
    const isEmpty = status === 'loaded-empty' || snapshot.requests.get(id ?? '')?.outcome?.status === 'empty-response'
    if (body || isEmpty) return NOTHING_TO_OPEN
    return id && status === 'failure' ? { status, retry: () => repository?.retry(id) } : { status: 'loading' }
  }
  return { parent, bodyEntry: bodyEntry() }
}
