import { useMemo, useState } from 'react'
import { useStableTimestamp } from '../../lists/stable-timestamp.ts'
import { useSteadyWindow } from '../../lists/use-steady-window.ts'
import { readyOutcome, usePrimaryViewReady } from '../../navigation/primary-view.tsx'
import { useSnoozedItems } from '../snoozes/use-snoozed-items.ts'
import { useQiroWakes } from '../wakes/use-qiro-wakes.ts'
import { byTime, selectTaskTab, type TaskTab } from './task-tabs.ts'
import { useTasks } from './use-tasks.ts'

const PAGE_SIZE = 500

export type Reminders = ReturnType<typeof useReminders>

/** What one tab lists: its tasks, with Qiro's wakes on Active and the pending snoozes on Snoozed. */
export function useReminders(tab: TaskTab, linkedId: string | null) {
  const [limit, setLimit] = useState(PAGE_SIZE)
  const nowMs = useStableTimestamp()
  const taskRead = useTasks({ limit, tab, nowMs, linkedId })
  const snoozeRead = useSnoozedItems(limit)
  const wakes = useQiroWakes(tab === 'active')
  const { tasks } = taskRead
  const { items } = snoozeRead
  const snoozedIds = useMemo(
    () => new Set(items.filter(({ entityType }) => entityType === 'task').map(({ entityId }) => entityId)),
    [items],
  )
  const all = useMemo(
    () =>
      byTime(selectTaskTab(tasks, tab, snoozedIds, nowMs), wakes.wakes, nowMs).map(row => ({
        ...row,
        id: row.kind === 'task' ? row.task.id : row.wake.id,
      })),
    [tasks, tab, snoozedIds, nowMs, wakes.wakes],
  )
  /**
   * A reminder that was finished keeps its row while the pointer moves over the list. Otherwise the next one would move up,
   * and the next click would fall on that.
   */
  function keepFinished(row: (typeof all)[number]) {
    const task = row.kind === 'task' && tasks.find(({ id }) => id === row.id)
    return task ? { ...row, task } : undefined
  }
  const steady = useSteadyWindow({ items: all, offset: 0, total: all.length }, { keepGone: keepFinished })
  const { items: rows, pointerHandlers, onPointerLeave } = steady
  const main = tab === 'snoozed' ? snoozeRead : taskRead
  usePrimaryViewReady(
    tasks.length > 0 || !main.isLoading || main.error !== null,
    readyOutcome(tasks.length > 0, main.error),
  )
  return {
    taskRead,
    snoozeRead,
    snoozedIds,
    nowMs,
    wakes,
    rows,
    /** For the list's element. */
    pointerHandlers: { ...pointerHandlers, onPointerLeave },
    snoozes: tab === 'snoozed' ? items : [],
    isLoading: taskRead.isLoading || snoozeRead.isLoading || !wakes.loaded,
    hasFailed: taskRead.error !== null || snoozeRead.error !== null,
    retry: () => Promise.all([taskRead.refetch(), snoozeRead.refetch()]),
    showMore: Math.max(tasks.length, items.length) >= limit ? () => setLimit(limit + PAGE_SIZE) : null,
  }
}
