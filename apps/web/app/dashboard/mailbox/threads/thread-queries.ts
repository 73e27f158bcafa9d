import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { columnsOf, type SelectedRow, sql, sqlText } from '@zenqo/local-db/schema/sql.ts'
import {
  mailboxHeaderEqualsSql,
  mailboxReferenceIdsSql,
  mailboxReferencesContainSql,
} from '@zenqo/local-db/schema/tables/mail/mailbox-headers.ts'
import { mailboxMessages } from '@zenqo/local-db/schema/tables/mail/mailbox-messages.ts'
import { MAILBOX_METADATA_COLUMNS } from '../metadata-columns.ts'
import { MAX_HEADER_HOPS } from './header-links.ts'

export const THREAD_PAGE_SIZE = 120
export const THREAD_IDS_PAGE_SIZE = 500
const WINDOW_STEP = 60
const WINDOW_LEAD = 24

/** The start of the window that shows a position, with some messages before it. */
export const threadWindowStart = (position: number) =>
  Math.max(0, Math.floor((position - WINDOW_LEAD) / WINDOW_STEP) * WINDOW_STEP)

const COLUMNS = columnsOf(mailboxMessages, MAILBOX_METADATA_COLUMNS, 'm')
const IS_MESSAGE = sql`NOT m.is_draft AND m.folder <> 'drafts'`
export const MAIL_TIME = sql`COALESCE(m.received_at, m.sent_at, m.created_at)`
/** No index serves this form, so the planner has to take the far more selective one of the link. */
const IN_SEED_MAILBOX = sql`(m.user_id, m.workspace_id, m.connection_id)
  IS NOT DISTINCT FROM (seed.user_id, seed.workspace_id, seed.connection_id)`

/** The header indexes leave deleted rows out, so the trash is a branch of its own. */
const linkedBy = (condition: string) => sql`(
  SELECT m.id FROM mailbox_messages AS m WHERE m.is_deleted = false AND ${IN_SEED_MAILBOX} AND ${sqlText(condition)}
  UNION ALL SELECT m.id FROM trashed AS m WHERE ${sqlText(condition)})`

/**
 * Defines `seed`, and `selected`: the ids of the thread's members, drafts included. A conversation id alone decides;
 * without one, the provider's thread is widened along the reply headers. A seed in the trash also finds trashed mail.
 */
const threadMembershipSql = ({ userId, workspaceId }: AccountScope, seedId: string) => sql`
  WITH RECURSIVE seed AS MATERIALIZED (
    SELECT m.id, m.user_id, m.workspace_id, m.connection_id, m.conversation_id, m.folder,
      NULLIF(m.thread_id, '') AS thread_id, ${IS_MESSAGE} AND (NOT m.is_deleted OR m.folder = 'trash') AS is_admitted
    FROM mailbox_messages AS m WHERE m.id = ${seedId} AND m.user_id = ${userId} AND m.workspace_id = ${workspaceId}
  ), trashed AS MATERIALIZED (
    SELECT m.id, m.conversation_id, m.thread_id, m.rfc_message_id, m.in_reply_to, m."references"
    FROM seed, mailbox_messages AS m
    WHERE (SELECT folder = 'trash' FROM seed) AND m.folder = 'trash' AND m.is_deleted AND ${IN_SEED_MAILBOX}
  ), initial AS MATERIALIZED (
    SELECT ARRAY(
      SELECT seed.id
      UNION ${linkedBy('m.conversation_id = seed.conversation_id')}
      UNION ${linkedBy('seed.conversation_id IS NULL AND m.thread_id = seed.thread_id')}
    ) AS ids FROM seed WHERE is_admitted
  ), walk (pass, frontier, visited) AS (
    SELECT 0, ids, ids FROM initial
    UNION ALL
    SELECT pass + 1, found.ids, visited || found.ids FROM walk, seed, LATERAL (
      SELECT array_agg(DISTINCT linked.id) AS ids
      FROM mailbox_messages AS mail, LATERAL (
        SELECT parent.id
        FROM unnest(${sqlText(mailboxReferenceIdsSql('mail."references"'))} || mail.in_reply_to::text) AS named (id),
          LATERAL ${linkedBy(mailboxHeaderEqualsSql('m.rfc_message_id', "NULLIF(named.id, '')"))} AS parent
        UNION ALL ${linkedBy(mailboxHeaderEqualsSql('m.in_reply_to', "NULLIF(mail.rfc_message_id, '')"))}
        UNION ALL ${linkedBy(mailboxReferencesContainSql('m."references"', 'mail.rfc_message_id'))}
      ) AS linked
      WHERE seed.conversation_id IS NULL AND mail.id = ANY (frontier) AND linked.id <> ALL (visited)
    ) AS found
    WHERE pass < ${MAX_HEADER_HOPS} AND found.ids IS NOT NULL
  ), reached AS MATERIALIZED (
    SELECT unnest(frontier) AS id FROM walk
  ), anchors AS MATERIALIZED (
    SELECT array_agg(NULLIF(m.thread_id::text, '')) AS thread_ids,
      array_agg(NULLIF(m.rfc_message_id::text, '')) AS message_ids
    FROM mailbox_messages AS m WHERE m.id = ANY (ARRAY(SELECT id FROM reached)) AND ${IS_MESSAGE}
  ), selected AS (
    SELECT id FROM reached UNION SELECT id FROM seed
    UNION SELECT m.id FROM seed, anchors, mailbox_messages AS m
    WHERE m.folder = 'drafts' AND m.is_deleted = false AND m.is_draft AND ${IN_SEED_MAILBOX}
      AND (m.thread_id = ANY (thread_ids) OR m.in_reply_to = ANY (message_ids)
        OR ${sqlText(mailboxReferenceIdsSql('m."references"'))} && message_ids)
  )`
