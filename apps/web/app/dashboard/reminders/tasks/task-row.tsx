import {
  useDispatchCompleteTask,
  useDispatchDeleteTask,
  useDispatchUncompleteTask,
} from '@zenqo/hooks/local-actions/work.ts'
import type { Task } from '@zenqo/local-db/display/task.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { MentionRender } from '@zenqo/ui/mentions/mention-render.tsx'
import { RowActionSlot } from '@zenqo/ui/rows/row-action-slot.tsx'
import { RowOverflowMenu } from '@zenqo/ui/rows/row-overflow-menu.tsx'
import { Time } from '@zenqo/ui/time/time.tsx'
import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { toast } from 'sonner'
import { RowActionButton } from '../../pieces/row-action-button.tsx'
import { useBusy } from '../../pieces/use-busy.ts'
import { useContextPanelDispatch } from '../../rail/context-panel.tsx'
import { HoverTask } from '../../rail/hover.tsx'
import type { TaskView } from '../../rail/views.ts'
import { openSnoozePalette } from '../../shell-signals/signals.ts'
import { PriorityDot } from '../priority-dot.tsx'
import { taskSnoozeTarget, taskTitle } from '../task-snooze-target.ts'
import { useMentionAvatars } from '../use-mention-avatars.ts'
import { CompletionButton, ReminderRow } from './reminder-row.tsx'
import { toastFailure, toastSuccess } from './toasts.ts'

export const taskPanelView = (task: Task): TaskView => ({
  type: 'task',
  taskId: task.id,
  source: 'tasks-shell',
  known: task,
})

export function TaskRow({ task, highlighted }: { task: Task; highlighted: boolean }) {
  const { id, completed, dueAt, priority } = task
  const { openView } = useContextPanelDispatch()
  const { timezone } = useTimezone()
  const { busy, toggle, remove } = useTaskActions(task)
  const dot = priority !== 'none' && (
    <span role="img" aria-label={`priority ${priority}`} className="flex pr-2.5">
      <PriorityDot priority={priority} />
    </span>
  )
  const deleteAction = { key: 'delete', label: 'Delete reminder', icon: SEMANTIC_ICONS['action.delete'], danger: true }
  return (
    <HoverTask taskId={id} known={task}>
      <ReminderRow
        data-cmd-task-id={id}
        activationLabel={`Open reminder: ${taskTitle(task)}`}
        onActivate={() => openView(taskPanelView(task))}
        highlighted={highlighted}
        leading={
          <CompletionButton
            aria-label={completed ? 'Mark reminder incomplete' : 'Complete reminder'}
            done={completed}
            disabled={busy}
            onClick={toggle}
          />
        }
        title={task.mentions.length > 0 ? <TitleWithMentions task={task} /> : taskTitle(task)}
        done={completed}
        line={
          dueAt && (
            <>
              Due <Time iso={dueAt} mode="date" />
            </>
          )
        }
        repeats={Boolean(task.recurrenceRule)}
        trailing={
          <RowActionSlot resting={dot}>
            <RowActionButton
              label="Snooze"
              Icon={SEMANTIC_ICONS['action.snooze']}
              onClick={() => openSnoozePalette(taskSnoozeTarget(id, task, timezone))}
            />
            <RowOverflowMenu actions={[{ ...deleteAction, disabled: busy, onSelect: remove }]} />
          </RowActionSlot>
        }
      />
    </HoverTask>
  )
}

function TitleWithMentions({ task: { title, mentions } }: { task: Task }) {
  const resolveAvatar = useMentionAvatars(mentions)
  return (
    <MentionRender value={{ plainText: title, mentions }} resolveAvatar={resolveAvatar} className="whitespace-nowrap" />
  )
}

function useTaskActions({ id, completed }: Task) {
  const complete = useDispatchCompleteTask()
  const uncomplete = useDispatchUncompleteTask()
  const deleteTask = useDispatchDeleteTask()
  const { busy, run } = useBusy()
  async function toggle() {
    const result = await (completed ? uncomplete(id) : complete(id))
    if (!result.ok) toast.error(result.message || 'Could not update this reminder.')
  }
  async function remove() {
    const result = await deleteTask(id)
    if (result.ok) toastSuccess('Reminder deleted')
    else toastFailure("Couldn't delete reminder", result.message)
  }
  return { busy, toggle: () => void run(toggle), remove: () => void run(remove) }
}
