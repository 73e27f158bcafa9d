import type { Time } from '@zenqo/contracts/time.ts'
import { waitAtMost } from '../wait-at-most.ts'
import type { WhatsAppVersion } from './runtime.ts'

const WA_VERSION_TTL_MS = 6 * 3_600_000
export const WA_VERSION_FETCH_TIMEOUT_MS = 5000

/** The WhatsApp Web version to announce. A failed lookup falls back to the last good version, then to `fallback`. */
export function createVersionCache({
  fetchVersion,
  fallback,
  time,
}: {
  fetchVersion(): Promise<{ version: WhatsAppVersion; isLatest: boolean }>
  fallback: WhatsAppVersion
  time: Time
}) {
  let version = fallback
  let fetchedAt = -Infinity
  return {
    async get(): Promise<WhatsAppVersion> {
      if (time.now() - fetchedAt < WA_VERSION_TTL_MS) return version
      const lookup = await waitAtMost(time, WA_VERSION_FETCH_TIMEOUT_MS, fetchVersion()).catch(() => null)
      if (lookup?.isLatest) {
        version = lookup.version
        fetchedAt = time.now()
      }
      return version
    },
    invalidate() {
      fetchedAt = -Infinity
    },
  }
}
