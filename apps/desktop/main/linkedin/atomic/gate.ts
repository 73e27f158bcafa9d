import { LINKEDIN_DIRECT_READ_MAX_ALLOWANCE } from '@zenqo/contracts/linkedin/atomic-read/fields.ts'
import { linkedinAtomicReadEnvelopeSchema } from '@zenqo/contracts/linkedin/atomic-read/requests.ts'
import { err, ok } from '@zenqo/contracts/result.ts'
import type { ReadBudget } from '../read-budget.ts'

/** How many requests an envelope needs; null for an invalid one. */
export function countLinkedInAtomicProviderReads(payload: unknown): number | null {
  const envelope = linkedinAtomicReadEnvelopeSchema.safeParse(payload).data
  if (!envelope) return null
  if (envelope.operation === 'collect_candidate_evidence') return envelope.input.reads.length
  return envelope.operation === 'search_people' ? (envelope.input.pageCount ?? 1) : 1
}

/** The budget of one atomic read, apart from the daily one. Asking for more than the maximum allows no read at all. */
export function createImmediateAtomicReadGate(allowance = 1): ReadBudget {
  let remaining = Number.isInteger(allowance) && allowance <= LINKEDIN_DIRECT_READ_MAX_ALLOWANCE ? allowance : 0
  return {
    async tryConsume(kind) {
      if (kind !== 'read' || remaining <= 0) return err({ reason: 'exhausted', kind })
      remaining -= 1
      return ok()
    },
    async recordAnomaly() {},
  }
}
