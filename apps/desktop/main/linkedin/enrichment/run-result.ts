import type { DaemonStatusSnapshot } from '@zenqo/contracts/desktop/daemon-status.ts'
import type { TickEnding } from './tick-loop.ts'

export const ENRICHMENT_IDLE_RECHECK_MS = 60_000
const ENRICHMENT_TICK_COOLDOWN_MS = 30_000

export interface EnrichmentRunResult {
  status: 'done' | 'no-work' | 'deadline' | 'backoff' | 'stopped'
  processed: number
  errors: number
  backoffMs?: number
}

export function toRunResult(ending: TickEnding, counts: { processed: number; errors: number }): EnrichmentRunResult {
  const { processed, errors } = counts
  if (ending.type === 'backoff') return { status: 'backoff', processed, errors, backoffMs: ending.ms }
  return { status: ending.type === 'done' && processed === 0 ? 'no-work' : ending.type, processed, errors }
}

export const describeRun = ({ status, processed, errors }: EnrichmentRunResult) =>
  `${status} processed=${processed} errors=${errors}`

/** How long the scheduler waits before the next run. */
export function nextEnrichmentRun({ status, processed, backoffMs = 0 }: EnrichmentRunResult): { delayMs: number } {
  const hasMore = status === 'deadline' || status === 'backoff' || (status === 'done' && processed > 0)
  return { delayMs: hasMore ? Math.max(ENRICHMENT_TICK_COOLDOWN_MS, backoffMs) : ENRICHMENT_IDLE_RECHECK_MS }
}

/** Why enrichment may not run now; null when it may. */
export function enrichmentRefusal(
  hasToken: boolean,
  { accountConnection, state }: Pick<DaemonStatusSnapshot, 'accountConnection' | 'state'>,
): 'no-token' | 'credential-rejected' | 'needs-reconnect' | 'connecting' | null {
  if (!hasToken) return 'no-token'
  if (accountConnection === 'rejected') return 'credential-rejected'
  // LinkedIn would get requests without a session while the user is on its sign-in page.
  return state === 'needs-reconnect' || state === 'connecting' ? state : null
}
