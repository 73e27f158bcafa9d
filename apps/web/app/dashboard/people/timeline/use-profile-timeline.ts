import type { Contact } from '@zenqo/local-db/display/contact.ts'
import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { useMemo } from 'react'
import { useContactMailbox } from '../../mailbox/use-contact-mailbox.ts'
import { useContactLinkedinChanges, useContactNotes, useContactTouches, useTaggedNotes } from '../use-subject-rows.ts'
import { buildProfileTimeline, MAILBOX_LIMIT, TOUCH_LIMIT } from './profile-timeline.ts'
import { requestedMeetingItem, useProfileRequestedEvent } from './requested-meeting.tsx'
import { toSignalItem } from './signal-items.tsx'

const SIGNAL_LIMIT = 200

export type ProfileTimeline = ReturnType<typeof useProfileTimeline>

/** A person's history, under the requested meeting if it lacks that. A failed read leaves the others' rows in place. */
export function useProfileTimeline(contactId: string, contact: Contact | null, requestedEventId: string | null) {
  const { timezone } = useTimezone()
  const changes = useContactLinkedinChanges(contactId, SIGNAL_LIMIT)
  const own = useContactNotes(contactId, SIGNAL_LIMIT)
  const tagging = useTaggedNotes(contactId, SIGNAL_LIMIT)
  const mail = useContactMailbox(contactId, MAILBOX_LIMIT)
  const touches = useContactTouches(contactId, TOUCH_LIMIT)
  const requested = useProfileRequestedEvent(requestedEventId)

  const items = useMemo(() => {
    if (!contact) return []
    const notes = [...own.data, ...tagging.data]
    const sources = { linkedinChanges: changes.data, emails: mail.data, notes, touches: touches.data }
    const events = buildProfileTimeline(contact, sources, timezone)
    const isMissing = requested && !events.some(event => event.type === 'meeting' && event.eventId === requested.id)
    return [...(isMissing ? [requestedMeetingItem(requested, timezone)] : []), ...events.map(toSignalItem)]
  }, [contact, changes.data, own.data, tagging.data, mail.data, touches.data, requested, timezone])

  const reads = [changes, own, tagging, mail, touches]
  return {
    items,
    error: reads.find(({ error }) => error)?.error ?? null,
    refetch: () => Promise.allSettled(reads.map(read => read.refetch())),
  }
}
