import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { sql, sqlText } from '@zenqo/local-db/schema/sql.ts'
import { BODY_PREVIEW_BYTES, CONTENT_ROW_LIMIT, type ContentRow, VIEWPORT_BODY_BYTES } from '../message-content.ts'
import { MAILBOX_METADATA_COLUMNS } from '../metadata-columns.ts'

// All of these are about `mailbox_messages m`. `ctid` and `xmin` change with every update of a row.

const ROW_IDENTITY = sql`json_build_array(
  m.tableoid::text, m.ctid::text, m.xmin::text, m.id, m.user_id, m.workspace_id, m.connection_id, m.message_id,
  m.provider_message_id, m.rfc_message_id, m.thread_id, m.is_draft, m.folder, m.draft_revision, m.updated_at::text,
  m.body_html IS NULL, m.body_text IS NULL
)::text`

const OWNER_IDENTITY = sql`(
  SELECT json_build_array(
    o.tableoid::text, o.ctid::text, o.xmin::text, o.owner_user_id, o.version, o.mirror_version, o.mirror_hash
  )::text
  FROM _schema_version o WHERE o.id = 1 AND o.owner_user_id = m.user_id::text
)`

const CONNECTION_IDENTITY = sql`(
  SELECT json_build_array(
    c.tableoid::text, c.ctid::text, c.xmin::text, c.id, c.user_id, c.workspace_id, c.provider, c.external_account_id,
    c.email, c.state
  )::text
  FROM provider_connections c
  WHERE c.id = m.connection_id AND c.user_id = m.user_id AND c.workspace_id = m.workspace_id AND c.deactivated_at IS NULL
)`

/**
 * Looks for the id as a whole JSON string, at any depth of any unsynced operation's payload. A draft's can be megabytes of
 * pictures, and names no other mail.
 */
const PENDING_INTENT = sql`(
  SELECT CASE WHEN bool_or(o.status = 'failed') THEN 'failed' WHEN count(*) > 0 THEN 'pending' END
  FROM _outbox o
  WHERE o.workspace_id = m.workspace_id::text AND o.status <> 'synced'
    AND CASE WHEN o.op = 'mail.draftSave' THEN EXISTS (
      SELECT FROM _outbox_submissions WHERE operation_id = o.id AND affected_rows -> 0 ->> 'id' = m.id::text
    ) ELSE strpos(lower(o.payload::text), '"' || m.id::text || '"') > 0 END
)`

const METADATA = sqlText(
  `json_build_object(${MAILBOX_METADATA_COLUMNS.map(name => `'${name}', m."${name}"`).join(', ')})`,
)

const BODY_BYTES = sql`(coalesce(octet_length(m.body_html), 0) + coalesce(octet_length(m.body_text), 0)
  + coalesce(octet_length(m.content_split::text), 0))`

/** Mail in Trash is marked as deleted, and can still be read. */
const readable = ({ userId, workspaceId }: AccountScope) =>
  sql`m.user_id = ${userId} AND m.workspace_id = ${workspaceId} AND (m.is_deleted = false OR m.folder = 'trash')`

/** Bodies of `fullIds` come whole; the others only as far as the preview budgets reach, in the order of their ids. */
export const messageContentSql = (scope: AccountScope, ids: readonly string[], fullIds: readonly string[]) =>
  sql<ContentRow>`
    SELECT id, row_identity, owner_identity, connection_identity, metadata, pending_intent, has_body, has_body_value,
      has_content_split, local_draft, body_included,
      CASE WHEN body_included THEN body_html END AS body_html,
      CASE WHEN body_included THEN body_text END AS body_text,
      CASE WHEN body_included THEN content_split END AS content_split
    FROM (
      SELECT *, id = ANY (${fullIds}::uuid[]) OR (
        bytes <= ${BODY_PREVIEW_BYTES}
        AND sum(bytes) FILTER (WHERE bytes <= ${BODY_PREVIEW_BYTES}) OVER (ORDER BY id) <= ${VIEWPORT_BODY_BYTES}
      ) AS body_included
      FROM (
        SELECT m.id, m.connection_id, m.body_html, m.body_text, m.content_split, ${BODY_BYTES} AS bytes,
          ${ROW_IDENTITY} AS row_identity, ${OWNER_IDENTITY} AS owner_identity,
          ${CONNECTION_IDENTITY} AS connection_identity, ${METADATA} AS metadata, ${PENDING_INTENT} AS pending_intent,
          coalesce(octet_length(m.body_html), 0) + coalesce(octet_length(m.body_text), 0) > 0 AS has_body,
          m.body_html IS NOT NULL OR m.body_text IS NOT NULL AS has_body_value,
          m.content_split IS NOT NULL AS has_content_split,
          m.is_draft AND m.provider_message_id IS NULL AS local_draft
        FROM mailbox_messages m WHERE m.id = ANY (${ids}::uuid[]) AND ${readable(scope)}
      ) message
      WHERE owner_identity IS NOT NULL AND (connection_id IS NULL OR connection_identity IS NOT NULL)
    ) content
    ORDER BY id LIMIT ${CONTENT_ROW_LIMIT}`

/** Its result never changes, but as a live query it reports every change of the tables that content is read from. */
export const CONTENT_WATCH_SQL = `
  SELECT 1 AS changed FROM mailbox_messages, _schema_version, provider_connections, _outbox WHERE false
  UNION ALL SELECT 1`

/** True for the message only while nothing has changed since `row` was read, and no local change is unsynced. */
export const unchangedSince = (scope: AccountScope, row: ContentRow) => sql`
  m.id = ${row.id} AND ${readable(scope)} AND ${ROW_IDENTITY} = ${row.row_identity}
  AND ${OWNER_IDENTITY} = ${row.owner_identity}
  AND ${CONNECTION_IDENTITY} IS NOT DISTINCT FROM ${row.connection_identity}::text AND ${PENDING_INTENT} IS NULL`

export const messageBodyIdentityKey = (row: ContentRow) =>
  JSON.stringify([row.row_identity, row.owner_identity, row.connection_identity])
