import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import {
  useDispatchMarkRead,
  useDispatchMarkUnread,
  useDispatchSnooze,
  useDispatchStar,
  useDispatchUnstar,
} from '@zenqo/hooks/local-actions/mail.ts'
import { useDispatchSnoozeCreate, useDispatchSnoozeReschedule } from '@zenqo/hooks/local-actions/work.ts'
import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { compileSql, sql } from '@zenqo/local-db/schema/sql.ts'
import { useMemo } from 'react'
import { v7 as newId } from 'uuid'
import { requestThreadArchive } from '../shell-signals/signals.ts'
import type { SnoozableEntity } from '../shell-signals/snooze-target.ts'
import type { PaletteActions } from './intents/dispatch-intent.ts'

/**
 * A mail's snooze counts only while the mail is in the snoozed folder: one that was moved from there by other means can still
 * have it.
 */
const pendingSnoozeSql = (entityType: SnoozableEntity, entityId: string, { userId, workspaceId }: AccountScope) =>
  sql<{ id: string }>`
  SELECT id FROM snoozed_items AS s
  WHERE user_id = ${userId} AND workspace_id = ${workspaceId}
    AND entity_type = ${entityType} AND entity_id = ${entityId} AND status = 'pending'
    AND (entity_type <> 'email' OR EXISTS (SELECT FROM mailbox_messages WHERE id = s.entity_id AND folder = 'snoozed'))
  LIMIT 1`

export function usePaletteActions(): PaletteActions {
  const { db } = useLocalDb()
  const scope = useDashboardScope()
  const markRead = useDispatchMarkRead()
  const markUnread = useDispatchMarkUnread()
  const star = useDispatchStar()
  const unstar = useDispatchUnstar()
  const snoozeMail = useDispatchSnooze()
  const createSnooze = useDispatchSnoozeCreate()
  const rescheduleSnooze = useDispatchSnoozeReschedule()
  return useMemo(() => {
    const mail = {
      'mail.markRead': markRead,
      'mail.markUnread': markUnread,
      'mail.star': star,
      'mail.unstar': unstar,
    }
    /** With two snoozes a thing would stay away until the later one. Returns null when it has none yet. */
    async function reschedulePending(entityType: SnoozableEntity, entityId: string, until: Date) {
      if (!db || !scope) return null
      const query = compileSql(pendingSnoozeSql(entityType, entityId, scope))
      // After a failed lookup the snooze itself fails too, and the user is told.
      const found = await db.query<{ id: string }>(query.sql, query.params).catch(() => null)
      const pending = found?.rows[0]
      return pending ? (await rescheduleSnooze(pending.id, until)).ok : null
    }
    return {
      async mail(op, messageId) {
        if (op !== 'mail.archive') return (await mail[op](messageId)).ok
        requestThreadArchive(messageId)
        return true
      },
      snoozeMail: async (messageId, until, contextText) =>
        (await reschedulePending('email', messageId, until)) ?? (await snoozeMail(messageId, until, contextText)).ok,
      createSnooze: async snooze =>
        (await reschedulePending(snooze.entityType, snooze.entityId, snooze.snoozeUntil)) ??
        (await createSnooze({ ...snooze, id: newId() })).ok,
      rescheduleSnooze: async (id, until) => (await rescheduleSnooze(id, until)).ok,
    }
  }, [db, scope, markRead, markUnread, star, unstar, snoozeMail, createSnooze, rescheduleSnooze])
}
