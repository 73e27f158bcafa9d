/*
 * Derives a press item and a summary of growth and funding from a company's row and its changes.
 * Nothing is stored: both are worked out again on each call.
 */
import type {
  CompanyCatalog,
  CompanyInsights,
  CompanyPressItem,
  CompanySignal,
} from '@zenqo/contracts/company-detail.ts'
import { asText, DAY_MS } from '../../sample/world/moments.ts'

const WINDOW_DAYS = 365

/** The press reports on a funding round the day after. */
export function pressOf(company: CompanyCatalog): CompanyPressItem[] {
  if (!company.fundingLastDate) return []
  // A date without a time parses as midnight UTC, so a round on 2024-03-05 is reported on
  // 2024-03-06.
  const publishedAt = asText(Date.parse(company.fundingLastDate) + DAY_MS)
  return [
    {
      id: company.id,
      url: `https://longshoremagazine.example/news/${company.universalName}`,
      source: 'Longshore Magazine',
      headline: `${company.name} closes its ${company.fundingLastType}`,
      why: 'New money usually means new projects, and new suppliers.',
      publishedAt,
      createdAt: publishedAt,
    },
  ]
}

/** Only companies with a funding round and a history of headcounts have any. `signals` come newest first. */
export function insightsOf(company: CompanyCatalog, signals: readonly CompanySignal[]): CompanyInsights | null {
  const points = signals
    .filter(({ changeType }) => changeType === 'headcount')
    .map(({ detectedAt, metadata }) => ({ on: detectedAt.slice(0, 10), count: Number(metadata?.['newCount']) }))
    .toReversed()
  // With a single headcount both ends are the same point, and the change is 0%.
  const [first, last] = [points[0], points.at(-1)]
  if (!first || !last || !company.fundingLastAmount) return null
  // From 80 to 100 people gives 100 / 80 - 1 = 0.25, so 25; from 100 to 80 gives -20, which the
  // text words as "shrunk by 20%".
  const changePct = Math.round((last.count / first.count - 1) * 100)
  // Without the UTC zone, a first day of a month would fall in the month before on a machine west
  // of Greenwich.
  const sinceLabel = new Date(first.on).toLocaleDateString('en-US', { month: 'long', timeZone: 'UTC' })
  return {
    whyNow: `${company.name} has ${changePct < 0 ? 'shrunk' : 'grown'} by ${Math.abs(changePct)}% since ${sinceLabel}, and has closed its ${company.fundingLastType}.`,
    headcount: { now: last.count, changePct, sinceLabel, points, windowDays: WINDOW_DAYS },
    funding: {
      round: company.fundingLastType,
      amountLabel: `$${company.fundingLastAmount / 1_000_000}M`,
      on: company.fundingLastDate,
      investors: company.fundingLastInvestors ?? [],
      rounds: company.fundingTotalRounds,
    },
  }
}
