import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { columnsOf, type SelectedRow, sql } from '@zenqo/local-db/schema/sql.ts'
import { mailboxMessages } from '@zenqo/local-db/schema/tables/mail/mailbox-messages.ts'
import { folderFrom, LIST_COLUMNS, type ListRow } from '../windows/folder-queries.ts'

const DRAFT_COLUMNS = columnsOf(
  mailboxMessages,
  ['provider_message_id', 'in_reply_to', 'references', 'body_text', 'body_html'],
  'm',
)
export type DraftRow = ListRow & SelectedRow<typeof DRAFT_COLUMNS>

export const draftByIdSql = (draftId: string, scope: AccountScope) =>
  sql<DraftRow>`SELECT ${LIST_COLUMNS}, ${DRAFT_COLUMNS} ${folderFrom('drafts', null, scope)} AND m.id = ${draftId}`

/** Doesn't read the saves themselves, which can be megabytes of pictures. */
export const pendingDraftSavesSql = (workspaceId: string, draftId: string) => sql<{ id: string }>`
  SELECT id FROM _outbox JOIN _outbox_submissions ON operation_id = id
  WHERE _outbox.workspace_id = ${workspaceId} AND op = 'mail.draftSave' AND status <> 'synced'
    AND affected_rows -> 0 ->> 'id' = ${draftId}`

/** A scheduled mail counts as sent: nothing is left to do in its composer. One sent at once is queued for a moment. */
export const sentComposeDraftSql = (draftId: string, { userId, workspaceId }: AccountScope) =>
  sql<{ pending: boolean; scheduled: boolean }>`
    SELECT EXISTS (${pendingDraftSavesSql(workspaceId, draftId)}) AS pending,
      folder = 'scheduled' AND scheduled_at > updated_at + interval '1 minute' AS scheduled
    FROM mailbox_messages
    WHERE id = ${draftId} AND user_id = ${userId} AND workspace_id = ${workspaceId} AND (folder = 'scheduled'
      OR (folder = 'sent' AND NOT is_draft AND is_outbound AND status = 'sent' AND sent_at IS NOT NULL))`

/** Always one row. Read together, since a notice of the draft would otherwise go before it is known that it was sent. */
export const draftOutcomeSql = (draftId: string, scope: AccountScope) =>
  sql<{ is_draft: boolean; sent: { pending: boolean; scheduled: boolean } | null }>`
    SELECT EXISTS (SELECT ${folderFrom('drafts', null, scope)} AND m.id = ${draftId}) AS is_draft,
      (SELECT to_json(sent) FROM (${sentComposeDraftSql(draftId, scope)}) sent) AS sent`

/**
 * A rejected save leaves the outbox, and is filed in the conflict log under its own id. `queued` counts the changes up to
 * the last of these saves.
 */
export const draftSaveSettlementSql = (workspaceId: string, draftId: string, saveIds: readonly string[]) =>
  sql<{ pending: boolean; rejected: boolean; queued: number }>`
    SELECT EXISTS (${pendingDraftSavesSql(workspaceId, draftId)}) AS pending, EXISTS (
      SELECT FROM _conflict_log WHERE kind = 'rejection' AND op = 'mail.draftSave' AND row_id = ANY (${saveIds}::text[])
    ) AS rejected, (
      SELECT count(*)::int FROM _outbox
      WHERE workspace_id = ${workspaceId} AND status <> 'synced' AND id <= ANY (${saveIds}::text[])
    ) AS queued`

export interface DraftSyncRow {
  pending: boolean
  /** Milliseconds since the Unix epoch. */
  rejected_at: number | null
}

export const draftSyncStateSql = (workspaceId: string, draftId: string) => sql<DraftSyncRow>`
  SELECT EXISTS (${pendingDraftSavesSql(workspaceId, draftId)}) AS pending, (
    SELECT max(ts)::float8 FROM _conflict_log
    WHERE kind = 'rejection' AND op = 'mail.draftSave' AND dropped_payload -> 'op' -> 'payload' ->> 'id' = ${draftId}
  ) AS rejected_at`
