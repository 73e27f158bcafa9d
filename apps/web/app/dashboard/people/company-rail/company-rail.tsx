import { resolveCompanyLinkedinUrl } from '@zenqo/contracts/linkedin/addresses.ts'
import { LinkedinGlyph } from '@zenqo/ui/icons/brand-glyphs.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { Section } from '@zenqo/ui/panels/section.tsx'
import { ShowMore } from '@zenqo/ui/panels/show-more.tsx'
import { CompanyProfilePhoto } from '@zenqo/ui/people/company-avatar.tsx'
import { EntityLocation } from '@zenqo/ui/people/entity-location.tsx'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { InteractiveRow } from '@zenqo/ui/rows/interactive-row.tsx'
import { Time } from '@zenqo/ui/time/time.tsx'
import { openExternal } from '../../../window/website.ts'
import { companyHref } from '../../navigation/addresses.ts'
import { useLocalRouter } from '../../navigation/router.ts'
import { usePrepareContacts } from '../../rail/contact-preparation.ts'
import { useContextPanelDispatch } from '../../rail/context-panel.tsx'
import { PanelColumn } from '../../rail/panel-column.tsx'
import { formatAmount, formatHeadcount } from '../company-figures.ts'
import { companyWebsite } from '../company-website.ts'
import { ActionButton, ActionStrip } from '../rail-pieces/action-strip.tsx'
import { Fact, RelationshipSection } from '../rail-pieces/facts.tsx'
import type { CompanyRailCompany, CompanyRailPerson } from './use-company-rail-data.ts'

const OrganizationGlyph = SEMANTIC_ICONS['status.organization']

type OfCompany = { company: CompanyRailCompany }
type CompanyRailProps = OfCompany & { people: readonly CompanyRailPerson[] }

/** `people` come most recently touched first. */
export const CompanyRail = ({ company, people }: CompanyRailProps) => (
  <PanelColumn>
    <CompanyRailIdentity company={company} />
    <CompanyRailActions company={company} />
    <RelationshipSection lastTouchAt={people[0]?.lastTouchAt} />
    <FundingSection company={company} />
    <PeopleAtCompanySection company={company} people={people} />
    <AboutSection company={company} />
  </PanelColumn>
)

function CompanyRailIdentity({ company }: OfCompany) {
  const headquarters = [company.hqCity, company.hqCountry].filter(Boolean).join(', ')
  return (
    <header className="flex flex-col gap-1.5">
      <CompanyProfilePhoto src={company.logoUrl} alt={company.name} className="mb-2.5" />
      <h2 className="type-title-3 wrap-break-word">{company.name}</h2>
      {company.industry && (
        <p className="type-secondary flex items-center gap-1.5 text-ink-2">
          <OrganizationGlyph size={14} className="shrink-0 text-ink-3" />
          {company.industry}
        </p>
      )}
      {headquarters && <EntityLocation>{headquarters}</EntityLocation>}
    </header>
  )
}

function CompanyRailActions({ company }: OfCompany) {
  const { push } = useLocalRouter()
  const linkedin = resolveCompanyLinkedinUrl(company.linkedinUrl, company.universalName, company.linkedinId)
  const website = companyWebsite(company.website)
  return (
    <ActionStrip>
      <ActionButton icon={OrganizationGlyph} label="Profile" onClick={() => push(companyHref(company.id))} />
      {linkedin && <ActionButton icon={LinkedinGlyph} label="LinkedIn" onClick={() => openExternal(linkedin)} />}
      {website && (
        <ActionButton icon={SEMANTIC_ICONS['action.website']} label="Website" onClick={() => openExternal(website)} />
      )}
      <ActionButton
        icon={SEMANTIC_ICONS['status.people']}
        label={`${company.contactCount} ${company.contactCount === 1 ? 'Contact' : 'Contacts'}`}
        onClick={() => push(companyHref(company.id, { tab: 'contacts' }))}
      />
    </ActionStrip>
  )
}

function FundingSection({ company }: OfCompany) {
  const { fundingLastType: round, fundingLastDate: date } = company
  const amount = formatAmount(company.fundingLastAmount, company.fundingLastCurrency)
  if (!amount && !round && !date) return null
  return (
    <Section title="Last funding">
      <div className="flex flex-col gap-0.5">
        <p className="type-row">
          {amount ?? '—'} {round && <span className="font-normal text-ink-2">· {round}</span>}
        </p>
        <Time iso={date} mode="dateLong" tz="UTC" tooltip="off" className="type-caption text-ink-3" />
      </div>
    </Section>
  )
}

function PeopleAtCompanySection({ company, people }: CompanyRailProps) {
  const { drillDown } = useContextPanelDispatch()
  usePrepareContacts(people.map(({ id }) => id))
  if (people.length === 0) return null
  return (
    <Section title="Contacts" count={Math.max(company.contactCount, people.length)}>
      <div className="-mx-2 -mt-1">
        {people.map(({ id, fullName: name, photoUrl, currentTitle }) => (
          <InteractiveRow
            key={id}
            activationLabel={`Open ${name}`}
            className="flex items-center gap-3 rounded-md px-2 py-1.5"
            onActivate={() => drillDown({ type: 'profile', email: '', contactId: id, name, source: 'company-people' })}
          >
            <PersonAvatar size="sm" name={name} seed={id} src={photoUrl} />
            <div className="min-w-0">
              <p className="type-row-dense truncate">{name}</p>
              {currentTitle && <p className="type-caption truncate text-ink-3">{currentTitle}</p>}
            </div>
          </InteractiveRow>
        ))}
      </div>
    </Section>
  )
}

function AboutSection({ company: { description, staffCount, staffCountRange, foundedYear } }: OfCompany) {
  const headcount = staffCount === null ? staffCountRange : formatHeadcount(staffCount)
  if (!description && !headcount && !foundedYear) return null
  return (
    <Section title="About">
      {headcount && <Fact label="Headcount">{headcount}</Fact>}
      {foundedYear !== null && <Fact label="Founded">{foundedYear}</Fact>}
      {description && <ShowMore text={description} />}
    </Section>
  )
}
