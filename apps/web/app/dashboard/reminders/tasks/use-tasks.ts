import { isUuid } from '@zenqo/contracts/fields.ts'
import { idAcquisitions, tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { taskDisplay } from '@zenqo/local-db/display/task.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'

interface TaskRead {
  limit: number
  /** Which tasks fill the page first, so that many of the other kind can't crowd them out. */
  first: 'open' | 'done'
  /** Always read, whatever the limit. */
  linkedId: string | null
}

export function useTasks({ limit, first, linkedId }: TaskRead) {
  const linked = isUuid(linkedId) ? linkedId : null
  const { data, ...read } = useRows(
    ({ userId, workspaceId }) => sql<Row>`
      SELECT * FROM tasks WHERE user_id = ${userId} AND workspace_id = ${workspaceId}
      ORDER BY (id = ${linked}::uuid) IS TRUE DESC,
        (completed OR status IN ('completed', 'cancelled')) IS TRUE = ${first === 'done'}::boolean DESC,
        sort_order DESC, created_at DESC, id
      LIMIT ${limit}`,
    {
      window: { key: `tasks ${first}`, offset: 0 },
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
