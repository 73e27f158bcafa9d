import type { Row } from '../engine/engine.ts'
import { bool, str, ts } from './read-fields.ts'

/** A connected mail or calendar account. */
export type ProviderConnection = NonNullable<ReturnType<typeof extractDisplay>>

export function extractDisplay(row: Row) {
  const id = row['id']
  const provider = str(row, 'provider')
  const email = str(row, 'email')
  if (typeof id !== 'string' || !provider || !email) return null
  return {
    id,
    provider,
    email,
    displayName: str(row, 'display_name'),
    hasMail: bool(row, 'has_mail'),
    hasCalendar: bool(row, 'has_calendar'),
    hasContacts: bool(row, 'has_contacts'),
    state: str(row, 'state') ?? 'active',
    syncState: str(row, 'sync_state'),
    isDefaultMail: bool(row, 'is_default_mail'),
    isDefaultCalendar: bool(row, 'is_default_calendar'),
    lastSyncedMailAt: ts(row, 'last_synced_mail_at'),
    deactivatedAt: ts(row, 'deactivated_at'),
    createdAt: ts(row, 'created_at'),
    updatedAt: ts(row, 'updated_at'),
  }
}
