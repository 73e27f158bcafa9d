/*
 * Draws the headcount and funding cards from a company's insights. Each card expects its part to
 * be present, so the caller checks for null before rendering it.
 */
import type { CompanyInsights } from '@zenqo/contracts/company-detail.ts'
import { LineChart } from '@zenqo/ui/charts/line-chart.tsx'
import { Time } from '@zenqo/ui/time/time.tsx'
import { ProfileSection } from '../entity/entity-pieces.tsx'
import { DetailRows } from './company-pieces.tsx'

/**
 * The fixed locale keeps the grouping the same for every user: 12500 is always "12,500".
 */
const grouped = (count: number) => count.toLocaleString('en-US')

export function HeadcountCard({
  name,
  headcount,
}: {
  name: string
  headcount: NonNullable<CompanyInsights['headcount']>
}) {
  // A null change hides both the trend text and the chart. The arrow carries the sign, so the
  // number is made absolute: -3.4 reads "▼ 3%", and 0 counts as up.
  const { now, changePct, sinceLabel, points, windowDays } = headcount
  // An empty series leaves both undefined, which skips the chart and its label.
  const [first, last] = [points[0], points.at(-1)]
  return (
    <ProfileSection title="Headcount">
      <p className="flex items-baseline gap-3">
        <span className="type-title-1 text-ink-1 tabular-nums">{grouped(now)}</span>
        {changePct !== null && sinceLabel && (
          <span className="type-secondary text-ink-3">
            {changePct >= 0 ? '▲' : '▼'} {Math.round(Math.abs(changePct))}% since {sinceLabel}
          </span>
        )}
      </p>
      {changePct !== null && first && last && (
        <LineChart
          points={points.map(({ on, count }) => ({ on, value: count }))}
          domainDays={windowDays}
          className="max-w-[480px]"
          label={`${name} headcount since ${sinceLabel ?? first.on}, from ${grouped(first.count)} on ${first.on} to ${grouped(last.count)} on ${last.on}`}
        />
      )}
    </ProfileSection>
  )
}

/**
 * The date is cut to its day and set to noon UTC, then shown in UTC, so "2024-03-05" can't slip to
 * a neighbouring day. An empty investor list joins to an empty string, which DetailRows leaves
 * out.
 */
export const FundingCard = ({ funding }: { funding: NonNullable<CompanyInsights['funding']> }) => (
  <ProfileSection title="Funding">
    <DetailRows
      rows={{
        'Last round': funding.round,
        Amount: funding.amountLabel,
        Date: funding.on && <Time iso={`${funding.on.slice(0, 10)}T12:00:00Z`} mode="date" tz="UTC" />,
        Investors: funding.investors.join(', '),
        'Total rounds': funding.rounds?.toString(),
      }}
    />
  </ProfileSection>
)
