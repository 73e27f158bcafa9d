import type { NativeOauthProvider } from '@zenqo/contracts/onboarding/providers.ts'

const OAUTH_ATTEMPT_TTL_MS = 10 * 60_000

/** One connection of a provider that the user makes in the system's browser. */
export interface OauthAttempt {
  attemptId: string
  provider: NativeOauthProvider
  expiresAt: number
  /** "active" while the user is in the browser, then "callback-retained" until the page has taken the result. */
  phase: 'active' | 'callback-retained'
}

/**
 * At most one attempt a provider. Those of "mcp" each connect another app, and the link that comes back names none: a
 * new one replaces the last, and goes on after a result, which may be that of the last.
 */
export interface OauthAttempts {
  begin(provider: NativeOauthProvider, now: number): OauthAttempt & { started: boolean }
  /** The active attempt to which a result belongs, now waiting for the page; null when there is none. */
  claimCallback(provider: NativeOauthProvider, now: number): OauthAttempt | null
  isActive(provider: NativeOauthProvider, attemptId: string, now: number): boolean
  /** Ends an active attempt. False when it was no longer active. */
  cancel(provider: NativeOauthProvider, attemptId: string): boolean
  /** Ends an attempt whose result the page has taken. */
  acknowledge(provider: NativeOauthProvider, attemptId: string): boolean
  reset(): void
}

export function createOauthAttemptLedger(makeId: () => string = () => crypto.randomUUID()): OauthAttempts {
  const attempts = new Map<NativeOauthProvider, OauthAttempt>()
  const current = (provider: NativeOauthProvider, now: number) => {
    const attempt = attempts.get(provider)
    if (!attempt) return null
    // A clock that was set back ends it too: it would last too long.
    if (now <= attempt.expiresAt && now >= attempt.expiresAt - OAUTH_ATTEMPT_TTL_MS) return attempt
    attempts.delete(provider)
    return null
  }
  const end = (provider: NativeOauthProvider, attemptId: string, phase: OauthAttempt['phase']) => {
    const attempt = attempts.get(provider)
    return attempt?.attemptId === attemptId && attempt.phase === phase && attempts.delete(provider)
  }

  return {
    begin(provider, now) {
      const running = provider === 'mcp' ? null : current(provider, now)
      if (running) return { ...running, started: false }
      const attempt: OauthAttempt = {
        attemptId: makeId(),
        provider,
        expiresAt: now + OAUTH_ATTEMPT_TTL_MS,
        phase: 'active',
      }
      attempts.set(provider, attempt)
      return { ...attempt, started: true }
    },
    claimCallback(provider, now) {
      const attempt = current(provider, now)
      if (attempt?.phase !== 'active') return null
      if (provider === 'mcp') return attempt
      const claimed: OauthAttempt = { ...attempt, phase: 'callback-retained', expiresAt: now + OAUTH_ATTEMPT_TTL_MS }
      attempts.set(provider, claimed)
      return claimed
    },
    isActive(provider, attemptId, now) {
      const attempt = current(provider, now)
      return attempt?.phase === 'active' && attempt.attemptId === attemptId
    },
    cancel: (provider, attemptId) => end(provider, attemptId, 'active'),
    acknowledge: (provider, attemptId) => end(provider, attemptId, 'callback-retained'),
    reset: () => attempts.clear(),
  }
}
