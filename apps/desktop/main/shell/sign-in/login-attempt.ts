import type { KeyValueStore } from '../storage/key-value-store.ts'

/** How long after it began here a sign-in in the system's browser may end with a session or a refusal. */
const LOGIN_ATTEMPT_TTL_MS = 10 * 60_000
/** When the last login began, for a session that arrives after a restart. */
const BEGAN_AT_KEY = 'signin:began-at'

/**
 * The sign-in that this computer began in the system's browser. Any web site can open the application's links: one
 * that carries a session counts only soon after a login that began here, or it could sign a stranger's account in.
 */
export interface LoginAttempt {
  /** Resolves once a restart would remember it. */
  begin(now: number): Promise<string>
  /** "none" before the first attempt; then the last one's, also after it ended. */
  currentId(): string
  /** Ends the attempt when it has this id. True when a refusal of it is news. */
  refuse(now: number, attemptId: string): boolean
  /** Whether a session may belong to a login that began here. It ends the attempt for refusals. */
  acceptSession(now: number): Promise<'accepted' | 'expired' | 'unknown'>
  /** Forgets the attempt: its browser never opened. */
  clear(): Promise<void>
}

export function createLoginAttempt(store: KeyValueStore): LoginAttempt {
  let id = 'none'
  let beganAt: number | null = null

  return {
    async begin(now) {
      beganAt = now
      id = `attempt-${now}`
      await store.set(BEGAN_AT_KEY, String(now))
      return id
    },
    currentId: () => id,
    refuse(now, attemptId) {
      if (beganAt === null || attemptId !== id) return false
      const startedAt = beganAt
      beganAt = null
      return isRecent(startedAt, now)
    },
    async acceptSession(now) {
      beganAt = null
      const remembered = await store.get(BEGAN_AT_KEY)
      if (!remembered) return 'unknown'
      return isRecent(Number(remembered), now) ? 'accepted' : 'expired'
    },
    async clear() {
      beganAt = null
      await store.remove(BEGAN_AT_KEY)
    },
  }
}

const isRecent = (startedAt: number, now: number) => now >= startedAt && now <= startedAt + LOGIN_ATTEMPT_TTL_MS
