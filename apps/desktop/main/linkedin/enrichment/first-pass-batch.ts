import type {
  EnrichBatchResponse,
  ProfileBatchClaim,
  ProfileBatchSubmission,
} from '@zenqo/contracts/linkedin/first-pass.ts'
import type { ProfileBatchResult } from '../profiles/batch-reader.ts'
import { voyagerStatusOf } from '../voyager-error.ts'
import { boundedProfileSnapshot } from './profile-snapshot.ts'

// The rules for one batch of the first pass.

export type PassCompletion = 'goal' | 'complete' | 'empty' | 'exhausted'

/** Null while the pass has more to do. */
export function completionOf({ coverage, complete }: EnrichBatchResponse): PassCompletion | null {
  if (coverage?.goalReached) return 'goal'
  if (!complete) return null
  if (!coverage) return 'complete'
  return coverage.total === 0 ? 'empty' : 'exhausted'
}

export function areOwnClaims(claims: ProfileBatchClaim[], requestId: string): boolean {
  const urns = new Set(claims.map(({ profileUrn }) => profileUrn))
  return urns.size === claims.length && claims.every(({ claimToken }) => claimToken === requestId)
}

/** The server refuses the whole batch for a status outside this range. */
const asHttpStatus = (status: number | null) =>
  status !== null && Number.isInteger(status) && status >= 100 && status <= 999 ? status : null

function retryable(claim: ProfileBatchClaim, status: number | null): ProfileBatchSubmission {
  return { ...claim, status: 'retryable', providerStatus: asHttpStatus(status) }
}

export function submitProfileBatch(
  claims: ProfileBatchClaim[],
  results: ProfileBatchResult[],
): ProfileBatchSubmission[] {
  return claims.map(claim => {
    const [result, ...others] = results.filter(({ urn }) => urn === claim.profileUrn)
    if (!result || others.length > 0) return retryable(claim, null)
    if (result.status !== 'available') {
      return { ...claim, status: result.status, providerStatus: asHttpStatus(result.providerStatus) }
    }
    const profile = boundedProfileSnapshot(result.profile)
    // LinkedIn sent no 413: it stands for a profile that is too large for the server.
    return profile ? { ...claim, status: 'available', profile } : retryable(claim, 413)
  })
}

export const submitFailedBatch = (claims: ProfileBatchClaim[], error: unknown) =>
  claims.map(claim => retryable(claim, voyagerStatusOf(error)))

/** Returns the status of the first read that LinkedIn refused with one of `statuses`, or null. */
export function findRefusal(submissions: ProfileBatchSubmission[], statuses: number[]): number | null {
  const isRefused = ({ status, providerStatus }: ProfileBatchSubmission) =>
    status === 'retryable' && statuses.includes(providerStatus ?? 0)
  return submissions.find(isRefused)?.providerStatus ?? null
}
