/*
 * Reads an outbound draft from where its contents live and gives it one shape for both channels:
 * the part shown in the chat, the source for the composer, and the assistant's state. A LinkedIn
 * draft is kept whole in the assistant's records, while a mail is read from its mailbox row, with
 * only the state beside it. State is saved on the first change, so a draft without any reads as
 * FIRST_STATE.
 */
import type { ComposerHandoff } from '@zenqo/contracts/chat/composer-handoff.ts'
import type { EntityRef } from '@zenqo/contracts/chat/mutation-receipt.ts'
import type { OutboundDraft } from '@zenqo/contracts/chat/outbound-draft.ts'
import { isUuid } from '@zenqo/contracts/fields.ts'
import { createExclusiveSection } from '@zenqo/local-db/engine/exclusive-section.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { ownedBy, readRows } from '../../../database/query.ts'
import { defineRecords } from '../../../records/records.ts'
import type { AreaContext } from '../../area.ts'

/** What the assistant keeps beside a draft. A mail's contents are its row in the mailbox, so it is in Drafts too. */
export interface DraftState {
  /**
   * Counts for LinkedIn drafts; for mail, the row's draft_revision replaces it on reading.
   */
  revision: number
  status: OutboundDraft['status']
  scheduledFor: string | null
  /**
   * Its presence decides the channel: without it the id is looked up in the mailbox.
   */
  linkedIn?: { contact: EntityRef; body: string }
}
const draftRecords = defineRecords<DraftState>('actions.drafts')

/** Of a new draft, and of one in the mailbox that the assistant hasn't touched. */
const FIRST_STATE: DraftState = { revision: 1, status: 'draft', scheduledFor: null }

export interface Recipient {
  email: string
  name?: string | null | undefined
}

export interface Draft {
  state: DraftState
  part: OutboundDraft
  source: ComposerHandoff['source']
}

/** Between the check of a draft's revision and the save or send that relies on it, no other request may change it. */
export const draftSection = () => createExclusiveSection()

export function changeDraftState({ records }: AreaContext, draftId: string, changes: Partial<DraftState>) {
  const drafts = records(draftRecords)
  // Merged over what is saved, so a change of status keeps the revision and the LinkedIn contents.
  drafts.set(draftId, { ...(drafts.get(draftId) ?? FIRST_STATE), ...changes })
}

export async function readDraft(server: AreaContext, draftId: string): Promise<Draft | null> {
  const state = server.records(draftRecords).get(draftId) ?? FIRST_STATE
  if (!state.linkedIn) return isUuid(draftId) ? readMailDraft(server, draftId, state) : null
  const { contact, body } = state.linkedIn
  return {
    state,
    part: {
      ...commonFields(draftId, state),
      channel: 'linkedin_dm',
      mode: 'new',
      recipients: { to: [contact], cc: [], bcc: [] },
      body,
    },
    source: { channel: 'linkedin_dm', contactId: contact.id, sessionOwnerId: server.owner.userId },
  }
}

type MailSource = Extract<ComposerHandoff['source'], { channel: 'email' }>
type MailRow = Pick<MailSource, 'connectionId' | 'threadId' | 'inReplyTo' | 'references' | 'bodyHtml' | 'attachments'> &
  Record<'to' | 'cc' | 'bcc', Recipient[]> & {
    from: string
    subject: string
    body: string
    revision: number
    isSent: boolean
  }

async function readMailDraft(
  { database, owner }: AreaContext,
  draftId: string,
  saved: DraftState,
): Promise<Draft | null> {
  // The row qualifies as a draft or as outbound mail, so it can still be read after it was sent.
  // Bodies fall back from the message to mail_bodies, and an empty HTML body becomes null.
  const [row] = await readRows(
    database,
    sql<MailRow>`SELECT m.connection_id AS "connectionId", m.thread_id AS "threadId", m.in_reply_to AS "inReplyTo",
        m.references, nullif(coalesce(m.body_html, b.body_html), '') AS "bodyHtml", coalesce(m.attachments, '[]') AS attachments,
        coalesce(m.to_recipients, '[]') AS to, coalesce(m.cc_recipients, '[]') AS cc, coalesce(m.bcc_recipients, '[]') AS bcc,
        c.email AS from, coalesce(m.subject, '') AS subject, coalesce(m.body_text, b.body_text, '') AS body, m.draft_revision AS revision,
        NOT m.is_draft AS "isSent"
      FROM mailbox_messages m JOIN provider_connections c ON c.id = m.connection_id LEFT JOIN mail_bodies b ON b.message_id = m.id
      WHERE m.id = ${draftId} AND ${ownedBy(owner, 'm')} AND (m.is_draft OR m.is_outbound)`,
  )
  if (!row) return null
  // What isn't named here ends up in source as it is, so a column added to the query has to be
  // taken out here unless the composer should get it.
  const { to, cc, bcc, from, subject, body, revision, isSent, ...source } = row
  // The row has the last word: a saved state with revision 1 and status draft, read with a row at
  // revision 2 that is no longer a draft, gives revision 2 and sent.
  const state: DraftState = { ...saved, revision, ...(isSent && { status: 'sent' }) }
  const addresses = [...to, ...cc, ...bcc].map(({ email }) => email.toLowerCase())
  // At most 20 contacts, found across to, cc and bcc together; an address that no contact has adds
  // none.
  const recipientContacts = await readRows(
    database,
    sql<EntityRef>`SELECT 'contact' AS type, id, full_name AS label, primary_email AS secondary FROM contacts c
      WHERE ${ownedBy(owner, 'c')} AND primary_email = ANY (${addresses}::text[]) ORDER BY id LIMIT 20`,
  )
  return {
    state,
    part: {
      ...commonFields(draftId, state),
      channel: 'email',
      mode: source.inReplyTo ? 'reply' : 'new',
      recipients: { to: to.map(entityOf), cc: cc.map(entityOf), bcc: bcc.map(entityOf) },
      recipientContacts,
      from,
      subject,
      body,
      attachments: source.attachments.map(({ filename, size }) => ({ filename, size })),
    },
    source: { channel: 'email', ...source },
  }
}

/**
 * The secondary field is set only when there is a name, which is how recipientOf tells a name from
 * an address used as label.
 */
const entityOf = ({ email, name }: Recipient): EntityRef => ({
  type: 'email',
  id: email,
  label: name || email,
  ...(name && { secondary: email }),
})

export const recipientOf = ({ id, label, secondary }: EntityRef) => ({ email: id, ...(secondary && { name: label }) })

function commonFields(draftId: string, { revision, status, scheduledFor }: DraftState) {
  const capabilities: OutboundDraft['capabilities'] =
    status === 'draft' ? ['edit_inline', 'open_composer', 'copy', 'propose_send'] : ['copy']
  return {
    version: 1,
    kind: 'outbound_draft',
    draftId,
    revision,
    status,
    capabilities,
    ...(scheduledFor && { scheduledFor }),
  } as const
}
