import { followAcquisition } from '@zenqo/hooks/live-read/follow-acquisition.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import type { Acquisition } from '@zenqo/local-db/replication/slices/acquisition.ts'
import { compileSql, sql, type Sql } from '@zenqo/local-db/schema/sql.ts'
import { feedEventHref, profileHref } from '../../navigation/addresses.ts'
import { threadHref } from '../../navigation/mail-address.ts'
import type { SnoozedItem } from './use-snoozed-items.ts'

export type SnoozedRoute = { kind: 'panel-task'; taskId: string } | { kind: 'push-url'; url: string } | { kind: 'none' }

export interface RouteSource {
  db: AdmittedDb
  scope: AccountScope
  signal: AbortSignal
}

const ROUTABLE_TYPES = new Set(['task', 'feed_event', 'email', 'contact_note'])

export const canHaveRoute = (entityType: string): boolean => ROUTABLE_TYPES.has(entityType)

/** Where a snooze leads. Rejects when its mail or note could not be looked up. */
export async function resolveSnoozedRoute(
  { entityType, entityId }: SnoozedItem,
  source: RouteSource,
): Promise<SnoozedRoute> {
  const { userId, workspaceId } = source.scope
  const byId: Acquisition = { kind: 'ids', ids: [entityId] }
  switch (entityType) {
    case 'task':
      return { kind: 'panel-task', taskId: entityId }
    case 'feed_event':
      return { kind: 'push-url', url: feedEventHref(entityId) }
    case 'email': {
      const threadId = await lookUp(
        source,
        'mailbox_messages',
        byId,
        sql`
        SELECT COALESCE(t.id, m.conversation_id) AS id FROM mailbox_messages AS m
        LEFT JOIN mail_threads AS t ON t.thread_id = m.thread_id AND t.user_id = m.user_id
        WHERE m.id = ${entityId} AND m.user_id = ${userId} AND m.workspace_id = ${workspaceId} LIMIT 1`,
      )
      return threadId ? { kind: 'push-url', url: threadHref(threadId) } : { kind: 'none' }
    }
    case 'contact_note': {
      const contactId = await lookUp(
        source,
        'contact_notes',
        byId,
        sql`
        SELECT contact_id AS id FROM contact_notes
        WHERE id = ${entityId} AND user_id = ${userId} AND workspace_id = ${workspaceId}`,
      )
      return contactId ? { kind: 'push-url', url: profileHref(contactId, { note: entityId }) } : { kind: 'none' }
    }
    default:
      return { kind: 'none' }
  }
}

/** The mirror holds only the mails and notes that a screen has asked for, so a miss is asked of the server. */
async function lookUp({ db, signal }: RouteSource, table: string, acquisition: Acquisition, query: Sql) {
  const { sql: text, params } = compileSql(query)
  const read = async () => (await db.query<{ id: string | null }>(text, params)).rows[0]?.id
  const held = await read()
  if (held) return held
  await followAcquisition(db, { table, acquisition }, signal, false)
  return read()
}
