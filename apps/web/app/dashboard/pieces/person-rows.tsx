import { type ListedContact, listedContactDisplay } from '@zenqo/local-db/display/contact.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { Time } from '@zenqo/ui/time/time.tsx'
import { RecordRow } from './record-row.tsx'

export const NO_PEOPLE = {
  icon: SEMANTIC_ICONS['status.people'],
  title: 'No contacts yet',
  body: 'People you add from your inbox and LinkedIn appear here.',
}

export const readPerson = listedContactDisplay

export const renderPerson = ({ id, fullName, photoUrl, lastTouchAt, ...person }: ListedContact) => (
  <RecordRow
    leading={<PersonAvatar name={fullName} seed={id} src={photoUrl} />}
    name={fullName}
    line={positionOf(person)}
    trailing={<Time iso={lastTouchAt} mode="relative" />}
    href={`/dashboard/profile/${id}`}
  />
)

/** A person's role and company. */
export const positionOf = ({
  currentTitle,
  currentCompanyName,
  headline,
}: Pick<ListedContact, 'currentTitle' | 'currentCompanyName' | 'headline'>): string | null =>
  [currentTitle, currentCompanyName].filter(Boolean).join(' · ') || headline
