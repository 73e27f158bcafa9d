import { z } from 'zod'
import { freeObject, timestamp, uuid } from '../fields.ts'

// The server names the next company to refresh; the device says what it read.
// `POST /api/extension/v1/linkedin/enrich-company/next`

const linkedinId = z.int().positive()

export const CompanyQueueItem = z.object({
  linkedinId,
  name: z.string().min(1),
  /** The user's contacts at this company. */
  contactCount: z.int().min(0),
  isNew: z.boolean().optional(),
  lastEnrichedAt: timestamp.nullish(),
  priority: z.number().optional(),
  /** Of the company's stored facts; "v3:" in front is its version. */
  payloadHash: z.string().nullish(),
  /** The stored facts, from which the device computes the hash of a partial read. */
  hashBaseline: z
    .object({
      name: z.string(),
      industry: z.string(),
      hqCountry: z.string(),
      fundingLastDate: z.string(),
      staffCount: z.number().nullable(),
    })
    .optional(),
  /** LinkedIn's signed addresses expire, so a changed one is submitted. */
  currentLogoUrl: z.string().nullish(),
})
export type CompanyQueueItem = z.infer<typeof CompanyQueueItem>

/** What became of the company that was handed out last. */
export const CompanyEnrichmentResult = z.discriminatedUnion('type', [
  z.object({ type: z.literal('unchanged'), linkedinId }),
  z.object({ type: z.literal('logoOnly'), linkedinId, logoUrl: z.string().min(1) }),
  z.object({ type: z.literal('enriched'), linkedinId, rawData: freeObject }),
  z.object({ type: z.literal('failed'), linkedinId, error: z.enum(['company_not_found', 'provider_forbidden']) }),
])
export type CompanyEnrichmentResult = z.infer<typeof CompanyEnrichmentResult>

export const CompanyEnrichmentNextRequest = z.object({
  result: CompanyEnrichmentResult.optional(),
  /** Version of the company hash that the device computes, such as "v3:". */
  hashValue: z.string().optional(),
})
export type CompanyEnrichmentNextRequest = z.infer<typeof CompanyEnrichmentNextRequest>

export const CompanyEnrichmentNextResponse = z.object({ next: CompanyQueueItem.nullable() })
export type CompanyEnrichmentNextResponse = z.infer<typeof CompanyEnrichmentNextResponse>

/** The server's code, with status 409, when the device no longer holds the company. */
export const COMPANY_ENRICHMENT_CLAIM_LOST_CODE = 'COMPANY_ENRICHMENT_CLAIM_LOST'
export const CompanyEnrichmentClaimLostError = z.object({
  code: z.literal(COMPANY_ENRICHMENT_CLAIM_LOST_CODE),
  message: z.string().min(1),
})

// For a client that takes the whole queue at once and submits each company by itself.

const count = z.int().min(0)
export const CompanyQueueResponse = z.object({
  queue: z.array(CompanyQueueItem),
  stats: z.object({ total: count, enriched: count, pending: count }),
  contactsUnenriched: count,
})
export const CompanyEnrichmentSubmission = z.union([
  z.object({ linkedinId, rawData: freeObject }),
  z.object({ linkedinId, unchanged: z.literal(true) }),
  z.object({ linkedinId, logoOnly: z.literal(true), logoUrl: z.string() }),
])
export const CompanyEnrichmentSubmissionResponse = z.object({ companyId: uuid, isNew: z.boolean(), name: z.string() })
