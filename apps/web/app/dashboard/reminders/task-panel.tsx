import { useDispatchCompleteTask, useDispatchUncompleteTask } from '@zenqo/hooks/local-actions/work.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { onSingleClick } from '@zenqo/ui/buttons/single-click.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { MentionRender } from '@zenqo/ui/mentions/mention-render.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { Time } from '@zenqo/ui/time/time.tsx'
import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { toast } from 'sonner'
import { PanelColumn } from '../rail/panel-column.tsx'
import { ContextPanelLoading, ContextPanelUnavailable } from '../rail/panel-states.tsx'
import type { KnownTask, PanelProps, TaskView } from '../rail/views.ts'
import { openSnoozePalette } from '../shell-signals/signals.ts'
import { PendingSnoozeStrip } from './pending-snooze-strip.tsx'
import { taskSnoozeTarget, taskTitle } from './task-snooze-target.ts'
import { useMentionAvatars } from './use-mention-avatars.ts'
import { useTask } from './use-task.ts'

const ClockGlyph = SEMANTIC_ICONS['status.time']
const CalendarGlyph = SEMANTIC_ICONS['status.calendar']
const DoneGlyph = SEMANTIC_ICONS['status.selection']
const ReopenGlyph = SEMANTIC_ICONS['action.undo']

export function TaskPanelContainer({ view: { taskId, known } }: PanelProps<TaskView>) {
  const { task, isLoading, error, refetch } = useTask(taskId)
  const shown = task ?? (isLoading ? known : null)
  if (shown) return <TaskPanel id={taskId} task={shown} />
  if (error) return <ContextPanelUnavailable title="Reminder could not load." onRetry={refetch} />
  if (isLoading) return <ContextPanelLoading label="Loading reminder" />
  return <ContextPanelUnavailable title="This reminder is no longer available." />
}

function TaskPanel({ id, task }: { id: string; task: KnownTask }) {
  const complete = useDispatchCompleteTask()
  const reopen = useDispatchUncompleteTask()
  const resolveAvatar = useMentionAvatars(task.mentions)
  const snoozeTarget = taskSnoozeTarget(id, task, useTimezone().timezone)
  async function toggle() {
    const result = await (task.completed ? reopen(id) : complete(id))
    if (!result.ok) toast.error(result.message || 'Could not update this reminder.')
  }
  return (
    <PanelColumn className="gap-4">
      <PendingSnoozeStrip target={snoozeTarget} />
      <header className="flex justify-end gap-2">
        <Button variant="tertiary" size="sm" onClick={onSingleClick(() => openSnoozePalette(snoozeTarget))}>
          <ClockGlyph />
          Snooze
        </Button>
        <Button variant="secondary" size="sm" onClick={onSingleClick(toggle)}>
          {task.completed ? <ReopenGlyph /> : <DoneGlyph />}
          {task.completed ? 'Reopen' : 'Mark done'}
        </Button>
      </header>
      <div className="flex flex-col gap-2">
        <MentionRender
          as="h2"
          value={{ plainText: taskTitle(task), mentions: task.mentions }}
          resolveAvatar={resolveAvatar}
          className={cn('type-title-3', task.completed && 'text-ink-4 line-through')}
        />
        {task.dueAt && (
          <p className="type-secondary flex items-center gap-2 text-ink-3">
            <CalendarGlyph size={14} />
            <span>
              Due <Time iso={task.dueAt} mode="date" />
            </span>
          </p>
        )}
      </div>
      {task.description && (
        <p className="type-secondary border-t border-hairline pt-4 wrap-break-word whitespace-pre-wrap text-ink-2">
          {task.description}
        </p>
      )}
    </PanelColumn>
  )
}
