import type { MailboxMessage } from '@zenqo/local-db/display/mail.ts'
import type { LocalDbValue } from '@zenqo/local-db/window/local-db-value.ts'
import type { ContentSnapshot } from '../../mailbox/message-content.ts'
import {
  isDraftRow,
  type ProjectedMessage,
  type ProjectionIdentity,
  removedMailConnectionIds,
} from '../../mailbox/thread-projection.ts'

const COPY = {
  databaseFailed: 'Zenqo could not open your saved mail. Reload Zenqo to try again.',
  opening: 'Opening your Inbox.',
  waiting: 'Waiting for this conversation to sync.',
  draft: 'This item is a saved draft. Open it from Drafts.',
  removed: 'This conversation has been removed.',
  disconnected: 'This conversation belongs to a disconnected mailbox.',
}

/** Why a thread that has neither failed nor is loading shows no message. */
export function unavailableThreadMessage(
  status: LocalDbValue['status'],
  seed: MailboxMessage | null,
  identities: readonly ProjectionIdentity[],
): string {
  if (status === 'error') return COPY.databaseFailed
  if (status !== 'open') return COPY.opening
  if (!seed) return COPY.waiting
  if (isDraftRow(seed)) return COPY.draft
  if (seed.isDeleted) return COPY.removed
  return removedMailConnectionIds(identities).has(seed.connectionId) ? COPY.disconnected : COPY.waiting
}

export const isSmallThread = (messages: readonly ProjectedMessage[], openId: string) =>
  messages.length <= 2 && messages.some(({ row }) => row.id === openId)

/** Whether a small thread's other message is still being read from the mirror. */
export function awaitsOtherBody(messages: readonly ProjectedMessage[], openId: string, snapshot: ContentSnapshot) {
  const isUnread = (id: string) =>
    !snapshot.covered.has(id) || snapshot.rows.some(row => row.id === id && row.has_body && !row.body_included)
  return (
    !snapshot.error &&
    isSmallThread(messages, openId) &&
    messages.some(({ row }) => row.id !== openId && isUnread(row.id))
  )
}
