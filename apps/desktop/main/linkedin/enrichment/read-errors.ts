import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import { ChallengeError, ReadsPausedError, voyagerStatusOf } from '../voyager-error.ts'
import { CREDENTIALS_UNAVAILABLE_STATUS } from '../voyager/client.ts'

export const CREDENTIALS_BACKOFF_MS = 60_000
/** The pause after an exchange with the server that failed or was only partly acknowledged. */
export const EXCHANGE_BACKOFF_MS = 5000

/** "forbidden" and "not-found" concern the one item; "blocked" needs the user. */
export type ReadErrorKind = 'blocked' | 'no-credentials' | 'rate-limited' | 'forbidden' | 'not-found' | 'other'

const KINDS: Record<number, ReadErrorKind> = {
  401: 'blocked',
  403: 'forbidden',
  404: 'not-found',
  429: 'rate-limited',
  [CREDENTIALS_UNAVAILABLE_STATUS]: 'no-credentials',
  999: 'blocked',
}

export function classifyReadError(error: unknown): ReadErrorKind {
  const isBlocked = error instanceof ChallengeError || error instanceof ReadsPausedError
  return isBlocked ? 'blocked' : (KINDS[voyagerStatusOf(error) ?? 0] ?? 'other')
}

/** Reads one item. That LinkedIn refuses it or doesn't have it is a result; other errors are thrown. */
export async function readItem<Item, Missing extends string>(
  read: () => Promise<Item | null>,
  missing: Missing,
): Promise<Result<Item, Missing | 'provider_forbidden'>> {
  try {
    const item = await read()
    return item === null ? err(missing) : ok(item)
  } catch (error) {
    const kind = classifyReadError(error)
    if (kind === 'forbidden') return err('provider_forbidden')
    if (kind === 'not-found') return err(missing)
    throw error
  }
}
