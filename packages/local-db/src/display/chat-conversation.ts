import type { Row } from '../engine/engine.ts'
import { bool, str, ts } from './read-fields.ts'

export function chatConversationDisplay(row: Row) {
  const id = row['id']
  const createdAt = ts(row, 'created_at')
  if (typeof id !== 'string' || createdAt === null) return null
  return {
    id,
    title: str(row, 'title') ?? '',
    isArchived: bool(row, 'is_archived'),
    createdAt,
    updatedAt: ts(row, 'updated_at') ?? createdAt,
  }
}
