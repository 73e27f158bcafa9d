import { isLinkedInAddress } from '@zenqo/contracts/linkedin/addresses.ts'
import type {
  IdentityReadClaim,
  IdentityReadSubmission,
  LinkedInReadReceipt,
} from '@zenqo/contracts/linkedin/identity-reads.ts'
import { isAnomalyStatus } from '../pacing/throttle-pause.ts'
import type { VoyagerProfile } from '../parsing/records.ts'
import { isCanonicalProfileUrn } from '../profiles/batch-reader.ts'
import { emptyReadReceipt } from '../profiles/read-receipt.ts'
import { ReadsPausedError, VoyagerError, voyagerStatusOf } from '../voyager-error.ts'
import type { VoyagerClient } from '../voyager/client.ts'
import { boundedProfileSnapshot } from './profile-snapshot.ts'

// Reads claimed profiles and tells the server, by a receipt for each, what became of them.

export type ProfileReads = Pick<VoyagerClient, 'fetchProfiles' | 'fetchProfile'>
type Classification = LinkedInReadReceipt['classification']

const BY_PROVIDER_STATUS: Record<number, Classification> = {
  403: 'restricted',
  404: 'not_found',
  429: 'rate_limited',
  999: 'rate_limited',
}

const failed = (id: string, receipt: LinkedInReadReceipt, classification = receipt.classification) => ({
  id,
  receipt: { ...receipt, classification },
})

/** For a read that was never sent, or whose answer was lost. */
export const unread = (id: string): IdentityReadSubmission => failed(id, emptyReadReceipt(), 'transport')

/** One request for all of them. Rejects only when LinkedIn was not asked, since reads are paused. */
export async function readByUrn(reads: ProfileReads, claims: IdentityReadClaim[]): Promise<IdentityReadSubmission[]> {
  let receipt = emptyReadReceipt()
  try {
    // Two contacts can name the same profile, and the batch reader refuses a repeated URN.
    const urns = new Set(claims.flatMap(claim => claim.profileUrn ?? []))
    const results = await reads.fetchProfiles([...urns], observed => (receipt = observed))
    return claims.map(claim => {
      const [result, ...others] = results.filter(({ urn }) => urn === claim.profileUrn)
      if (!result || others.length > 0) return failed(claim.id, receipt, 'malformed')
      if (result.status === 'available') return completed(claim, result.profile, receipt)
      return failed(claim.id, receipt, BY_PROVIDER_STATUS[result.providerStatus ?? 0] ?? 'malformed')
    })
  } catch (error) {
    if (error instanceof ReadsPausedError) throw error
    return claims.map(({ id }) => ({ id, receipt: failureReceipt(error, receipt) }))
  }
}

/** Rejects only when LinkedIn was not asked, since reads are paused. */
export async function readByAddress(reads: ProfileReads, claim: IdentityReadClaim): Promise<IdentityReadSubmission> {
  let receipt = emptyReadReceipt()
  try {
    const profile = await reads.fetchProfile(claim.address ?? '', observed => (receipt = observed))
    if (profile) return completed(claim, profile, receipt)
    return failed(claim.id, receipt, receipt.classification === 'unknown' ? 'malformed' : receipt.classification)
  } catch (error) {
    if (error instanceof ReadsPausedError) throw error
    return { id: claim.id, receipt: failureReceipt(error, receipt) }
  }
}

function completed(
  claim: IdentityReadClaim,
  profile: VoyagerProfile,
  observed: LinkedInReadReceipt,
): IdentityReadSubmission {
  const { id } = claim
  const returnedUrn = profile.entityUrn
  if (!isCanonicalProfileUrn(returnedUrn)) return failed(id, observed, 'malformed')
  const isOtherProfile = claim.profileUrn !== null && claim.profileUrn !== returnedUrn
  if (isOtherProfile) return failed(id, observed, 'malformed')
  const status = observed.httpStatus ?? 0
  if (observed.classification === 'challenge' || status < 200 || status > 299) return failed(id, observed)

  const publicIdentifier = isLinkedInAddress(profile.publicIdentifier) ? profile.publicIdentifier : null
  let classification: Classification = observed.redirectCount ? 'redirected' : 'available'
  if (claim.address && publicIdentifier && claim.address !== publicIdentifier) classification = 'renamed'
  const receipt = { ...observed, classification, matchedUrn: true, returnedUrn, publicIdentifier }
  const snapshot = boundedProfileSnapshot(profile)
  return snapshot ? { id, receipt, profile: snapshot } : failed(id, receipt, 'malformed')
}

function failureReceipt(error: unknown, observed: LinkedInReadReceipt): LinkedInReadReceipt {
  if (error instanceof VoyagerError && error.receipt) return error.receipt
  if (observed.classification !== 'unknown') return observed
  if (isAnomalyStatus(voyagerStatusOf(error))) return { ...observed, classification: 'rate_limited' }
  return { ...observed, classification: observed.httpStatus === null ? 'transport' : 'malformed' }
}