const MEMBERS = sql`mailbox_messages AS m WHERE m.id = ANY (ARRAY(SELECT id FROM selected))`

export type ThreadWindowRow = SelectedRow<typeof COLUMNS> & {
  /** The rank among the thread's messages, oldest first; null for a draft. */
  position: number | null
  total_count: number
  seed_index: number
  window_offset: number
}

/**
 * A window of the thread's messages from `offset`, or around the seed, oldest first. The seed, the newest draft, and
 * the first and the newest message come along wherever the window is, since the reader always shows them.
 */
export const threadMailboxSql = (scope: AccountScope, seedId: string, offset: number | null) => sql<ThreadWindowRow>`
  ${threadMembershipSql(scope, seedId)}, ordered AS MATERIALIZED (
    SELECT m.id, (row_number() OVER (ORDER BY ${MAIL_TIME}, m.id))::int - 1 AS position FROM ${MEMBERS} AND ${IS_MESSAGE}
  ), summary AS MATERIALIZED (
    SELECT *, COALESCE(${offset}::int,
      GREATEST(0, (seed_index - ${WINDOW_LEAD}::int) / ${WINDOW_STEP}::int * ${WINDOW_STEP}::int)) AS window_offset
    FROM (
      SELECT count(*)::int AS total_count, COALESCE(min(position) FILTER (WHERE id = ${seedId}), 0) AS seed_index
      FROM ordered
    ) AS counted
  ), shown AS (
    SELECT id FROM ordered, summary
    WHERE position IN (0, total_count - 1) OR position - window_offset BETWEEN 0 AND ${THREAD_PAGE_SIZE - 1}
    UNION SELECT id FROM seed
    UNION (SELECT m.id FROM ${MEMBERS} AND m.is_draft AND m.folder = 'drafts'
      ORDER BY m.updated_at DESC, m.id DESC LIMIT 1)
  )
  SELECT ${COLUMNS}, position, summary.* FROM summary, mailbox_messages AS m LEFT JOIN ordered USING (id)
  WHERE m.id = ANY (ARRAY(SELECT id FROM shown)) ORDER BY ${MAIL_TIME}, m.id`

/** A page of the ids of the thread's messages, ascending. */
export const threadMessageIdsSql = (scope: AccountScope, seedId: string, after: string | null) => sql<{ id: string }>`
  ${threadMembershipSql(scope, seedId)}
  SELECT m.id FROM ${MEMBERS} AND ${IS_MESSAGE} AND (${after}::uuid IS NULL OR m.id > ${after}::uuid)
  ORDER BY m.id LIMIT ${THREAD_IDS_PAGE_SIZE}`
