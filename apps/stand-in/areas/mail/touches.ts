import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { sql, type Sql } from '@zenqo/local-db/schema/sql.ts'
import { ownedBy, type Queryable, queryRows } from '../../database/query.ts'

/**
 * Notes mails as touches of the contacts who wrote them to the user or got them from the user, and the last touch that
 * follows. `which` may name the mail `m` and its recipient or sender `r`.
 */
export const noteMailTouches = (on: Queryable, account: AccountScope, which: Sql = sql`true`) =>
  queryRows(
    on,
    sql`WITH noted AS (
        INSERT INTO contact_touches
          (contact_id, user_id, workspace_id, channel, direction, occurred_at, source_type, source_id, metadata)
        SELECT r.contact_id, m.user_id, m.workspace_id, 'email', CASE WHEN m.is_outbound THEN 'outbound' ELSE 'inbound' END,
          m.received_at, 'mailbox_messages', m.id, jsonb_build_object('snippet', m.snippet)
        FROM message_recipients AS r JOIN mailbox_messages AS m ON m.id = r.message_id
        WHERE ${ownedBy(account, 'm')} AND r.contact_id IS NOT NULL AND (r.role = 'from') <> m.is_outbound AND ${which}
        ON CONFLICT DO NOTHING RETURNING contact_id, direction, occurred_at
      ), latest AS (
        SELECT contact_id, max(occurred_at) AS at, max(occurred_at) FILTER (WHERE direction = 'inbound') AS inbound_at,
          max(occurred_at) FILTER (WHERE direction = 'outbound') AS outbound_at
        FROM noted GROUP BY contact_id
      )
      UPDATE contacts AS c SET
        last_touch_channel = CASE WHEN c.last_touch_at > latest.at THEN c.last_touch_channel ELSE 'email' END,
        last_touch_at = greatest(c.last_touch_at, latest.at),
        last_inbound_at = greatest(c.last_inbound_at, latest.inbound_at),
        last_outbound_at = greatest(c.last_outbound_at, latest.outbound_at),
        updated_at = clock_timestamp()
      FROM latest WHERE c.id = latest.contact_id`,
  )
