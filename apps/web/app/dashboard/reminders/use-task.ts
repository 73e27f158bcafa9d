import { isUuid } from '@zenqo/contracts/fields.ts'
import { idAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { taskDisplay } from '@zenqo/local-db/display/task.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'

/** An id that is no UUID finds nothing. */
export function useTask(taskId: string) {
  const id = isUuid(taskId) ? taskId : null
  const { data, ...read } = useRows(
    ({ userId, workspaceId }) =>
      id
        ? sql<Row>`SELECT * FROM tasks WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND id = ${id}`
        : null,
    { acquisitions: idAcquisitions('tasks', [id]), transform: rows => rows.map(taskDisplay) },
  )
  return { ...read, task: data[0] ?? null }
}
