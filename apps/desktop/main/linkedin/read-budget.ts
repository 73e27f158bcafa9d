import type { Result } from '@zenqo/contracts/result.ts'
import type { GrantKind } from './pacing/daily-budget.ts'

/** What a reader asks before each request to LinkedIn. A consumed request is never given back. */
export interface ReadBudget {
  tryConsume(kind: GrantKind): Promise<Result<unknown, { reason: string; kind: GrantKind }>>
  /** Reports a sign of throttling. */
  recordAnomaly(): Promise<void>
}
