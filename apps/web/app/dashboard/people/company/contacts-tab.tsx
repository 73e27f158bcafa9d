/*
 * Lists the people at a company, most of its state coming ready-made from useCompanyPeople. The
 * tab shows a heading with the counts, a loading, failure or empty line, the rows, and a button
 * for more. Activating a row opens the person in the context panel, while the button inside it
 * links to the full profile page.
 */
import { getPreferredContactEmail } from '@zenqo/local-db/display/contact.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { HoverActionButton } from '@zenqo/ui/rows/hover-action-button.tsx'
import { InteractiveRow } from '@zenqo/ui/rows/interactive-row.tsx'
import { RecencyCell } from '@zenqo/ui/time/recency-cell.tsx'
import { Time } from '@zenqo/ui/time/time.tsx'
import { profileHref } from '../../navigation/addresses.ts'
import { Link } from '../../navigation/link.tsx'
import { useContextPanelDispatch } from '../../rail/context-panel.tsx'
import { HoverContact } from '../../rail/hover.tsx'
import { ProfileSection, StatusLine } from '../entity/entity-pieces.tsx'
import { CompanyLoadState } from './company-pieces.tsx'
import type { CompanyPeople, CompanyPerson } from './use-company-people.ts'

const ExpandGlyph = SEMANTIC_ICONS['action.expand']

function titleOf(counts: CompanyPeople['counts']): string {
  if (!counts) return 'People at this company'
  // One contact without any history reads "1 person, 0 you have spoken to".
  return `${counts.total} ${counts.total === 1 ? 'person' : 'people'}, ${counts.spoken} you have spoken to`
}

/**
 * The total covers all matches, not just the loaded rows: with 450 people and 200 loaded the
 * button appears, and it goes once all 450 are there. Null counts hide it too, so it can't be
 * pressed during a load.
 */
export function ContactsTab({ people, counts, isLoading, error, retry, showMore }: CompanyPeople) {
  // The status line stands above the list and doesn't replace it, so rows that are already held
  // stay on screen during a reload or after an error. The empty message waits for a settled read,
  // or it would flash while the first rows load.
  const isSettled = !isLoading && !error
  return (
    <ProfileSection title={titleOf(counts)}>
      {!isSettled && <CompanyLoadState loading hasFailed={error !== null} onRetry={retry} />}
      {isSettled && people.length === 0 && <StatusLine>No contacts at this company yet.</StatusLine>}
      <ul className="-mx-3">
        {people.map(person => (
          <li key={person.id}>
            <ContactRow person={person} />
          </li>
        ))}
      </ul>
      {counts && counts.total > people.length && (
        <Button variant="secondary" size="sm" className="self-start" onClick={showMore}>
          Show more people
        </Button>
      )}
    </ProfileSection>
  )
}

function ContactRow({ person }: { person: CompanyPerson }) {
  const { openView } = useContextPanelDispatch()
  const { id, fullName: name, lastTouchAt } = person
  // The preferred address may differ from the primary one. It goes to the hover preview and the
  // panel, whereas the avatar seed uses the primary address, or the id when there is none.
  const email = getPreferredContactEmail(person) ?? ''
  return (
    <HoverContact source="company-people" contactId={id} email={email} name={name}>
      <InteractiveRow
        activationLabel={`Open ${name}`}
        className="flex h-16 items-center gap-3.5 rounded-lg px-3"
        onActivate={() => openView({ type: 'profile', contactId: id, email, name, source: 'manual' })}
      >
        <PersonAvatar pixels={40} name={name} seed={person.primaryEmail ?? id} src={person.photoUrl} />
        <div className="min-w-0">
          <p className="type-row-dense truncate text-ink-1">{name}</p>
          {person.title && <p className="type-secondary truncate text-ink-3">{person.title}</p>}
        </div>
        {/* Beside the name, since the person's preview floats over the row's end. */}
        <HoverActionButton asChild tooltip="Open full profile">
          <Link href={profileHref(id)}>
            <ExpandGlyph />
          </Link>
        </HoverActionButton>
        <span className="type-meta ml-auto flex shrink-0 items-center gap-1.5 text-ink-4">
          <RecencyCell lastTouchAt={lastTouchAt} />
          <Time iso={lastTouchAt} mode="relativeLong" fallback="No history" />
        </span>
      </InteractiveRow>
    </HoverContact>
  )
}
