import type { Contact } from '@zenqo/local-db/display/contact.ts'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { LinkedinGlyph } from '@zenqo/ui/icons/brand-glyphs.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { CompanyAvatar } from '@zenqo/ui/people/company-avatar.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import type { ReactNode } from 'react'
import { GroupIdentityMark } from '../../groups/group-identity-mark.tsx'
import type { useContactGroups } from '../../groups/use-contact-groups.ts'
import { useContextPanelDispatch } from '../../rail/context-panel.tsx'
import { HoverCompany } from '../../rail/hover.tsx'
import { contactRailIdentity, toContactRailContact } from '../contact-identity.ts'
import { IconLink, StatusLine } from '../entity/entity-pieces.tsx'

const MailGlyph = SEMANTIC_ICONS['action.email']
const IDENTITY_LABELS = { top_20: 'Top 20', nurture: 'Nurture', intro: 'Intro', contact: 'Contact' }

export interface ProfileHeaderProps {
  contact: Contact
  groups: ReturnType<typeof useContactGroups>
  /** The row of actions. */
  children: ReactNode
}

export function ProfileHeader({ contact, groups, children }: ProfileHeaderProps) {
  const { showCompose } = useContextPanelDispatch()
  const { linkedinUrl, primaryEmail: email, relationshipType } = toContactRailContact(contact)
  // Until the groups are known, "Contact" might still turn into "Top 20".
  const identity = contactRailIdentity(groups.data, groups.isLoading || groups.error ? null : relationshipType)
  const role = contact.currentTitle ?? contact.headline
  const place = contact.locationName || [contact.locationCity, contact.locationCountry].filter(Boolean).join(', ')
  return (
    <div className="flex flex-col gap-1.5">
      <h1 className="type-title-1 wrap-break-word text-ink-1 select-text">{contact.fullName}</h1>
      <p className="type-caption mb-1 flex min-h-5 items-center gap-1.5 text-ink-3">
        {identity && (
          <>
            <span aria-hidden="true" className="flex">
              <GroupIdentityMark kind={identity} size={16} />
            </span>
            {IDENTITY_LABELS[identity]}
          </>
        )}
      </p>
      {groups.error && (
        <StatusLine retryLabel="Retry groups" onRetry={groups.refetch}>
          {groups.data.length > 0
            ? 'Could not refresh groups. Saved groups are shown.'
            : 'Saved groups could not load.'}
        </StatusLine>
      )}
      {role && <p className="type-body text-ink-1 select-text">{role}</p>}
      <CompanyLine contact={contact} />
      {place && <p className="type-secondary text-ink-3">{place}</p>}
      {(linkedinUrl || email) && (
        <div className="-ml-2 flex gap-0.5">
          {linkedinUrl && (
            <IconLink href={linkedinUrl} label={`Open ${contact.fullName} on LinkedIn`} icon={LinkedinGlyph} />
          )}
          {email && (
            <IconButton
              aria-label={`Email ${email}`}
              tooltip={email}
              onClick={() => showCompose(contact.id, 'email', 'manual')}
            >
              <MailGlyph />
            </IconButton>
          )}
        </div>
      )}
      {children}
    </div>
  )
}

function CompanyLine({ contact }: { contact: Contact }) {
  const { showCompany } = useContextPanelDispatch()
  const { currentCompanyName: name, currentCompanyGid: id } = contact
  if (!name) return null
  return (
    <p className="type-body flex items-center gap-2 text-ink-2">
      <CompanyAvatar size="xs" seed={name} src={contact.currentCompanyLogoUrl} className="size-5" />
      {id ? (
        <HoverCompany companyId={id} companyName={name}>
          <button
            type="button"
            className={cn('truncate rounded-xs underline-offset-4 hover:text-ink-1 hover:underline', focusRing)}
            onClick={() => showCompany(id, name, 'contact-company')}
          >
            {name}
          </button>
        </HoverCompany>
      ) : (
        <span className="truncate">{name}</span>
      )}
    </p>
  )
}
