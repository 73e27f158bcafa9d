import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { z } from 'zod'

export const CLAIM_STATE_KEY = 'capture:claim-state'

const PendingClaim = z.object({ seq: z.int().min(1), claim: z.enum(['armed', 'retired']) })
export type PendingClaim = z.infer<typeof PendingClaim>
export type CaptureClaim = PendingClaim['claim']

const ClaimState = z.object({
  /** High-water mark: the highest sequence number that this device has issued. */
  hwm: z.int().min(0).catch(0),
  /** The one claim that the server has not settled. */
  pending: PendingClaim.nullable().catch(null),
  /** The server accepted an "armed" that no "retired" has followed. */
  armOutstanding: z.boolean().catch(false),
})
export type ClaimState = z.infer<typeof ClaimState>

export function parseClaimState(text: string | null): ClaimState {
  const state = parseJsonAs(ClaimState, text) ?? { hwm: 0, pending: null, armOutstanding: false }
  return { ...state, hwm: Math.max(state.hwm, state.pending?.seq ?? 0) }
}

export function settleClaim(state: ClaimState, { seq, claim }: PendingClaim, isAccepted: boolean): ClaimState {
  return {
    hwm: Math.max(state.hwm, seq),
    pending: state.pending?.seq === seq ? null : state.pending,
    armOutstanding: isAccepted ? claim === 'armed' : state.armOutstanding,
  }
}
