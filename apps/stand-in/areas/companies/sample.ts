/*
 * Makes up the history of changes for the first companies of the sample world. Headcounts are
 * worked out backwards from today's staff and yearly growth, and the funding change repeats the
 * round in the company's facts.
 */
import { companyChanges } from '@zenqo/local-db/schema/tables/companies/company-catalog.ts'
import { rowsOf } from '../../sample/table-rows.ts'
import type { Company } from '../../sample/world/companies.ts'
import { companyFacts } from '../../sample/world/company-facts.ts'
import { asText, DAY_MS } from '../../sample/world/moments.ts'
import { createRandom } from '../../sample/world/random.ts'
import { defineSample } from '../../sample/world/world.ts'

const COMPANIES_WITH_CHANGES = 60
const QUARTER_MS = 91 * DAY_MS

/** A year of quarterly headcounts, and the last funding round. */
function changesOf(company: Company, now: number) {
  const random = createRandom(`${company.id} changes`)
  const { funding, growthPercent } = companyFacts(company, now)
  // Undoes the yearly growth for a part of a year. With 121 staff and 21% growth, four quarters
  // ago gives 121 / 1.21 = 100, and two quarters ago 121 / 1.1 = 110.
  const staffAt = (quartersAgo: number) => Math.round(company.staff / (1 + growthPercent / 100) ** (quartersAgo / 4))
  const change = (type: string, at: number, metadata: object) => ({
    id: random.uuid(),
    company_id: company.id,
    change_type: type,
    metadata,
    detected_at: asText(at),
  })
  // The newest change is 6 days old and the oldest 6 + 3 * 91 = 279. A quarter in which the
  // rounded count stays the same leaves no change.
  const headcounts = [0, 1, 2, 3].flatMap(quartersAgo => {
    const [previousCount, newCount] = [staffAt(quartersAgo + 1), staffAt(quartersAgo)]
    if (previousCount === newCount) return []
    const direction = newCount > previousCount ? 'growth' : 'decline'
    return change('headcount', now - 6 * DAY_MS - quartersAgo * QUARTER_MS, { previousCount, newCount, direction })
  })
  if (!funding) return headcounts
  const { amount: newAmount, currency, round: roundType } = funding
  return [...headcounts, change('funding', funding.at, { newAmount, currency, roundType })]
}

export default defineSample(({ companies, now }) => [
  rowsOf(
    companyChanges,
    companies.slice(0, COMPANIES_WITH_CHANGES).flatMap(company => changesOf(company, now)),
  ),
])
