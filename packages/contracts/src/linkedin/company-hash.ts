/*
 * Reduces LinkedIn's answer about a company to five facts and digests them, so that a fresh read
 * can be compared with the digest that the server holds. `companyHashFacts` merges the read with
 * the stored facts, and the digest functions join the result in a fixed order. Version 2 covers
 * four text facts; version 3 adds the staff count and a version tag.
 */
import { record } from '../json.ts'
import { HASH_V3_TAG, hashVersionFromValue, sha256Hex16 } from './change-hash.ts'
import type { CompanyQueueItem } from './company-enrichment.ts'

export type CompanyHashFacts = NonNullable<CompanyQueueItem['hashBaseline']>

const text = (value: unknown) => (typeof value === 'string' ? value : undefined)
const list = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** The facts in LinkedIn's response for a company. The server's stored facts fill in what a partial read lacks. */
export function companyHashFacts(raw: unknown, persisted?: CompanyHashFacts): CompanyHashFacts {
  // Accepts a company wrapped in `data` as well as a bare one.
  const company = record(record(raw)?.['data'] ?? raw) ?? {}
  const { staffCount } = company
  const name = text(company['name'])
  // The fallback for a company without `industries`: the first included entity whose type mentions
  // "Industry".
  const industry = list(record(raw)?.['included'])
    .map(record)
    .find(entity => text(entity?.['$type'] ?? entity?.['_type'])?.includes('Industry'))
  const lastRound = record(record(company['fundingData'])?.['lastFundingRound'])
  return {
    name: name && name !== 'Unknown' ? name : (persisted?.name ?? ''),
    industry: text(list(company['industries'])[0]) ?? text(industry?.['localizedName']) ?? persisted?.industry ?? '',
    hqCountry: text(record(company['headquarter'])?.['country']) ?? persisted?.hqCountry ?? '',
    fundingLastDate: formatDate(record(lastRound?.['announcedOn'])) ?? persisted?.fundingLastDate ?? '',
    staffCount: typeof staffCount === 'number' ? staffCount : (persisted?.staffCount ?? null),
  }
}

/**
 * A missing month or day counts as 1, so year 2024 with month 3 gives "2024-03-01". Without a year
 * the result is undefined, which lets the caller fall back to the stored date.
 */
function formatDate(date: Record<string, unknown> | null): string | undefined {
  if (!date?.['year']) return undefined
  const twoDigits = (part: unknown) => String(part ?? 1).padStart(2, '0')
  return `${String(date['year'])}-${twoDigits(date['month'])}-${twoDigits(date['day'])}`
}

/**
 * The order is part of the digest: moving a field changes the result for unchanged facts.
 */
const v2Fields = (facts: CompanyHashFacts) => [facts.name, facts.industry, facts.hqCountry, facts.fundingLastDate]

export const computeCompanyHashV2 = (facts: CompanyHashFacts) => sha256Hex16(v2Fields(facts).join('|'))

/**
 * An unknown staff count becomes an empty last field, while a count of 0 stays "0", so the two
 * give different input.
 */
export const computeCompanyHashV3 = async (facts: CompanyHashFacts) =>
  HASH_V3_TAG + (await sha256Hex16([...v2Fields(facts), facts.staffCount ?? ''].join('|')))

/** In the version of the server's stored digest, so that the two can be compared. */
export const computeCompanyHashForValue = (facts: CompanyHashFacts, stored: string | null | undefined) =>
  hashVersionFromValue(stored) === 'v3' ? computeCompanyHashV3(facts) : computeCompanyHashV2(facts)
