import { bool, num } from '@zenqo/local-db/display/read-fields.ts'
import { hasWordFrom, lower, thenById } from './matching.ts'
import type { Searched } from './search-index.ts'

export interface SearchedCompany {
  id: string
  name: string
  industry: string
  isWatchlisted: boolean
  people: number
}

export const searchedCompanies: Searched<SearchedCompany> = {
  table: 'user_companies',
  columns: 'company_name, industry, is_watchlisted, contact_count',
  read: row => ({
    id: String(row['id']),
    name: lower(row, 'company_name'),
    industry: lower(row, 'industry'),
    isWatchlisted: bool(row, 'is_watchlisted'),
    people: num(row, 'contact_count') ?? 0,
  }),
  texts: company => [company.name, company.industry],
  rules: query => [
    [1, company => company.name === query],
    [0.95, company => company.name.startsWith(query)],
    [0.85, company => hasWordFrom(company.name, query)],
    [0.6, company => company.industry.startsWith(query)],
    [0.5, company => company.name.includes(query)],
    [0.4, company => company.industry.includes(query)],
  ],
  compare: (a, b) => Number(b.isWatchlisted) - Number(a.isWatchlisted) || thenById(b.people - a.people, a, b),
}
