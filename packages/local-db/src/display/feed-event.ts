import { decodeIdentityText } from '@zenqo/contracts/identity-text.ts'
import type { Row } from '../engine/engine.ts'
import { bool, str, ts } from './read-fields.ts'

/** The event as a search lists it. The feed itself shows feed items. */
export function feedEventDisplay(row: Row) {
  const id = row['id']
  const eventType = str(row, 'event_type')
  const title = str(row, 'title')
  const createdAt = ts(row, 'created_at')
  if (typeof id !== 'string' || eventType === null || title === null || createdAt === null) return null
  return decodeIdentityText({
    id,
    eventType,
    title,
    description: str(row, 'description'),
    companyId: str(row, 'company_id'),
    companyName: str(row, 'company_name'),
    companyLogoUrl: str(row, 'company_logo_url'),
    contactId: str(row, 'contact_id'),
    isPinned: bool(row, 'is_pinned'),
    isRead: bool(row, 'is_read'),
    createdAt,
    updatedAt: ts(row, 'updated_at'),
  })
}
