import { MailGlyph } from '@zenqo/ui/icons/line-glyphs.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { portraitRadius } from '@zenqo/ui/people/portrait-geometry.ts'
import { InteractiveRow } from '@zenqo/ui/rows/interactive-row.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { CompanyTile } from '../company-tile.tsx'
import type { EmailRailCompany } from './use-email-rail-data.ts'

const TILE_PX = 40
const OPEN_COMPANY = 'Open company'
const CopyGlyph = SEMANTIC_ICONS['action.copy']

export interface EmailRailSender {
  name: string
  email: string
  /** "company": the address is no person's, such as a newsletter's. */
  tile: 'person' | 'company' | 'self'
}

export interface SenderHeaderProps {
  sender: EmailRailSender
  company: EmailRailCompany | null
  onShowCompany: (companyId: string, companyName: string) => void
}

export function SenderHeader({ sender, company, onShowCompany }: SenderHeaderProps) {
  const showCompany = () => company && onShowCompany(company.globalCompanyId, company.companyName)
  if (company && sender.tile === 'company') {
    return (
      <InteractiveRow
        title={OPEN_COMPANY}
        activationLabel={`Open ${company.companyName}`}
        className="-m-2 flex items-center gap-3 rounded-lg p-2"
        onActivate={showCompany}
      >
        <CompanyTile size={TILE_PX} logoUrl={company.logoUrl} />
        <NameAndAddress sender={sender} />
      </InteractiveRow>
    )
  }
  return (
    <header className="flex flex-col items-start gap-2">
      <div className="flex items-center gap-3 self-stretch">
        {sender.tile === 'self' ? <SelfTile /> : <PersonAvatar name={sender.name} seed={sender.email} />}
        <NameAndAddress sender={sender} />
      </div>
      {company && sender.tile === 'person' && (
        <button
          type="button"
          title={OPEN_COMPANY}
          className={cn(
            'type-caption ml-13 flex cursor-pointer items-center gap-1.5 rounded-xs text-left text-ink-3 hover:text-ink-1',
            focusRing,
          )}
          onClick={showCompany}
        >
          <CompanyTile size={16} logoUrl={company.logoUrl} />
          {company.companyName}
        </button>
      )}
    </header>
  )
}

const SelfTile = () => (
  <span
    className="grid size-10 shrink-0 place-items-center bg-surface-2 text-ink-3"
    style={{ borderRadius: portraitRadius(TILE_PX) }}
  >
    <MailGlyph size={18} />
  </span>
)

const NameAndAddress = ({ sender: { name, email } }: Pick<SenderHeaderProps, 'sender'>) => (
  <div className="min-w-0 flex-1">
    <h2 className="type-title-3 truncate">{name}</h2>
    {email && (
      <button
        type="button"
        title="Copy email"
        aria-label={`Copy ${email}`}
        className={cn(
          'group/copy type-caption flex max-w-full cursor-pointer items-center gap-1.5 rounded-xs text-ink-3 hover:text-ink-1',
          focusRing,
        )}
        // Copying is a convenience whose outcome isn't reported; the address stays on screen.
        onClick={() => void navigator.clipboard.writeText(email).catch(() => {})}
      >
        <span className="truncate">{email}</span>
        <CopyGlyph
          size={12}
          className="shrink-0 opacity-0 group-hover/copy:opacity-100 group-focus-visible/copy:opacity-100"
        />
      </button>
    )}
  </div>
)
