import { shownPersonName } from '@zenqo/contracts/shown-names.ts'
import { Section } from '@zenqo/ui/panels/section.tsx'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { InteractiveRow } from '@zenqo/ui/rows/interactive-row.tsx'
import { RecencyCell } from '@zenqo/ui/time/recency-cell.tsx'
import { formatLastContactLine } from '@zenqo/ui/time/recency.ts'
import { usePrepareContacts } from '../../rail/contact-preparation.ts'
import { useContextPanelDispatch } from '../../rail/context-panel.tsx'
import { groupAttendees } from './meeting-rules.ts'
import type { EventAttendee } from './use-event-details-data.ts'

const CARD = 'flex items-center gap-3 rounded-md p-2'

export function WhoSection({ attendees }: { attendees: readonly EventAttendee[] }) {
  usePrepareContacts(attendees.map(({ contactId }) => contactId))
  const groups = groupAttendees(attendees)
  if (groups.length === 0) return null
  return (
    <Section title="Who's in the room" count={groups.flatMap(group => group.attendees).length}>
      {groups.map(({ label, attendees: members }) => (
        <div key={label}>
          {label && <h4 className="type-caption pb-1 text-ink-4">{label}</h4>}
          <ul className="-mx-2">
            {members.map(attendee => (
              <li key={attendee.id}>
                <AttendeeCard attendee={attendee} />
              </li>
            ))}
          </ul>
        </div>
      ))}
    </Section>
  )
}

function AttendeeCard({ attendee }: { attendee: EventAttendee }) {
  const { drillDown } = useContextPanelDispatch()
  const { email, contactId, lastTouchAt } = attendee
  const name = shownPersonName(attendee.name, email) ?? email
  const position = [attendee.currentTitle, attendee.currentCompanyName].filter(Boolean).join(' · ')
  const body = (
    <>
      <PersonAvatar size="sm" name={name} seed={email} src={attendee.photoUrl} />
      <span className="flex min-w-0 flex-1 flex-col">
        <span className="type-row-dense truncate text-ink-1">
          {name}
          {attendee.isOrganizer && <span className="font-normal text-ink-4"> · organizer</span>}
        </span>
        {position && <span className="type-caption truncate text-ink-3">{position}</span>}
        {lastTouchAt && <span className="type-caption truncate text-ink-4">{formatLastContactLine(lastTouchAt)}</span>}
      </span>
      <RecencyCell lastTouchAt={lastTouchAt} hideUnknown />
    </>
  )
  if (!contactId) return <div className={CARD}>{body}</div>
  const open = () => drillDown({ type: 'profile', email, contactId, name, source: 'event-details-attendee' })
  return (
    <InteractiveRow as="button" onActivate={open} className={CARD}>
      {body}
    </InteractiveRow>
  )
}
