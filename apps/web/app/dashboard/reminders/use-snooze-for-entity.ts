import { isUuid } from '@zenqo/contracts/fields.ts'
import { tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import type { SnoozableEntity } from '../shell-signals/snooze-target.ts'

export interface PendingSnooze {
  id: string
  snoozeUntil: Date
  contextText: string | null
}

export function useSnoozeForEntity(entityType: SnoozableEntity, entityId: string | null): PendingSnooze | null {
  const { data } = useRows(
    ({ userId, workspaceId }) =>
      isUuid(entityId)
        ? sql<PendingSnooze>`
          SELECT id, snooze_until AS "snoozeUntil", context_text AS "contextText" FROM snoozed_items
          WHERE user_id = ${userId} AND workspace_id = ${workspaceId}
            AND entity_type = ${entityType} AND entity_id = ${entityId} AND status = 'pending' LIMIT 1`
        : null,
    { acquisitions: tableAcquisitions('snoozed_items') },
  )
  return data[0] ?? null
}
