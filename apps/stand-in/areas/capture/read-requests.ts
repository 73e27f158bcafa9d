import { defineRecords, type Records } from '../../records/records.ts'
import type { ProfileToRead } from './profiles.ts'

export interface ReadClaim extends Omit<ProfileToRead, 'contactId'> {
  id: string
  contactId: string | null
  isApplied: boolean
}

/** By request id, so that a device that repeats a claim or an apply gets the same answer. */
export const readRequests = defineRecords<ReadClaim[]>('capture.read-requests')
const MAX_REQUESTS = 100

/** What this request was given before, or else the profiles that `choose` finds now. */
export async function claimOnce(
  requests: Records<ReadClaim[]>,
  requestId: string,
  choose: () => Promise<Omit<ReadClaim, 'id' | 'isApplied'>[]>,
): Promise<{ open: ReadClaim[]; applied: ReadClaim[] }> {
  const claims =
    requests.get(requestId) ??
    (await choose()).map(profile => ({ ...profile, id: crypto.randomUUID(), isApplied: false }))
  if (claims.length > 0) requests.set(requestId, claims)
  for (const [oldId] of requests.entries().slice(0, -MAX_REQUESTS)) requests.delete(oldId)
  return { open: claims.filter(claim => !claim.isApplied), applied: claims.filter(claim => claim.isApplied) }
}

/** Calls `apply` for each submission that answers an open claim of this request. */
export async function applyOnce<Submission extends { id: string }>(
  requests: Records<ReadClaim[]>,
  { requestId, submissions }: { requestId: string; submissions: Submission[] },
  apply: (claim: ReadClaim, submission: Submission) => Promise<void>,
) {
  const claims = structuredClone(requests.get(requestId) ?? [])
  const verdicts: { submission: Submission; verdict: 'applied' | 'already_applied' | 'rejected' }[] = []
  for (const submission of submissions) {
    const claim = claims.find(({ id }) => id === submission.id)
    if (claim && !claim.isApplied) {
      await apply(claim, submission)
      claim.isApplied = true
      verdicts.push({ submission, verdict: 'applied' })
    } else verdicts.push({ submission, verdict: claim ? 'already_applied' : 'rejected' })
  }
  if (claims.length > 0) requests.set(requestId, claims)
  return verdicts
}
