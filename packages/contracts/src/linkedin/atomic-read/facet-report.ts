import { z } from 'zod'
import { trimmedText } from '../../fields.ts'
import { DEFAULT_NETWORK, networkCodes, nonEmptyText, pageNumber } from './fields.ts'
import type { SearchPeopleInput } from './requests.ts'

const sentOrDefaulted = z.enum(['sent', 'defaulted'])
const sentOrOmitted = z.enum(['sent', 'omitted'])
const facet = z.strictObject({ disposition: sentOrOmitted })
const paging = z.strictObject({ requested: pageNumber.nullable(), effective: pageNumber, disposition: sentOrDefaulted })
/** Empty in a search by filters alone. */
const keywords = trimmedText(0, 400)
const geoUrns = z.array(nonEmptyText).max(10)

/** What a people search asked for, and what went to LinkedIn. */
export type FacetReport = z.infer<typeof linkedinAtomicReadFacetReportSchema>
export const linkedinAtomicReadFacetReportSchema = z.strictObject({
  keywords: z.strictObject({ requested: keywords.nullable(), effective: keywords, disposition: z.literal('sent') }),
  network: z.strictObject({
    requested: networkCodes.nullable(),
    effective: networkCodes,
    disposition: sentOrDefaulted,
  }),
  geoUrns: z.strictObject({ requested: geoUrns.min(1).nullable(), effective: geoUrns, disposition: sentOrOmitted }),
  connectionOf: facet.default({ disposition: 'omitted' }),
  schools: facet.optional(),
  currentCompanies: facet.optional(),
  pastCompanies: facet.optional(),
  title: facet.optional(),
  page: paging,
  pageCount: paging.optional(),
})

export function buildLinkedInAtomicReadFacetReport(input: SearchPeopleInput): FacetReport {
  const sent = { disposition: 'sent' } as const
  return {
    keywords: { requested: input.keywords, effective: input.keywords, ...sent },
    network: report(input.network, [...DEFAULT_NETWORK], 'defaulted'),
    geoUrns: report(input.geoUrns, [], 'omitted'),
    connectionOf: input.connectionOf ? sent : { disposition: 'omitted' },
    ...(input.schools && { schools: sent }),
    ...(input.currentCompanies && { currentCompanies: sent }),
    ...(input.pastCompanies && { pastCompanies: sent }),
    ...(input.title && { title: sent }),
    // The first page is not sent, even when it was asked for: without the parameter, LinkedIn returns it.
    page: {
      requested: input.page ?? null,
      effective: input.page ?? 1,
      disposition: input.page === undefined || input.page === 1 ? 'defaulted' : 'sent',
    },
    pageCount: report(input.pageCount, 1, 'defaulted'),
  }
}

function report<Value, const Absent>(requested: Value | undefined, fallback: Value, whenAbsent: Absent) {
  return {
    requested: requested ?? null,
    effective: requested ?? fallback,
    disposition: requested === undefined ? whenAbsent : ('sent' as const),
  }
}
