import { z } from 'zod'
import type { MemberProbeResult } from './member-probe.ts'

export const LinkedInSessionState = z.discriminatedUnion('status', [
  z.object({ status: z.enum(['disconnected', 'connecting']) }),
  z.object({ status: z.literal('connected'), memberId: z.string().nullable(), since: z.number() }),
  z.object({ status: z.literal('expired'), since: z.number() }),
])
export type LinkedInSessionState = z.infer<typeof LinkedInSessionState>

export const INITIAL_STATE: LinkedInSessionState = { status: 'disconnected' }

export type SessionEvent =
  | { type: 'connect-requested' | 'probe-inconclusive' | 'probe-restricted' | 'creds-absent' | 'disconnect' }
  | { type: 'probe-member'; memberId: string; at: number }
  | { type: 'probe-expired'; at: number }

export function reduce(state: LinkedInSessionState, event: SessionEvent): LinkedInSessionState {
  switch (event.type) {
    case 'connect-requested':
      return state.status === 'disconnected' ? { status: 'connecting' } : state
    case 'probe-member':
      return { status: 'connected', memberId: event.memberId, since: event.at }
    case 'probe-expired':
      return { status: 'expired', since: event.at }
    case 'probe-inconclusive':
    case 'probe-restricted':
      return state.status === 'connecting' ? INITIAL_STATE : state
    case 'creds-absent':
      return state.status === 'connected' ? state : INITIAL_STATE
    case 'disconnect':
      return INITIAL_STATE
  }
}

export function probeEvent(result: MemberProbeResult, at: number): SessionEvent {
  if (result.kind === 'member') return { type: 'probe-member', memberId: result.memberId, at }
  return result.kind === 'expired' ? { type: 'probe-expired', at } : { type: `probe-${result.kind}` }
}

export const transitionedToExpired = (previous: LinkedInSessionState, next: LinkedInSessionState) =>
  next.status === 'expired' && previous.status !== 'expired'
