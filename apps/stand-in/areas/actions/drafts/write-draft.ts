/*
 * Creates drafts and saves edits to them. The content of a mail goes to the mailbox table through
 * `saveMail`, while its schedule and revision go to the draft state; a LinkedIn message is written
 * to the draft state alone. Each function ends by reading the draft back, so callers get what was
 * stored.
 */
import type { EntityRef } from '@zenqo/contracts/chat/mutation-receipt.ts'
import type { DraftEdits } from '@zenqo/contracts/chat/outbound-draft.ts'
import { DraftSaveSchema } from '@zenqo/contracts/operations/mail.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import type { z } from 'zod'
import { queryRows } from '../../../database/query.ts'
import type { AreaContext } from '../../area.ts'
import { saveDraft } from '../../mail/send.ts'
import { refuse } from '../refuse.ts'
import { changeDraftState, type Draft, readDraft, type Recipient, recipientOf } from './drafts.ts'

export type NewMail = Omit<z.input<typeof DraftSaveSchema>, 'id' | 'connectionId'> & { connectionId?: string }

export async function createMailDraft(server: AreaContext, { scheduledFor = null, ...mail }: NewMail): Promise<Draft> {
  const id = crypto.randomUUID()
  // The origin marks the row as the assistant's, by which `listRecoveryDrafts` finds it. The work
  // account is used unless the mail names a connection.
  await saveMail(server, { connectionId: server.owner.work.id, ...mail, id }, 'qiro')
  changeDraftState(server, id, { scheduledFor })
  return (await readDraft(server, id))!
}

export async function createLinkedInDraft(server: AreaContext, { id, label }: EntityRef, body: string): Promise<Draft> {
  const draftId = crypto.randomUUID()
  changeDraftState(server, draftId, { linkedIn: { contact: { type: 'contact', id, label }, body } })
  return (await readDraft(server, draftId))!
}

/** Saves the edits as the draft's next revision. */
export async function editDraft(
  server: AreaContext,
  { state, part, source }: Draft,
  edits: DraftEdits,
): Promise<Draft> {
  const { draftId, recipients } = part
  // These defaults apply to `undefined` only, so a null `scheduledFor` in the edits clears the
  // time.
  const { body = part.body, scheduledFor = state.scheduledFor } = edits
  const revision = state.revision + 1
  if (source.channel === 'email') {
    // A list in the edits replaces the whole old one: an empty list removes everybody, a missing
    // one keeps the recipients.
    const listOf = (role: 'to' | 'cc' | 'bcc') =>
      edits[role]?.map(withoutEmptyName) ?? recipients[role].map(recipientOf)
    // A new text without its HTML must not go out with the old HTML.
    const bodyHtml = edits.bodyHtml ?? (body === part.body ? source.bodyHtml : null)
    // This comes before the state change because it may refuse the mail, and a refused edit must
    // not raise the revision.
    await saveMail(server, {
      id: draftId,
      connectionId: edits.connectionId ?? source.connectionId,
      to: listOf('to'),
      cc: listOf('cc'),
      bcc: listOf('bcc'),
      subject: edits.subject ?? part.subject,
      bodyText: body,
      bodyHtml: bodyHtml ?? '',
      attachments: source.attachments,
    })
    changeDraftState(server, draftId, { revision, scheduledFor })
  } else changeDraftState(server, draftId, { revision, linkedIn: { contact: recipients.to[0]!, body } })
  return (await readDraft(server, draftId))!
}

/**
 * Leaves the `name` key out when the name is empty, instead of saving an empty one.
 */
const withoutEmptyName = ({ email, name }: Recipient) => ({ email, ...(name && { name }) })

/**
 * The draft and its origin are written in one transaction, so a new row can't stay behind
 * unmarked. Edits pass no origin and skip that update.
 */
async function saveMail(
  { database, owner, time }: AreaContext,
  mail: z.input<typeof DraftSaveSchema>,
  origin?: 'qiro',
) {
  const { data: draft } = DraftSaveSchema.safeParse(mail)
  if (!draft) throw refuse('VALIDATION', 'Check the recipients and the subject of this draft.')
  await database.write(async transaction => {
    await saveDraft(transaction, owner, draft, time.now())
    if (origin)
      await queryRows(
        transaction,
        sql`UPDATE mailbox_messages SET draft_origin = ${origin}, draft_revision = 1 WHERE id = ${draft.id}`,
      )
  })
}
