import type { Result } from '@zenqo/contracts/result.ts'

export type BudgetKind = 'read' | 'write'

/** What a reader asks before each request to LinkedIn. A consumed request is never given back. */
export interface ReadBudget {
  tryConsume(kind: BudgetKind): Promise<Result<unknown, { reason: string; kind: BudgetKind }>>
  /** Reports a sign of throttling. */
  recordAnomaly(): Promise<void>
}
