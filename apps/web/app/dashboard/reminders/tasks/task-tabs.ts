import type { WakeView } from '@zenqo/contracts/wakes.ts'
import type { Task } from '@zenqo/local-db/display/task.ts'

export const TASK_TABS = [
  { id: 'active', label: 'Active', emptyTitle: 'No active reminders.' },
  { id: 'waiting', label: 'Waiting', emptyTitle: 'No reminders waiting.' },
  { id: 'snoozed', label: 'Snoozed', emptyTitle: 'Nothing saved for later.' },
  { id: 'completed', label: 'Completed', emptyTitle: 'No completed reminders yet.' },
] as const

export type TaskTab = (typeof TASK_TABS)[number]['id']

export const isTaskTab = (value: unknown): value is TaskTab => TASK_TABS.some(({ id }) => id === value)

type SortedTask = Pick<Task, 'id' | 'completed' | 'status' | 'dueAt'>

/** Null for a task with a pending snooze: the Snoozed tab lists that snooze instead. */
export function tabOfTask(task: SortedTask, snoozedIds: ReadonlySet<string>, nowMs: number): TaskTab | null {
  if (task.completed || task.status === 'completed' || task.status === 'cancelled') return 'completed'
  if (snoozedIds.has(task.id)) return null
  if (task.dueAt && Date.parse(task.dueAt) > nowMs) return 'snoozed'
  return task.status === 'waiting' ? 'waiting' : 'active'
}

export const selectTaskTab = <T extends SortedTask>(
  tasks: readonly T[],
  tab: TaskTab,
  snoozedIds: ReadonlySet<string>,
  nowMs: number,
): T[] => tasks.filter(task => tabOfTask(task, snoozedIds, nowMs) === tab)

/** Puts each wake before the first task that is due no earlier. Both lists keep their order; an undated task is due now. */
export function byTime<T extends Pick<Task, 'dueAt'>, W extends Pick<WakeView, 'at'>>(
  tasks: readonly T[],
  wakes: readonly W[],
  nowMs: number,
) {
  const merged: ({ kind: 'task'; task: T } | { kind: 'wake'; wake: W })[] = []
  let next = 0
  for (const task of tasks) {
    const dueMs = task.dueAt ? Date.parse(task.dueAt) : nowMs
    while (next < wakes.length && Date.parse(wakes[next]!.at) <= dueMs)
      merged.push({ kind: 'wake', wake: wakes[next++]! })
    merged.push({ kind: 'task', task })
  }
  return [...merged, ...wakes.slice(next).map(wake => ({ kind: 'wake' as const, wake }))]
}
