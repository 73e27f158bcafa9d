import type { Contact } from '@zenqo/local-db/display/contact.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { AddToGroupMenu } from '../../groups/add-to-group-menu.tsx'
import type { ContactRailGroup } from '../../groups/contact-groups.ts'
import { groupHref } from '../../navigation/addresses.ts'
import { Link } from '../../navigation/link.tsx'
import { useContextPanelDispatch } from '../../rail/context-panel.tsx'
import { CHIP, ProfileSection, StatusLine } from '../entity/entity-pieces.tsx'
import { contactChannels, joinPresent, profileExperience } from './about-rules.ts'
import { ContactChannel } from './contact-channel.tsx'
import { DatedEntry, ExperienceBlock } from './experience-block.tsx'
import { useProfileAbout } from './use-profile-about.ts'

const AddGlyph = SEMANTIC_ICONS['action.add']

export function ProfileAboutTab({ contact, groups }: { contact: Contact; groups: readonly ContactRailGroup[] }) {
  const { about, isPending, hasFailed, retry } = useProfileAbout(contact.id)
  const { showCompose } = useContextPanelDispatch()
  const channels = contactChannels(contact, about?.linkedChannels ?? [])
  const writeTo = (toEmail: string) => showCompose(contact.id, 'email', 'manual', { toEmail, subject: '', body: '' })
  return (
    <div className="flex flex-col gap-8 pt-7">
      <GroupsSection contactId={contact.id} groups={groups} />
      <ExperienceBlock roles={profileExperience(contact, about?.pastExperience ?? [])} />
      {channels.length > 0 && (
        <ProfileSection title="Contact">
          <div className="-m-2 grid grid-cols-[repeat(auto-fill,minmax(280px,1fr))]">
            {channels.map(row => (
              <ContactChannel key={row.value} row={row} onEmail={writeTo} />
            ))}
          </div>
        </ProfileSection>
      )}
      <PillSection title="Languages" texts={about?.languages} />
      {about?.bio && (
        <ProfileSection title="About">
          <p className="type-secondary max-w-[70ch] whitespace-pre-line text-ink-2 select-text">{about.bio}</p>
        </ProfileSection>
      )}
      {about && about.education.length > 0 && (
        <ProfileSection title="Education">
          {about.education.map((school, index) => (
            <DatedEntry
              key={index}
              title={school.schoolName}
              line={joinPresent(school.degree, school.fieldOfStudy)}
              dates={joinPresent(school.startYear, school.endYear)}
            />
          ))}
        </ProfileSection>
      )}
      <PillSection title="Skills" texts={about?.skills} />
      {isPending && !about && <StatusLine>Loading profile details</StatusLine>}
      {hasFailed && (
        <p role="alert" className="type-secondary text-ink-3">
          Profile details could not load.{' '}
          <Button variant="link" size="sm" onClick={retry}>
            Retry
          </Button>
        </p>
      )}
    </div>
  )
}

const GroupsSection = ({ contactId, groups }: { contactId: string; groups: readonly ContactRailGroup[] }) => (
  <ProfileSection title="Groups">
    <div className="flex flex-wrap gap-1.5">
      {groups.map(({ id, name }) => (
        <Link key={id} href={groupHref(id)} className={cn(CHIP, 'bg-surface-2 hover:bg-surface-3', focusRing)}>
          {name}
        </Link>
      ))}
      <AddToGroupMenu
        contactId={contactId}
        renderTrigger={() => (
          <button
            type="button"
            aria-label="Add to a group"
            className={cn(
              CHIP,
              'border border-dashed border-hairline-strong pl-2 enabled:hover:bg-surface-1',
              focusRing,
            )}
          >
            <AddGlyph aria-hidden="true" size={14} />
            Group
          </button>
        )}
      />
    </div>
  </ProfileSection>
)

const PillSection = ({ title, texts = [] }: { title: string; texts: readonly string[] | undefined }) =>
  texts.length > 0 && (
    <ProfileSection title={title}>
      <ul className="flex gap-1.5 overflow-x-auto">
        {[...new Set(texts)].map(text => (
          <li key={text} className={cn(CHIP, 'bg-surface-2')}>
            {text}
          </li>
        ))}
      </ul>
    </ProfileSection>
  )
