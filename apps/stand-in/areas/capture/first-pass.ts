import type { Transaction } from '@electric-sql/pglite'
import type {
  EnrichBatchRequest,
  EnrichBatchResponse,
  InitialEnrichmentContext,
} from '@zenqo/contracts/linkedin/first-pass.ts'
import { defineRecord } from '../../records/records.ts'
import type { AreaContext } from '../area.ts'
import { postponeProfile, saveProfile } from './profiles.ts'
import { applyOnce, claimOnce, readRequests } from './read-requests.ts'

type MemberState = 'waiting' | 'rich' | 'unavailable'

/** Its members are the new and changed people of an import; the sample's other profiles are current already. */
export interface FirstPass extends InitialEnrichmentContext {
  sealed: boolean
  /** By profile URN. */
  members: Record<string, MemberState>
}

/** The latest pass. A new one replaces it. */
export const firstPass = defineRecord<FirstPass | null>('capture.first-pass', null)

const BATCH_SIZE = 25
const RETRY_AFTER_MS = 2000

const membersIn = (pass: FirstPass, state: MemberState) =>
  Object.keys(pass.members).filter(urn => pass.members[urn] === state)

export function progressOf(pass: FirstPass) {
  const { sealed } = pass
  const total = Object.keys(pass.members).length
  const [rich, remaining] = [membersIn(pass, 'rich').length, membersIn(pass, 'waiting').length]
  const goalReached = sealed && total > 0 && rich >= Math.ceil(total * 0.8)
  return {
    coverage: { total, rich, sealed, targetPercent: 80 as const, goalReached },
    complete: goalReached || (sealed && remaining === 0),
    remaining,
    unavailable: total - rich - remaining,
  }
}

/** Returns whether the pass is active. */
export function joinPass({ record }: AreaContext, context: InitialEnrichmentContext, urns: string[]): boolean {
  const latest = record(firstPass).get()
  const pass = latest?.sweepId === context.sweepId ? latest : { ...context, sealed: false, members: {} }
  if (pass.sealed) return !progressOf(pass).complete
  const joining = Object.fromEntries(urns.map(urn => [urn, 'waiting' as const]))
  record(firstPass).set({ ...pass, members: { ...joining, ...pass.members } })
  return true
}

export async function answerBatch(
  context: AreaContext,
  transaction: Transaction,
  request: EnrichBatchRequest,
  isAllowed: boolean,
): Promise<EnrichBatchResponse> {
  const empty = { claims: [], acknowledgements: [], retryAfterMs: RETRY_AFTER_MS }
  const stored = context.record(firstPass)
  if (!isAllowed || stored.get()?.sweepId !== request.sweepId) {
    return { ...empty, active: false, inactiveDisposition: 'retain', complete: false, remaining: 0, unavailable: 0 }
  }
  if (request.operation === 'membership') {
    joinPass(
      context,
      request,
      request.members.flatMap(({ profileUrn }) => profileUrn ?? []),
    )
  }

  const pass = structuredClone(stored.get()!)
  const requests = context.records(readRequests)
  const answer: Pick<EnrichBatchResponse, 'claims' | 'acknowledgements'> = { claims: [], acknowledgements: [] }
  if (request.operation === 'seal') pass.sealed = true
  if (request.operation === 'claim' && pass.sealed) {
    const { open, applied } = await claimOnce(requests, request.requestId, async () =>
      membersIn(pass, 'waiting')
        .slice(0, BATCH_SIZE)
        .map(profileUrn => ({ profileUrn, contactId: null, address: null })),
    )
    answer.claims = open.map(({ id, profileUrn }) => ({ id, profileUrn: profileUrn!, claimToken: request.requestId }))
    answer.acknowledgements = applied.map(({ id }) => ({ id, status: 'already_applied' }))
  }
  if (request.operation === 'apply') {
    const verdicts = await applyOnce(requests, request, async (claim, { status, profile }) => {
      if (status === 'retryable') return
      if (profile) await saveProfile(transaction, claim, profile)
      else await postponeProfile(transaction, claim.profileUrn, { isFinal: true })
      pass.members[claim.profileUrn!] = profile ? 'rich' : 'unavailable'
    })
    answer.acknowledgements = verdicts.map(({ submission: { id, status }, verdict }) => ({
      id,
      status: verdict === 'applied' && status !== 'available' ? status : verdict,
    }))
  }
  stored.set(pass)
  return { ...empty, ...answer, ...progressOf(pass), active: true }
}
