import { after } from '@zenqo/ui/loading/after.ts'
import { PlaceholderGroup } from '@zenqo/ui/loading/placeholder-group.tsx'
import { PlaceholderBar } from '@zenqo/ui/loading/placeholder-shapes.tsx'
import { placeholderWidth } from '@zenqo/ui/loading/placeholder-widths.ts'
import { Section } from '@zenqo/ui/panels/section.tsx'
import { ShowMore } from '@zenqo/ui/panels/show-more.tsx'
import { ContactIdentityDetails } from '@zenqo/ui/people/contact-identity-details.tsx'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { useEffect, useState, type ReactNode } from 'react'
import { SignalTimeline } from '../../feed/signal-timeline.tsx'
import { GroupIdentityMark } from '../../groups/group-identity-mark.tsx'
import { PanelColumn } from '../../rail/panel-column.tsx'
import { PanelRefreshNotice } from '../../rail/panel-states.tsx'
import { ContactCreateStatusNotice } from '../contact-create-status-notice.tsx'
import { contactRailIdentity } from '../contact-identity.ts'
import { RelationshipSection } from '../rail-pieces/facts.tsx'
import { ContactRailActions, type ShownContact } from './contact-rail-actions.tsx'
import type { ContactRailData } from './use-contact-rail-data.ts'

const MAIL_TIMEOUT_MS = 3000

export interface ContactRailProps {
  contact: ShownContact
  data: ContactRailData
  onShowCompany: (companyId: string, companyName: string) => void
}

/** A saved contact. Sections with nothing to show hide, or hold placeholders while the contact is opening. */
export function ContactRail({ contact, data, onShowCompany }: ContactRailProps) {
  const { groups, contactLoading: opening } = data
  return (
    <div className="flex h-full flex-col">
      <Notices data={data} />
      <PanelColumn>
        <ContactRailIdentity contact={contact} data={data} onShowCompany={onShowCompany} />
        <ContactRailActions contact={contact} opening={opening} />
        <RecentSignalsSection contact={contact} data={data} />
        {opening ? <RelationshipPlaceholder /> : <RelationshipSection lastTouchAt={contact.lastTouchAt} />}
        {groups.length > 0 && (
          <Section title="Groups">
            <ul className="flex flex-wrap gap-1.5">
              {groups.map(({ id, name }) => (
                <li key={id} className="type-caption truncate rounded-pill bg-surface-2 px-2.5 py-1 text-ink-2">
                  {name}
                </li>
              ))}
            </ul>
          </Section>
        )}
        {contact.bio && (
          <Section title="About">
            <ShowMore text={contact.bio} />
          </Section>
        )}
      </PanelColumn>
    </div>
  )
}

const Notices = ({ data }: Pick<ContactRailProps, 'data'>) => (
  <>
    {data.createSyncStatus && <ContactCreateStatusNotice status={data.createSyncStatus} />}
    {data.contactError && (
      <PanelRefreshNotice retryLabel="Retry contact" onRetry={data.retryContact}>
        Some contact details could not be refreshed.
      </PanelRefreshNotice>
    )}
    {data.groupsError && (
      <PanelRefreshNotice retryLabel="Retry groups" onRetry={data.retryGroups}>
        {data.groups.length > 0 ? 'Could not refresh groups. Saved groups are shown.' : 'Saved groups could not load.'}
      </PanelRefreshNotice>
    )}
  </>
)

function ContactRailIdentity({ contact, data, onShowCompany }: ContactRailProps) {
  // Until the groups are known, the plain mark might turn into a group's.
  const areGroupsKnown = !data.groupsLoading && !data.groupsError
  const mark = contactRailIdentity(data.groups, areGroupsKnown ? (contact.relationshipType ?? null) : null)
  const meta = contact.currentTitle ?? contact.currentCompanyName ?? contact.locationCity ?? contact.locationCountry
  return (
    <header className="flex flex-col gap-4">
      <PersonAvatar
        pixels={96}
        name={contact.fullName}
        seed={contact.primaryEmail ?? contact.id}
        src={contact.photoUrl}
      />
      <ContactIdentityDetails
        contact={contact}
        identityMark={mark && <GroupIdentityMark kind={mark} size={17} />}
        onShowCompany={onShowCompany}
      />
      {data.contactLoading && !meta && (
        <Placeholder>
          <PlaceholderBar width={placeholderWidth('panelMeta', 0)} tone="secondary" size="meta" />
        </Placeholder>
      )}
    </header>
  )
}

function RecentSignalsSection({ contact, data }: Pick<ContactRailProps, 'contact' | 'data'>) {
  const { signals, mailboxError } = data
  const [isOverdue, setOverdue] = useState(false)
  useEffect(() => after(MAIL_TIMEOUT_MS, () => setOverdue(true)), [])
  // Mail comes from the server, and would push down what is being read. So its place is kept for those who have any.
  const isMailComing = contact.lastTouchChannel === 'email' && data.isMailMissing && !mailboxError && !isOverdue
  const isPending = signals.length === 0 && (data.contactLoading || isMailComing)
  if (signals.length === 0 && !mailboxError && !isPending) return null
  const items = signals.map(({ id, type, label, timestamp }) => ({ id, kind: type, title: label, timestamp }))
  return (
    <div aria-busy={data.signalsLoading || isPending}>
      <Section
        title="Recent signals"
        count={signals.length}
        // As high as the count that may come.
        headerExtra={isPending && <span className="type-eyebrow py-1">&nbsp;</span>}
      >
        {mailboxError && (
          <PanelRefreshNotice className="rounded-md pl-3" onRetry={data.retryMailbox}>
            Could not refresh activity. Available activity is shown.
          </PanelRefreshNotice>
        )}
        {(isPending || signals.length > 0) && (
          <PlaceholderGroup
            loading={isPending}
            placeholder={<SignalBars />}
            className={isPending || isMailComing ? 'min-h-20' : undefined}
          >
            <SignalTimeline items={items} density="compact" className="-my-1.5" />
          </PlaceholderGroup>
        )}
      </Section>
    </div>
  )
}

/** As high as two signals. */
const SignalBars = () => (
  <div className="flex h-20 flex-col justify-around">
    <PlaceholderBar width={placeholderWidth('panelValue', 0)} />
    <PlaceholderBar width={placeholderWidth('panelValue', 1)} tone="secondary" />
  </div>
)

const RelationshipPlaceholder = () => (
  <Section title="Relationship">
    <Placeholder>
      <div className="flex justify-between">
        <PlaceholderBar width={placeholderWidth('panelPair', 0)} tone="secondary" />
        <PlaceholderBar width={placeholderWidth('panelPair', 1)} />
      </div>
    </Placeholder>
  </Section>
)

const Placeholder = ({ children }: { children: ReactNode }) => (
  <PlaceholderGroup loading placeholder={children} className="min-h-5" />
)
