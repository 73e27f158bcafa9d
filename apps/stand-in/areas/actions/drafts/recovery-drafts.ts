import type { OutboundDraft } from '@zenqo/contracts/chat/outbound-draft.ts'
import type { RecoveryDraft } from '@zenqo/contracts/mail/recovery-drafts.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { ownedBy, readRows } from '../../../database/query.ts'
import type { AreaContext } from '../../area.ts'
import { askRecords } from '../../asks/ask-records.ts'
import { readDraft } from './drafts.ts'

const MAX_DRAFTS = 10

function reviewNotes({ recipients, recipientContacts = [], subject }: OutboundDraft): string[] {
  const strangers = recipients.to.filter(
    ({ id }) => !recipientContacts.some(({ secondary }) => secondary === id.toLowerCase()),
  )
  return [
    ...(recipients.to.length === 0 ? ['It has no recipient yet.'] : []),
    ...strangers.map(({ id }) => `Check the address: ${id} is not one of your contacts.`),
    ...(subject ? [] : ['It has no subject yet.']),
  ]
}

/** The assistant's mail drafts that are still unsent, newest first. Those of an ask are decided on its card. */
export async function listRecoveryDrafts(server: AreaContext): Promise<RecoveryDraft[]> {
  const asked = server
    .records(askRecords)
    .values()
    .flatMap(({ draftIds }) => draftIds)
  const rows = await readRows(
    server.database,
    sql<{ id: string; createdAt: Date }>`SELECT id, created_at AS "createdAt" FROM mailbox_messages m
      WHERE ${ownedBy(server.owner, 'm')} AND folder = 'drafts' AND NOT is_deleted AND draft_origin = 'qiro'
        AND connection_id IN (SELECT id FROM provider_connections WHERE deactivated_at IS NULL)
        AND id <> ALL (${asked}::uuid[])
      ORDER BY created_at DESC, id LIMIT ${MAX_DRAFTS}`,
  )
  const items: RecoveryDraft[] = []
  for (const { id, createdAt } of rows) {
    const draft = (await readDraft(server, id))?.part
    if (draft?.status !== 'draft') continue
    items.push({
      instructionId: id,
      itemId: id,
      draftId: id,
      draft,
      title: draft.mode === 'reply' ? 'A reply that Qiro drafted' : 'A message that Qiro drafted',
      needsReview: reviewNotes(draft),
      createdAt: new Date(createdAt).toISOString(),
    })
  }
  return items
}
