import type { Row } from '../engine/engine.ts'
import { parseMentions } from './mentions.ts'
import { bool, num, str, ts } from './read-fields.ts'

export type Task = NonNullable<ReturnType<typeof taskDisplay>>

export function taskDisplay(row: Row) {
  const id = row['id']
  const title = str(row, 'title')
  const updatedAt = ts(row, 'updated_at')
  if (typeof id !== 'string' || title === null || updatedAt === null) return null
  return {
    id,
    title,
    description: str(row, 'description'),
    priority: str(row, 'priority') ?? 'none',
    status: str(row, 'status') ?? 'todo',
    completed: bool(row, 'completed'),
    completedAt: ts(row, 'completed_at'),
    dueAt: ts(row, 'due_at'),
    mentions: parseMentions(row['mentions']),
    recurrenceRule: str(row, 'recurrence_rule'),
    syncVersion: num(row, 'sync_version') ?? 1,
    section: str(row, 'section'),
    sortOrder: num(row, 'sort_order') ?? 0,
    createdAt: ts(row, 'created_at'),
    updatedAt,
  }
}
