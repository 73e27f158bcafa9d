import type { MailboxMessage } from '@zenqo/local-db/display/mail.ts'
import { useState } from 'react'
import { bodyStatus } from '../../mailbox/body-status.ts'
import type { StoredDraft } from '../../mailbox/use-draft.ts'
import { useMessageBodies } from '../../mailbox/use-message-body.ts'

const NOTHING_TO_OPEN: StoredDraft = { status: 'ready', draft: null }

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

  function bodyEntry(): StoredDraft {
    const isEmpty = status === 'loaded-empty' || snapshot.requests.get(id ?? '')?.outcome?.status === 'empty-response'
    if (body || isEmpty) return NOTHING_TO_OPEN
    return id && status === 'failure' ? { status, retry: () => repository?.retry(id) } : { status: 'loading' }
  }
  return { parent, bodyEntry: bodyEntry() }
}
