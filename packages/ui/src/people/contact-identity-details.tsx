import type { ReactNode } from 'react'
import { cn } from '../styles/class-names.ts'
import { focusRing } from '../styles/focus-ring.ts'
import { CompanyAvatar } from './company-avatar.tsx'
import { EntityLocation } from './entity-location.tsx'

interface ContactIdentity {
  fullName: string
  currentTitle?: string | null
  headline?: string | null
  locationName?: string | null
  locationCity?: string | null
  locationCountry?: string | null
  currentCompanyName?: string | null
  currentCompanyLogoUrl?: string | null
  currentCompanyGid?: string | null
}

interface ContactIdentityDetailsProps {
  contact: ContactIdentity
  /** Element of the name. Default: "h2". */
  heading?: 'h1' | 'h2' | 'h3' | 'h4' | 'p'
  /** Keeps each fact to a line or two. */
  compact?: boolean
  /** Stands after the name, such as the mark of a group. */
  identityMark?: ReactNode
  onShowCompany?: (gid: string, name: string) => void
  className?: string
}

/** Who someone is: name, role, company and place. */
export function ContactIdentityDetails({
  contact,
  heading: Heading = 'h2',
  compact = false,
  identityMark,
  onShowCompany,
  className,
}: ContactIdentityDetailsProps) {
  const subtitle = contact.currentTitle ?? contact.headline
  const location = contact.locationName ?? [contact.locationCity, contact.locationCountry].filter(Boolean).join(', ')
  return (
    <div data-slot="contact-identity-details" className={cn('flex max-w-full min-w-0 flex-col gap-1.5', className)}>
      <div className="flex min-w-0 items-center gap-[7px]">
        <Heading className={cn('type-title-3', compact ? 'truncate' : 'wrap-break-word')}>{contact.fullName}</Heading>
        {identityMark}
      </div>
      {subtitle && (
        <p
          className={cn('type-secondary text-ink-2', compact && 'line-clamp-2')}
          title={compact ? subtitle : undefined}
        >
          {subtitle}
        </p>
      )}
      {contact.currentCompanyName && (
        <Company contact={contact} name={contact.currentCompanyName} onShow={onShowCompany} />
      )}
      {location && (
        <EntityLocation className={cn(compact && 'truncate')} title={compact ? location : undefined}>
          {location}
        </EntityLocation>
      )}
    </div>
  )
}

function Company({
  contact: { currentCompanyGid: gid, currentCompanyLogoUrl: logo },
  name,
  onShow,
}: {
  contact: ContactIdentity
  name: string
  onShow: ContactIdentityDetailsProps['onShowCompany']
}) {
  const line = 'flex min-w-0 items-center gap-1.5 type-caption text-ink-3'
  const content = (
    <>
      <CompanyAvatar size="xs" src={logo} />
      <span className="truncate">{name}</span>
    </>
  )
  if (!gid || !onShow) return <p className={line}>{content}</p>
  return (
    <button
      type="button"
      className={cn(line, 'max-w-full self-start rounded-sm hover:text-ink-1', focusRing)}
      onClick={() => onShow(gid, name)}
    >
      {content}
    </button>
  )
}
