/*
 * Shows a company's basic facts: industry, place, outside links and a button that leads to its
 * contacts. The catalog entry wins over the local record where both can supply a value. Either may
 * be null, so the block can render with little more than the name, and each fact without a value
 * is left out.
 */
import type { CompanyCatalog } from '@zenqo/contracts/company-detail.ts'
import { resolveCompanyLinkedinUrl } from '@zenqo/contracts/linkedin/addresses.ts'
import type { Company } from '@zenqo/local-db/display/company.ts'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { LinkedinGlyph } from '@zenqo/ui/icons/brand-glyphs.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { companyWebsite } from '../company-website.ts'
import { IconLink } from '../entity/entity-pieces.tsx'

const { 'status.company': CompanyGlyph, 'status.people': PeopleGlyph, 'action.website': WebsiteGlyph } = SEMANTIC_ICONS

export interface CompanyFactsProps {
  name: string
  record: Company | null
  catalog: CompanyCatalog | null
  /** The people at the company; null while they aren't counted. */
  total: number | null
  onShowContacts: () => void
}

/**
 * A null total leaves only the glyph on the button and "Contacts at Acme" as its tooltip. A total
 * of 1 reads "1 contact at Acme", and 0 is still shown as a number.
 */
export function CompanyFacts({ name, record, catalog, total, onShowContacts }: CompanyFactsProps) {
  const industry = catalog?.industry ?? record?.industry
  // Filtering before the join avoids a stray comma: a city without a country gives just the city,
  // and neither gives an empty string, which hides the line.
  const place = [catalog?.hqCity, catalog?.hqCountry].filter(Boolean).join(', ')
  const linkedinUrl = resolveCompanyLinkedinUrl(catalog?.linkedinUrl, catalog?.universalName, catalog?.linkedinId)
  const website = companyWebsite(catalog?.website ?? record?.website)
  return (
    <div className="mt-3 flex flex-col gap-1.5">
      {industry && (
        <p className="type-body flex items-center gap-2 text-ink-2">
          <CompanyGlyph aria-hidden="true" size={16} className="text-ink-3" />
          {industry}
        </p>
      )}
      {place && <p className="type-secondary text-ink-3">{place}</p>}
      <div className="-ml-2 flex gap-0.5">
        {linkedinUrl && <IconLink href={linkedinUrl} label="Open LinkedIn" icon={LinkedinGlyph} />}
        {website && <IconLink href={website} label="Open website" icon={WebsiteGlyph} />}
        <IconButton
          tooltip={
            total === null ? `Contacts at ${name}` : `${total} ${total === 1 ? 'contact' : 'contacts'} at ${name}`
          }
          className="type-meta w-auto gap-1.5 px-2"
          onClick={onShowContacts}
        >
          <PeopleGlyph />
          {total}
        </IconButton>
      </div>
    </div>
  )
}
