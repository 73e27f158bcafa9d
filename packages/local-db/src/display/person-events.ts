import { decodeIdentityText } from '@zenqo/contracts/identity-text.ts'
import type { Row } from '../engine/engine.ts'
import { obj, str, ts } from './read-fields.ts'

/** A contact that the user had with a person: a mail, a call, a meeting. */
export type ContactTouch = NonNullable<ReturnType<typeof contactTouchDisplay>>

export function contactTouchDisplay(row: Row) {
  const { id, contact_id: contactId } = row
  const occurredAt = ts(row, 'occurred_at')
  if (typeof id !== 'string' || typeof contactId !== 'string' || occurredAt === null) return null
  return {
    id,
    contactId,
    channel: str(row, 'channel') ?? '',
    direction: str(row, 'direction'),
    occurredAt,
    sourceType: str(row, 'source_type'),
    sourceId: str(row, 'source_id'),
    metadata: obj(row, 'metadata'),
    createdAt: ts(row, 'created_at'),
  }
}

/** Something that changed in a person's LinkedIn profile. */
export type LinkedinChange = NonNullable<ReturnType<typeof linkedinChangeDisplay>>

export function linkedinChangeDisplay(row: Row) {
  const { id, contact_id: contactId } = row
  const detectedAt = ts(row, 'detected_at')
  if (typeof id !== 'string' || typeof contactId !== 'string' || detectedAt === null) return null
  return {
    ...decodeIdentityText({
      oldValue: str(row, 'old_value'),
      newValue: str(row, 'new_value'),
      oldTitle: str(row, 'old_title'),
      oldCompany: str(row, 'old_company'),
      newTitle: str(row, 'new_title'),
      newCompany: str(row, 'new_company'),
    }),
    id,
    contactId,
    changeType: str(row, 'change_type') ?? '',
    metadata: obj(row, 'metadata'),
    detectedAt,
  }
}
