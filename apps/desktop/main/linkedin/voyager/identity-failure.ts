import { ReadsPausedError, voyagerStatusOf } from '../voyager-error.ts'

/** "paused" means that LinkedIn was not asked. */
export type IdentityFailure =
  | { kind: 'unauthorized' | 'rate-limited' | 'paused' }
  | { kind: 'unavailable'; status: number }

/** Why the signed-in member could not be read. */
export type IdentityReadFailure = IdentityFailure | { kind: 'no-session' | 'credentials-unavailable' | 'unreadable' }

export function classifyIdentityFailure(error: unknown): IdentityFailure {
  if (error instanceof ReadsPausedError) return { kind: 'paused' }
  const status = voyagerStatusOf(error) ?? 0
  if (status === 401) return { kind: 'unauthorized' }
  return status === 429 ? { kind: 'rate-limited' } : { kind: 'unavailable', status }
}
