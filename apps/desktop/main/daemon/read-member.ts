import type { Time } from '@zenqo/contracts/time.ts'
import { err } from '@zenqo/contracts/result.ts'
import type { LinkedInEngine } from '../linkedin/engine.ts'
import type { IdentityReadFailure } from '../linkedin/voyager/identity-failure.ts'
import type { VoyagerClient } from '../linkedin/voyager/client.ts'
import type { DaemonStatus } from './status.ts'

const FAILURE_TTL_MS = 300_000

export type MemberRead = ReturnType<VoyagerClient['fetchSelfRealtimeContextStrict']>

/** Asks LinkedIn who is signed in. */
export interface MemberReader {
  /**
   * A failure that LinkedIn has answered is repeated for five minutes, since several jobs ask every minute. An answer is
   * not: a session can expire without its cookie changing, and only this question notices that.
   */
  read(): MemberRead
  /** Whether `read` would answer without a request. */
  isRemembered(): boolean
  /** LinkedIn has accepted the session since. */
  forget(): void
}

export function createMemberReader(deps: {
  engine: Pick<LinkedInEngine, 'client' | 'session'>
  status: DaemonStatus
  time: Pick<Time, 'monotonic'>
}): MemberReader {
  const { engine, status, time } = deps
  let failure: { error: IdentityReadFailure; until: number } | null = null
  const remembered = () => (failure && time.monotonic() < failure.until ? failure.error : null)

  return {
    isRemembered: () => remembered() !== null,
    forget: () => void (failure = null),
    async read() {
      if (status.get().state === 'needs-reconnect') return err({ kind: 'unauthorized' })
      const known = remembered()
      if (known) return err(known)
      const member = await engine.client.fetchSelfRealtimeContextStrict()
      if (member.ok) return member
      if (isAnswer(member.error)) failure = { error: member.error, until: time.monotonic() + FAILURE_TTL_MS }
      if (member.error.kind === 'unauthorized') engine.session.requestReauth('expired')
      return member
    },
  }
}

/** A 401 is not among them: it asks the user to connect again, and nothing is read until then. */
const isAnswer = (error: IdentityReadFailure) =>
  error.kind === 'rate-limited' || error.kind === 'unreadable' || (error.kind === 'unavailable' && error.status > 0)
