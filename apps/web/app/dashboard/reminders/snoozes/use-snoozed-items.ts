import { tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'

export interface SnoozedItem {
  id: string
  /** As stored: a newer server may have types that this client doesn't know. */
  entityType: string
  entityId: string
  snoozeUntil: Date
  sourceTitle: string | null
  sourcePreview: string | null
}

/** The pending snoozes, soonest first. */
export function useSnoozedItems(limit: number) {
  const { data, ...read } = useRows(
    ({ userId, workspaceId }) => sql<SnoozedItem>`
      SELECT id, entity_type AS "entityType", entity_id AS "entityId", snooze_until AS "snoozeUntil",
        source_title AS "sourceTitle", source_preview AS "sourcePreview"
      FROM snoozed_items
      WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND status = 'pending' AND isfinite(snooze_until)
      ORDER BY snooze_until, id LIMIT ${limit}`,
    { window: { key: 'snoozes', offset: 0 }, acquisitions: tableAcquisitions('snoozed_items') },
  )
  return { ...read, items: data }
}
