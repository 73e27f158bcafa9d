import type { Contact } from '@zenqo/local-db/display/contact.ts'
import type { MailboxMessage } from '@zenqo/local-db/display/mail.ts'
import type { Note } from '@zenqo/local-db/display/note.ts'
import type { ContactTouch, LinkedinChange } from '@zenqo/local-db/display/person-events.ts'
import { classifyLinkedinChange, type LinkedinChangeSignal } from '@zenqo/local-db/feed/linkedin-change.ts'
import { groupMailThreads, type MailThreadSummary, msOf } from '../mail-threads.ts'
import { buildTouchTimeline, type TouchEvent } from './touch-timeline.ts'

/** How many of a person's mails and touches are read, the newest first. */
export const MAILBOX_LIMIT = 50
export const TOUCH_LIMIT = 500

type DatedEvent =
  | TouchEvent
  | ({ id: string; timestamp: string } & (
      | { type: 'profile_change'; signal: LinkedinChangeSignal }
      | { type: 'email'; thread: MailThreadSummary; contactName: string }
      | { type: 'note'; note: Note }
      | { type: 'cut'; kind: string }
    ))

export type ProfileTimelineEvent =
  | DatedEvent
  | { id: string; type: 'import'; timestamp: string | null; dataSource: string | null }

export interface TimelineSources {
  linkedinChanges: readonly LinkedinChange[]
  emails: readonly MailboxMessage[]
  notes: readonly Note[]
  touches: readonly ContactTouch[]
}

const isPinned = (event: DatedEvent) => Number(event.type === 'note' && event.note.pinned)

/** Pinned notes first, then newest first. The contact's creation is always last, since imports bring older history. */
export function buildProfileTimeline(
  contact: Pick<Contact, 'id' | 'fullName' | 'createdAt' | 'dataSource'>,
  { linkedinChanges, emails, notes, touches }: TimelineSources,
  timezone = 'UTC',
): ProfileTimelineEvent[] {
  const threads = groupMailThreads(emails)
  const events: DatedEvent[] = [
    ...linkedinChanges.flatMap((change): DatedEvent[] => {
      const signal = classifyLinkedinChange(change)
      return signal ? [{ id: `change-${change.id}`, type: 'profile_change', timestamp: change.detectedAt, signal }] : []
    }),
    ...threads.map((thread): DatedEvent => ({
      id: `email-${thread.key}`,
      type: 'email',
      timestamp: thread.timestamp,
      thread,
      contactName: contact.fullName,
    })),
    ...notes.map((note): DatedEvent => ({ id: `note-${note.id}`, type: 'note', timestamp: note.createdAt, note })),
    ...buildTouchTimeline(touches, timezone),
  ]
  // Without a word of it, the time before reads as if there had been no contact.
  const [lastThread, lastTouch] = [threads.at(-1), touches.at(-1)]
  if (lastThread && emails.length >= MAILBOX_LIMIT)
    events.push({ id: 'cut-emails', type: 'cut', kind: 'emails', timestamp: lastThread.timestamp })
  if (lastTouch && touches.length >= TOUCH_LIMIT)
    events.push({ id: 'cut-touches', type: 'cut', kind: 'messages and meetings', timestamp: lastTouch.occurredAt })
  events.sort((a, b) => isPinned(b) - isPinned(a) || msOf(b.timestamp) - msOf(a.timestamp) || b.id.localeCompare(a.id))
  const { id, createdAt, dataSource } = contact
  return [...events, { id: `import-${id}`, type: 'import', timestamp: createdAt, dataSource }]
}
