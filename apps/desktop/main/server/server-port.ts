import { HASH_V3_TAG } from '@zenqo/contracts/linkedin/change-hash.ts'
import {
  CompanyEnrichmentNextResponse,
  type CompanyEnrichmentResult,
} from '@zenqo/contracts/linkedin/company-enrichment.ts'
import { BulkExportResponse, type ExportContact } from '@zenqo/contracts/linkedin/contact-export.ts'
import {
  EnrichBatchResponse,
  type EnrichBatchRequest,
  type InitialEnrichmentContext,
} from '@zenqo/contracts/linkedin/first-pass.ts'
import { IdentityReadResponse, type IdentityReadRequest } from '@zenqo/contracts/linkedin/identity-reads.ts'
import { type EnrichmentDiff, EnrichmentNext } from '@zenqo/contracts/linkedin/profile-enrichment.ts'
import { toStorableData } from '@zenqo/contracts/storable-text.ts'
import { z } from 'zod'
import {
  createServerCalls,
  isFromServer,
  isSuccess,
  retryAfterSeconds,
  type ServerCalls,
  type ServerCredential,
} from './server-calls.ts'
import { ServerAuthError, ServerError, ServerRateLimitError } from './server-errors.ts'
import type { ServerTransport } from './transport.ts'

const ENRICH_PATH = '/api/extension/v1/linkedin/enrich'
const COMPANY_ENRICH_NEXT_PATH = '/api/extension/v1/linkedin/enrich-company/next'

/** What the host keeps of a company that it is to read. */
const CompanyToEnrich = CompanyEnrichmentNextResponse.shape.next.unwrap().pick({
  linkedinId: true,
  name: true,
  contactCount: true,
  payloadHash: true,
  hashBaseline: true,
  currentLogoUrl: true,
})
type CompanyToEnrich = z.infer<typeof CompanyToEnrich>

/** The product server as the capture of LinkedIn data sees it. Every operation throws as `call` does. */
export interface MacServerPort extends Pick<ServerCalls, 'call' | 'callNative'> {
  /** Hands in the last profile and returns the next one to read; null when there is none. */
  getNextEnrichment(
    enriched?: { contactId: string; profile: Record<string, unknown> },
    priorityContactId?: string,
    diff?: EnrichmentDiff,
  ): Promise<EnrichmentNext | null>
  /** Hands in the last company and returns the next one. */
  getNextCompanyEnrichment(result?: CompanyEnrichmentResult): Promise<CompanyToEnrich | null>
  exportContacts(contacts: ExportContact[], initialEnrichment?: InitialEnrichmentContext): Promise<BulkExportResponse>
  identityRead(request: IdentityReadRequest): Promise<IdentityReadResponse>
  enrichInitialBatch(request: EnrichBatchRequest): Promise<EnrichBatchResponse>
}

export function createMacServerPort(transport: ServerTransport, credential: ServerCredential): MacServerPort {
  const { call, callNative, exchange } = createServerCalls(transport, credential)

  return {
    call,
    callNative,
    async getNextEnrichment(enriched, priorityContactId, diff) {
      const response = await exchange(ENRICH_PATH, post({ enriched, hashValue: HASH_V3_TAG, priorityContactId, diff }))
      const { status } = response
      // On this route, no page found means no profile to read.
      if (status === 404) return null
      if (status === 403) {
        if (isFromServer(response)) credential.onTokenRejected(ENRICH_PATH)
        throw new ServerAuthError('device token rejected', status)
      }
      if (status === 429) throw new ServerRateLimitError(retryAfterSeconds(response))
      if (!isSuccess(status)) throw new ServerError(status, response.text())
      return z.object({ next: EnrichmentNext.nullish() }).parse(JSON.parse(response.text())).next ?? null
    },
    async getNextCompanyEnrichment(result) {
      const answer = await call(COMPANY_ENRICH_NEXT_PATH, post({ hashValue: HASH_V3_TAG, result }))
      const { next } = CompanyEnrichmentNextResponse.parse(answer)
      return next && CompanyToEnrich.parse(next)
    },
    exportContacts: async (contacts, initialEnrichment) =>
      BulkExportResponse.parse(
        await call(
          '/api/extension/v1/contacts/bulk',
          post({ contacts, identityCapability: 'urn-reader-receipts-v1', initialEnrichment }),
        ),
      ),
    identityRead: async request =>
      IdentityReadResponse.parse(await call('/api/extension/v1/linkedin/enrich/identity', post(request))),
    enrichInitialBatch: async request =>
      EnrichBatchResponse.parse(await call('/api/extension/v1/linkedin/enrich/batch', post(request))),
  }
}

/** People write characters into their profiles that no database stores, and one would fail the whole batch. */
const post = (body: unknown) => ({ method: 'POST', body: JSON.stringify(toStorableData(body)) })
