import type { Task } from '@zenqo/local-db/display/task.ts'
import { tabOfTask, type TaskTab } from './task-tabs.ts'

/** What came of a `?task=` link. Its notice and highlight show in `tab`. */
export interface OpenedLink {
  taskId: string
  tab: TaskTab
  notice: string | null
}

export const missingTaskLink = (taskId: string, tab: TaskTab): OpenedLink => ({
  taskId,
  tab,
  notice: 'This task is not available in the current workspace.',
})

/** `revision` is the link's parameter: the task's version when the link was made. */
export function openTaskLink(
  task: Pick<Task, 'id' | 'completed' | 'status' | 'dueAt' | 'syncVersion'>,
  revision: string | null,
  snoozedIds: ReadonlySet<string>,
  nowMs: number,
): OpenedLink {
  const version = Number(revision)
  const hasChanged = Number.isInteger(version) && version > 0 && version !== task.syncVersion
  return {
    taskId: task.id,
    tab: snoozedIds.has(task.id) ? 'snoozed' : (tabOfTask(task, snoozedIds, nowMs) ?? 'active'),
    notice: hasChanged ? 'This task changed since that link was created. Review the current task.' : null,
  }
}
