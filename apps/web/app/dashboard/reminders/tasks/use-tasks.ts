import { isUuid } from '@zenqo/contracts/fields.ts'
import { idAcquisitions, tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { taskDisplay } from '@zenqo/local-db/display/task.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import type { TaskTab } from './task-tabs.ts'

interface TaskRead {
  limit: number
  /** Its tasks fill the page first, so that many others can't crowd them out. */
  tab: TaskTab
  nowMs: number
  /** Always read, whatever the limit. */
  linkedId: string | null
}

export function useTasks({ limit, tab, nowMs, linkedId }: TaskRead) {
  const linked = isUuid(linkedId) ? linkedId : null
  const { data, ...read } = useRows(
    ({ userId, workspaceId }) => sql<Row>`
      SELECT * FROM tasks WHERE user_id = ${userId} AND workspace_id = ${workspaceId}
      ORDER BY (id = ${linked}::uuid) IS TRUE DESC,
        CASE
          WHEN completed OR status IN ('completed', 'cancelled') THEN 'completed'
          WHEN due_at > ${new Date(nowMs)} THEN 'snoozed'
          WHEN status = 'waiting' THEN 'waiting'
          ELSE 'active'
        END = ${tab} DESC,
        sort_order DESC, created_at DESC, id
      LIMIT ${limit}`,
    {
      // Most often one page has all that are open, and their tabs needn't wait for it again.
      window: { key: tab === 'completed' ? 'done tasks' : 'open tasks', offset: 0 },
      transform: rows => rows.flatMap(row => taskDisplay(row) ?? []),
      acquisitions: [
        ...tableAcquisitions('tasks'),
        { table: 'tasks', acquisition: { kind: 'history' } },
        ...idAcquisitions('tasks', [linked]),
      ],
    },
  )
  return { ...read, tasks: data }
}
