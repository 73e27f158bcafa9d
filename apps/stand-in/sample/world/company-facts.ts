import type { Company } from './companies.ts'
import { DAY_MS } from './moments.ts'
import { createRandom } from './random.ts'

const ROUNDS: [name: string, untilStaff: number, millions: number][] = [
  ['Seed', 50, 3],
  ['Series A', 130, 14],
  ['Series B', 400, 42],
  ['Series C', Infinity, 110],
]
const INVESTORS = [
  'Northmere Ventures',
  'Tern Partners',
  'Lanternway Capital',
  'Baobab Growth',
  'Kestrel Family Office',
]
const SPECIALITIES = ['Ports', 'Electrification', 'Planning', 'Maintenance', 'Financing', 'Training', 'Data']
const PUBLIC_FROM_STAFF = 1500

/** What the catalog says of a company's money and standing. Older companies have raised nothing. */
export function companyFacts(company: Company, now: number) {
  const random = createRandom(`${company.id} facts`)
  const rounds = ROUNDS.findIndex(([, untilStaff]) => company.staff < untilStaff) + 1
  const [round, , millions] = ROUNDS[rounds - 1]!
  const funding = {
    round,
    rounds,
    amount: Math.round(millions * (6 + 8 * random.next())) * 100_000,
    currency: 'USD',
    at: now - random.integer(20, 400) * DAY_MS,
    investors: random.some(INVESTORS, 2),
  }
  return {
    funding: company.founded >= 2008 && company.industry !== 'Investment' ? funding : null,
    ticker: company.staff >= PUBLIC_FROM_STAFF ? company.handle.replaceAll('-', '').slice(0, 4).toUpperCase() : null,
    specialities: [company.industry, ...random.some(SPECIALITIES, 3)],
    /** Over the last year; negative for a company that shrank. */
    growthPercent: random.integer(-8, 32),
  }
}
