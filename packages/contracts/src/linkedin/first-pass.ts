import { z } from 'zod'
import { boundedObject, boundedText, uuid } from '../fields.ts'
import { profileUrn } from './identity-reads.ts'

// Right after the first import of a user's connections, the device reads their profiles in claimed batches.
// `POST /api/extension/v1/linkedin/enrich/batch`

/** Which first pass a request belongs to. */
export const InitialEnrichmentContext = z.strictObject({
  sweepId: uuid,
  /** The signed-in member, whose network the pass covers. */
  sourceProfileUrn: profileUrn,
})
export type InitialEnrichmentContext = z.infer<typeof InitialEnrichmentContext>

export const ProfileBatchClaim = z.strictObject({
  id: uuid,
  profileUrn,
  /** The device's hold on this claim. */
  claimToken: uuid,
})
export type ProfileBatchClaim = z.infer<typeof ProfileBatchClaim>

export const ProfileBatchSubmission = ProfileBatchClaim.extend({
  /** "retryable" asks for another read later. */
  status: z.enum(['available', 'unavailable', 'retryable']),
  profile: boundedObject(65_536, 'Normalized profile exceeds 64 KiB').optional(),
  /** LinkedIn's HTTP status. */
  providerStatus: z.int().min(100).max(999).nullish(),
})
export type ProfileBatchSubmission = z.infer<typeof ProfileBatchSubmission>

const member = z
  .strictObject({ profileUrn: profileUrn.nullable(), publicIdentifier: boundedText(1, 200).nullable() })
  .refine(({ profileUrn, publicIdentifier }) => profileUrn !== null || publicIdentifier !== null)

export const EnrichBatchRequest = z.discriminatedUnion('operation', [
  InitialEnrichmentContext.extend({ operation: z.literal('status') }),
  InitialEnrichmentContext.extend({
    operation: z.literal('membership'),
    members: z.array(member).min(1).max(1000),
  }),
  /** The import behind the pass is complete. */
  InitialEnrichmentContext.extend({ operation: z.literal('seal') }),
  InitialEnrichmentContext.extend({ operation: z.literal('claim'), requestId: uuid }),
  InitialEnrichmentContext.extend({
    operation: z.literal('apply'),
    /** That of the claim. */
    requestId: uuid,
    submissions: z.array(ProfileBatchSubmission).min(1).max(25),
  }),
])
export type EnrichBatchRequest = z.infer<typeof EnrichBatchRequest>

const TARGET = 0.8
export const InitialEnrichmentCoverage = z
  .strictObject({
    total: z.int().min(0),
    /** Profiles that were read in full. */
    rich: z.int().min(0),
    /** Its list of members is complete. */
    sealed: z.boolean(),
    targetPercent: z.literal(80),
    goalReached: z.boolean(),
  })
  .refine(({ rich, total }) => rich <= total)
  .refine(
    ({ goalReached, sealed, total, rich }) =>
      goalReached === (sealed && total > 0 && rich >= Math.ceil(total * TARGET)),
  )
export type InitialEnrichmentCoverage = z.infer<typeof InitialEnrichmentCoverage>

export const EnrichBatchResponse = z.object({
  /** What a device does whose pass is not active: ask again later, or stop. */
  inactiveDisposition: z.enum(['retry', 'retain']).optional(),
  coverage: InitialEnrichmentCoverage.optional(),
  active: z.boolean(),
  complete: z.boolean(),
  claims: z.array(ProfileBatchClaim).max(25),
  acknowledgements: z
    .array(
      z.strictObject({
        id: uuid,
        status: z.enum(['applied', 'already_applied', 'unavailable', 'retryable', 'rejected']),
      }),
    )
    .max(25),
  remaining: z.int().min(0),
  unavailable: z.int().min(0),
  retryAfterMs: z.int().min(0),
})
export type EnrichBatchResponse = z.infer<typeof EnrichBatchResponse>
