import { CompanyEnrichmentResult, CompanyQueueItem } from '@zenqo/contracts/linkedin/company-enrichment.ts'
import {
  InitialEnrichmentContext,
  ProfileBatchClaim,
  ProfileBatchSubmission,
} from '@zenqo/contracts/linkedin/first-pass.ts'
import { IdentityReadClaim, IdentityReadSubmission } from '@zenqo/contracts/linkedin/identity-reads.ts'
import { EnrichmentNext } from '@zenqo/contracts/linkedin/profile-enrichment.ts'
import { z } from 'zod'

// What the enrichment runs keep between ticks and over restarts.

export const IdentityCheckpoint = z.object({
  /** The user and device whose credential made it. */
  ownerKey: z.string(),
  /** The signed-in member, once verified. */
  sourceProfileUrn: z.string().nullable(),
  /** Lets the server recognise a claim or apply that is sent again. */
  requestId: z.string(),
  claims: z.array(IdentityReadClaim),
  submissions: z.array(IdentityReadSubmission).nullable(),
  /** Claims whose read is under way. */
  readingIds: z.array(z.string()),
  nextStartAt: z.number(),
})
export type IdentityCheckpoint = z.infer<typeof IdentityCheckpoint>

export const InitialBatchCheckpoint = z.object({
  context: InitialEnrichmentContext,
  requestId: z.string(),
  claims: z.array(ProfileBatchClaim),
  submissions: z.array(ProfileBatchSubmission).nullable(),
  nextStartAt: z.number(),
  /** Batches in a row in which no profile was read. */
  errors: z.int(),
  /** A claim was sent whose answer may not have been stored. */
  claimRequested: z.boolean(),
})
export type InitialBatchCheckpoint = z.infer<typeof InitialBatchCheckpoint>

export const PassOwner = z.object({ userId: z.string(), deviceId: z.string() })
export type PassOwner = z.infer<typeof PassOwner>

const RunState = z.object({
  /** The next tick continues this run. */
  isRunning: z.boolean(),
  processed: z.int().min(0),
  errors: z.int().min(0),
  lastRunAt: z.number().nullable(),
})

export const EnrichmentState = RunState.extend({
  currentProfileHash: z.string().nullish(),
  currentPhotoUrl: z.string().nullish(),
  /** Handed out by the server and not yet submitted. */
  pendingNext: EnrichmentNext.nullish(),
  identityCheckpoint: IdentityCheckpoint.nullish(),
  /** While a first pass is stored, `isRunning` and `processed` are its own. */
  initialContext: InitialEnrichmentContext.nullish(),
  initialOwner: PassOwner.nullish(),
  pendingBatch: InitialBatchCheckpoint.nullish(),
})
export type EnrichmentState = z.infer<typeof EnrichmentState>
export const EMPTY_ENRICHMENT_STATE: EnrichmentState = { isRunning: false, processed: 0, errors: 0, lastRunAt: null }

export const CompanyEnrichmentState = RunState.extend({
  /** Companies in a row that LinkedIn has refused or doesn't have. */
  refusals: z.int().min(0).default(0),
  /** No tick starts before this time. */
  cooldownUntil: z.number().nullable(),
  pendingNext: CompanyQueueItem.nullable(),
  /** What was read of that company, until the server has taken it. */
  pendingResult: CompanyEnrichmentResult.nullish(),
})
export type CompanyEnrichmentState = z.infer<typeof CompanyEnrichmentState>
export const EMPTY_COMPANY_ENRICHMENT_STATE: CompanyEnrichmentState = {
  ...EMPTY_ENRICHMENT_STATE,
  refusals: 0,
  cooldownUntil: null,
  pendingNext: null,
}

/** Contact ids in their order, without repeats and without what is no id. */
export function coercePersistedPriorityQueue(value: unknown): string[] {
  if (!Array.isArray(value)) return []
  const ids = value.filter(entry => typeof entry === 'string' || Number.isFinite(entry)).map(String)
  return [...new Set(ids)].filter(Boolean)
}
