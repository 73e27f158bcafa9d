import type { Transaction } from '@electric-sql/pglite'
import type { IdentityReadRequest, IdentityReadResponse } from '@zenqo/contracts/linkedin/identity-reads.ts'
import type { AreaContext } from '../area.ts'
import { findProfilesToRead, postponeProfile, saveProfile } from './profiles.ts'
import { applyOnce, claimOnce, readRequests } from './read-requests.ts'

/** Reading such a profile again would change nothing. */
const FINAL_CLASSIFICATIONS = ['not_found', 'restricted', 'malformed']

export async function answerIdentityRead(
  { records }: AreaContext,
  transaction: Transaction,
  request: IdentityReadRequest,
  isAllowed: boolean,
): Promise<IdentityReadResponse> {
  const answer = { active: isAllowed, claims: [], acknowledgements: [] }
  if (!isAllowed) return answer
  switch (request.operation) {
    case 'status':
      return answer
    case 'claim': {
      const { open, applied } = await claimOnce(records(readRequests), request.requestId, () =>
        findProfilesToRead(transaction, request.limit, request.priorityContactId),
      )
      return {
        active: true,
        claims: open.map(({ id, contactId, profileUrn, address }) => ({
          id,
          contactId,
          profileUrn,
          address,
          mode: profileUrn ? 'urn' : 'vanity',
        })),
        acknowledgements: applied.map(({ id }) => ({ id, accepted: true })),
      }
    }
    case 'apply': {
      const verdicts = await applyOnce(records(readRequests), request, (claim, { profile, receipt }) => {
        const isFinal = FINAL_CLASSIFICATIONS.includes(receipt.classification)
        return profile
          ? saveProfile(transaction, claim, profile)
          : postponeProfile(transaction, claim.profileUrn, { isFinal })
      })
      const acknowledgements = verdicts.map(({ submission, verdict }) => ({
        id: submission.id,
        accepted: verdict !== 'rejected',
      }))
      return { ...answer, acknowledgements }
    }
  }
}
