import type { Contact } from '@zenqo/local-db/display/contact.ts'
import type { MailboxMessage } from '@zenqo/local-db/display/mail.ts'
import type { Note } from '@zenqo/local-db/display/note.ts'
import type { LinkedinChange } from '@zenqo/local-db/display/person-events.ts'
import { classifyLinkedinChange } from '@zenqo/local-db/feed/linkedin-change.ts'
import { describeEmailThread } from '../../feed/signal-describers.ts'
import { groupMailThreads, msOf } from '../mail-threads.ts'

const MAX_SIGNALS = 3

export interface ContactRailSignal {
  id: string
  /** A `SignalKind`. */
  type: string
  timestamp: string
  label: string
}

/** The newest things that happened with a person. */
export function buildContactRailSignals(
  linkedinChanges: readonly LinkedinChange[],
  emails: readonly MailboxMessage[],
  notes: readonly Pick<Note, 'id' | 'createdAt'>[],
  { firstName }: Pick<Contact, 'firstName'>,
): ContactRailSignal[] {
  const changes = linkedinChanges.flatMap(change => {
    const signal = classifyLinkedinChange(change)
    if (!signal) return []
    return {
      id: `${signal.kind}-${change.id}`,
      type: signal.kind,
      timestamp: change.detectedAt,
      label: signal.titleLine,
    }
  })
  const threads = groupMailThreads(emails).map(thread => ({
    id: `email-${thread.key}`,
    type: 'email',
    timestamp: thread.timestamp,
    label: describeEmailThread({ ...thread, name: firstName }).line,
  }))
  const written = notes.map(({ id, createdAt }) => ({
    id: `note-${id}`,
    type: 'note',
    timestamp: createdAt,
    label: 'Note added',
  }))
  return [...changes, ...threads, ...written]
    .sort((a, b) => msOf(b.timestamp) - msOf(a.timestamp))
    .slice(0, MAX_SIGNALS)
}
