import { formatInTz } from '@zenqo/ui/time/zones.ts'
import type { KnownTask } from '../rail/views.ts'
import type { SnoozeTarget } from '../shell-signals/snooze-target.ts'

const MAX_PREVIEW_LINE = 120

export const taskTitle = ({ title }: Pick<KnownTask, 'title'>): string => title || '(untitled)'

export function taskSnoozeTarget(id: string, task: KnownTask, timeZone: string): SnoozeTarget {
  const line = task.description?.trim().split('\n', 1)[0]?.trim() ?? ''
  const summary = line.length > MAX_PREVIEW_LINE ? `${line.slice(0, MAX_PREVIEW_LINE - 3)}…` : line
  const due = task.dueAt && `Due ${formatInTz(new Date(task.dueAt), timeZone, 'MMM d')}`
  const parts = [summary || due, task.priority !== 'none' && task.priority].filter(Boolean)
  return { entityType: 'task', entityId: id, sourceTitle: taskTitle(task), sourcePreview: parts.join(' · ') || null }
}
