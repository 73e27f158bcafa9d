import { Button } from '@zenqo/ui/buttons/button.tsx'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { useEffect, useEffectEvent } from 'react'
import { useSearchParams } from '../../navigation/router.ts'
import { RetryNotice } from '../../pieces/retry-notice.tsx'
import { useContextPanelDispatch } from '../../rail/context-panel.tsx'
import { SnoozedItemRow } from '../snoozes/snoozed-item-row.tsx'
import { TaskComposer } from '../task-composer.tsx'
import { QiroWakeRow } from '../wakes/qiro-wake-row.tsx'
import { missingTaskLink, type OpenedLink, openTaskLink } from './task-link.ts'
import { taskPanelView, TaskRow } from './task-row.tsx'
import { TASK_TABS, type TaskTab } from './task-tabs.ts'
import { type Reminders, useReminders } from './use-reminders.ts'

interface TaskViewProps {
  tab: TaskTab
  /** The task that the address names. */
  linkedId: string | null
  /** Given until the link has been handled. */
  onLinkOpened: ((link: OpenedLink) => void) | null
  notice: string | null
  highlightedId: string | null
}

export function TaskView({ tab, linkedId, onLinkOpened, notice, highlightedId }: TaskViewProps) {
  const reminders = useReminders(tab, linkedId)
  const { rows, snoozes, wakes, hasFailed, showMore } = reminders
  useTaskLink(onLinkOpened && linkedId, tab, reminders, onLinkOpened)
  const isEmpty = rows.length === 0 && snoozes.length === 0
  return (
    <div role="tabpanel" id={`tabpanel-${tab}`} aria-labelledby={`tab-${tab}`} className="flex h-full flex-col">
      {tab === 'active' && (
        <div className="px-6 pt-4 pb-1">
          <TaskComposer />
        </div>
      )}
      {/* Outside the list, which may be scrolled, or may scroll to the linked row. */}
      {notice && (
        <p role="status" className="type-secondary px-6 pt-4 text-ink-3">
          {notice}
        </p>
      )}
      <div className="flex min-h-0 flex-1 flex-col overflow-y-auto py-2">
        {hasFailed && (
          <RetryNotice role="status" retryLabel="Retry" onRetry={reminders.retry}>
            Some reminders could not refresh.
          </RetryNotice>
        )}
        {isEmpty ? (
          <NoReminders tab={tab} {...reminders} />
        ) : (
          <ul aria-label="Reminders" {...reminders.pointerHandlers}>
            {rows.map(row =>
              row.kind === 'task' ? (
                <TaskRow key={row.task.id} task={row.task} highlighted={row.task.id === highlightedId} />
              ) : (
                <QiroWakeRow key={row.wake.id} wake={row.wake} state={wakes} />
              ),
            )}
            {snoozes.map(item => (
              <SnoozedItemRow key={item.id} item={item} highlighted={item.entityId === highlightedId} />
            ))}
          </ul>
        )}
        {showMore && (
          <Button variant="secondary" className="my-3 self-center" onClick={showMore}>
            Show more reminders
          </Button>
        )}
      </div>
    </div>
  )
}

function NoReminders({ tab, isLoading, hasFailed }: { tab: TaskTab } & Pick<Reminders, 'isLoading' | 'hasFailed'>) {
  if (hasFailed)
    return <EmptyState variant="pending" status="Some reminders could not refresh. Retry to load this view." />
  if (isLoading) return <EmptyState variant="pending" status="Loading your reminders." className="animate-late" />
  const { emptyTitle } = TASK_TABS.find(({ id }) => id === tab)!
  return (
    <EmptyState
      variant="idle"
      icon={SEMANTIC_ICONS['navigation.tasks']}
      title={emptyTitle}
      body="Your reminders appear here."
    />
  )
}

/** Opens the linked task once the reads can tell where it is, or that it doesn't exist. */
function useTaskLink(
  taskId: string | null,
  tab: TaskTab,
  reminders: Reminders,
  onOpened: TaskViewProps['onLinkOpened'],
) {
  const { taskRead, snoozeRead, snoozedIds, nowMs } = reminders
  const { select } = useContextPanelDispatch()
  const revision = useSearchParams().get('revision')
  const task = taskRead.tasks.find(({ id }) => id === taskId)
  const areTasksRead = !taskRead.isLoading && !taskRead.isAcquiring && !taskRead.error
  const isDecided = !snoozeRead.isLoading && (task !== undefined || areTasksRead)
  const open = useEffectEvent((id: string) => {
    if (task) select(taskPanelView(task))
    onOpened?.(task ? openTaskLink(task, revision, snoozedIds, nowMs) : missingTaskLink(id, tab))
  })
  useEffect(() => {
    if (taskId && isDecided) open(taskId)
  }, [taskId, isDecided])
}
