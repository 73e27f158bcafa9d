/*
 * Builds the overview tab from the company detail read: a description, a table of details, focus
 * areas and funding. Until there is data it shows a load state instead. Long descriptions and long
 * lists of areas start collapsed, and each section holds its own expanded state.
 */
import type { CompanyCatalog } from '@zenqo/contracts/company-detail.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { Time } from '@zenqo/ui/time/time.tsx'
import { useState } from 'react'
import { Link } from '../../navigation/link.tsx'
import { companyWebsite } from '../company-website.ts'
import { CHIP, EXTERNAL, ProfileSection } from '../entity/entity-pieces.tsx'
import { CompanyLoadState, type DetailRead, DetailRows } from './company-pieces.tsx'
import { amountWithCurrency } from './company-signals.ts'

const COLLAPSED_WORDS = 40
const COLLAPSED_AREAS = 5
/** Such as "+3 others". */
const FURTHER_INVESTORS = /^\+\d+\s+other/i

export function CompanyOverview({ detail, total }: { detail: DetailRead; total: number | null }) {
  // Only missing data leads here. An error that comes while data is held leaves the details on
  // screen.
  if (!detail.data) {
    return <CompanyLoadState loading={detail.loading} hasFailed={detail.error !== null} onRetry={detail.retry} />
  }
  // Funding from the catalog appears only without insights, because with them the signals tab has
  // its own funding card.
  const { company, insights } = detail.data
  // An exact staff count wins over the range. Counts turned into text keep their row at zero: a
  // total of 0 becomes "0", which DetailRows shows.
  return (
    <>
      {company.description?.trim() && <CompanyAbout description={company.description.trim()} />}
      <ProfileSection title="Details">
        <DetailRows
          rows={{
            Type: company.companyTypeDisplay ?? company.companyType,
            Employees: company.staffCount?.toLocaleString() ?? company.staffCountRange,
            'In your network': total?.toString(),
            Founded: company.foundedYear,
            Stock: company.stockTicker,
          }}
        />
      </ProfileSection>
      <CompanyFocusAreas specialities={company.specialities ?? []} />
      {!insights && <CompanyFunding company={company} />}
    </>
  )
}

function CompanyAbout({ description }: { description: string }) {
  const [isExpanded, setExpanded] = useState(false)
  // Splitting on any whitespace and joining with single spaces flattens line breaks in the
  // collapsed text; the expanded text keeps them. A text of 41 words shows 40 and an ellipsis,
  // while one of exactly 40 is shown whole without a button.
  const words = description.split(/\s+/)
  const isLong = words.length > COLLAPSED_WORDS
  return (
    <ProfileSection title="About">
      <p className="type-secondary max-w-[76ch] whitespace-pre-line text-ink-2 select-text">
        {isLong && !isExpanded ? `${words.slice(0, COLLAPSED_WORDS).join(' ')}…` : description}{' '}
        {isLong && (
          <Button variant="link" size="sm" aria-expanded={isExpanded} onClick={() => setExpanded(!isExpanded)}>
            {isExpanded ? 'Less' : 'More'}
          </Button>
        )}
      </p>
    </ProfileSection>
  )
}

function CompanyFocusAreas({ specialities }: { specialities: readonly string[] }) {
  const [isExpanded, setExpanded] = useState(false)
  // Trimming comes before the blank filter and the Set, so " AI", "AI" and " " leave one "AI". The
  // areas serve as React keys and must be distinct. Letter case still counts, and the first
  // occurrence sets the order.
  const areas = [...new Set(specialities.map(area => area.trim()).filter(Boolean))]
  if (areas.length === 0) return null
  // Eight areas show five chips and a "+3 more" button.
  return (
    <ProfileSection title="Focus areas">
      <div className="flex flex-wrap gap-1.5">
        {(isExpanded ? areas : areas.slice(0, COLLAPSED_AREAS)).map(area => (
          <span key={area} className={cn(CHIP, 'bg-surface-2')}>
            {area}
          </span>
        ))}
        {areas.length > COLLAPSED_AREAS && (
          <Button variant="tertiary" size="sm" aria-expanded={isExpanded} onClick={() => setExpanded(!isExpanded)}>
            {isExpanded ? 'Show less' : `+${areas.length - COLLAPSED_AREAS} more`}
          </Button>
        )}
      </div>
    </ProfileSection>
  )
}

function CompanyFunding({ company }: { company: CompanyCatalog }) {
  const {
    fundingLastAmount: amount,
    fundingLastType: round,
    fundingLastDate: date,
    fundingTotalRounds: rounds,
  } = company
  // Investors alone don't bring up the section; it takes an amount, date, round or number of
  // rounds.
  if (!amount && !date && !round && !rounds) return null
  const source = companyWebsite(company.crunchbaseUrl)
  // A round named "unknown" in any letter case becomes false and loses its row. Investor entries
  // such as "+3 others" are filtered out, so only names are joined. An amount that is missing or
  // not positive gives null and is left out as well.
  return (
    <ProfileSection title="Funding">
      <DetailRows
        rows={{
          'Last round': amountWithCurrency(amount, company.fundingLastCurrency),
          Round: round?.toUpperCase() !== 'UNKNOWN' && round,
          Date: date && <Time iso={date} mode="date" tz="UTC" />,
          Investors: company.fundingLastInvestors?.filter(name => name && !FURTHER_INVESTORS.test(name)).join(', '),
          'Total rounds': rounds,
        }}
      />
      {source && (
        <Button asChild variant="link" size="sm" className="self-start">
          <Link href={source} {...EXTERNAL}>
            View on Crunchbase
          </Link>
        </Button>
      )}
    </ProfileSection>
  )
}
