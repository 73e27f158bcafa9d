import type { ReactNode } from 'react'
import type { InboxEmail } from '../../mailbox/inbox-email.ts'

/** What the inbox hands to each of its lists. */
export interface EmptyListProps {
  /** Replaces the list's own empty state. */
  emptyState: ReactNode
  noMailAccount: boolean
}

/** `rowId` is the row that gets the focus back when the reader closes. */
export type OpenMessage = (messageId: string, rowId: string) => void

export interface ListViewProps extends EmptyListProps {
  /** The mail that is open in the reader. */
  selectedId: string | null
  onOpen: OpenMessage
}

/** The fields of a row that mails and conversations fill alike. */
export const describeEmail = (email: InboxEmail) => ({
  id: email.id,
  title: email.fromName,
  portraitName: email.portraitName,
  photoUrl: email.photoUrl,
  seed: email.fromEmail,
  subtitle: email.subject,
  insight: email.snippet,
  timestamp: email.timestamp,
  hasAttachment: email.hasAttachment,
})
