import { tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { snippetText } from '@zenqo/local-db/display/read-fields.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'

export interface SnoozedItem {
  id: string
  /** As stored: a newer server may have types that this client doesn't know. */
  entityType: string
  entityId: string
  snoozeUntil: Date
  sourceTitle: string | null
  sourcePreview: string | null
  /** What the user typed with the time. */
  contextText: string | null
}

/** The pending snoozes, soonest first. One of a task that is done has nothing to bring back. */
export const listSnoozedItems = (limit: number, { userId, workspaceId }: AccountScope) => sql<SnoozedItem>`
  SELECT id, entity_type AS "entityType", entity_id AS "entityId", snooze_until AS "snoozeUntil",
    source_title AS "sourceTitle", source_preview AS "sourcePreview", context_text AS "contextText"
  FROM snoozed_items AS s
  WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND status = 'pending' AND isfinite(snooze_until)
    AND NOT (entity_type = 'task' AND EXISTS (
      SELECT FROM tasks WHERE id = s.entity_id AND (completed OR status IN ('completed', 'cancelled'))
    ))
  ORDER BY snooze_until, id LIMIT ${limit}`

export function useSnoozedItems(limit: number) {
  const { data, ...read } = useRows(scope => listSnoozedItems(limit, scope), {
    window: { key: 'snoozes', offset: 0 },
    acquisitions: tableAcquisitions('snoozed_items'),
    // The preview of a mail is its snippet.
    transform: rows => rows.map(item => ({ ...item, sourcePreview: snippetText(item.sourcePreview) })),
  })
  return { ...read, items: data }
}
