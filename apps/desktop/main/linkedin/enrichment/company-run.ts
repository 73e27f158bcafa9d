import { type CompanyTickDeps, RATE_LIMIT_COOLDOWN_MS, runCompanyEnrichmentTick } from './company-tick.ts'
import { describeRun, type EnrichmentRunResult, toRunResult } from './run-result.ts'
import { type CompanyEnrichmentState, EMPTY_COMPANY_ENRICHMENT_STATE } from './run-state.ts'
import { backoff, ENRICHMENT_TICK_DEADLINE_MS, stopped, type TickEnding, type TickPolicy } from './tick-loop.ts'

export const COMPANY_POLICY: TickPolicy = {
  deadlineMs: ENRICHMENT_TICK_DEADLINE_MS,
  minDelayMs: 5000,
  maxDelayMs: 8000,
  maxPerRun: 100,
  maxConsecutiveErrors: 5,
}

export interface CompanyRunDeps extends Omit<CompanyTickDeps, 'policy' | 'initial' | 'isRunning'> {
  getState(): Promise<CompanyEnrichmentState>
  /** False once the credential that the run began with has been replaced. */
  owns(): boolean
  log(line: string): void
}

/** Runs one tick of the stored run, or of a new one, and stores where the next tick goes on. */
export async function runCompanyEnrichmentSync(deps: CompanyRunDeps): Promise<EnrichmentRunResult> {
  const { clock, getState, setState } = deps
  function cooldown({ cooldownUntil }: CompanyEnrichmentState): TickEnding | null {
    return cooldownUntil !== null && cooldownUntil > clock.now() ? backoff(cooldownUntil - clock.now()) : null
  }

  const stored = await getState()
  const latestEnd = clock.now() + RATE_LIMIT_COOLDOWN_MS
  if ((stored.cooldownUntil ?? 0) > latestEnd) {
    // The clock was ahead when it was stored.
    stored.cooldownUntil = latestEnd
    await setState(stored)
  }
  const pause = cooldown(stored)
  if (pause) return toRunResult(pause, stored)
  // The last run ended at the error limit with this company. The next try waits: LinkedIn may never serve its page.
  const isStuck =
    stored.errors >= COMPANY_POLICY.maxConsecutiveErrors && stored.pendingNext !== null && !stored.pendingResult
  if (isStuck && Math.abs(clock.now() - (stored.lastRunAt ?? 0)) < RATE_LIMIT_COOLDOWN_MS) {
    return toRunResult(stopped('company_unreadable'), { processed: 0, errors: 0 })
  }
  const initial = stored.isRunning
    ? stored
    : {
        ...EMPTY_COMPANY_ENRICHMENT_STATE,
        isRunning: true,
        // Kept at the limit, which tells the tick that the last run ended with this company.
        errors: isStuck ? stored.errors : 0,
        refusals: stored.refusals,
        lastRunAt: clock.now(),
        pendingNext: stored.pendingNext,
        pendingResult: stored.pendingResult,
      }
  await setState(initial)

  const { outcome, pendingNext, pendingResult, ...counts } = await runCompanyEnrichmentTick({
    ...deps,
    policy: COMPANY_POLICY,
    initial,
    isRunning: async () => deps.owns() && (await getState()).isRunning,
  })

  // With a claim in hand the work goes on in the next tick, with fresh counters.
  const carriesOn = pendingNext !== null && outcome.type !== 'stopped'
  const isRunning = carriesOn || outcome.type === 'deadline' || outcome.type === 'backoff'
  const latest = await getState()
  const nextCounts = carriesOn ? { processed: 0, errors: 0 } : counts
  await setState({ ...latest, ...nextCounts, isRunning, lastRunAt: clock.now(), pendingNext, pendingResult })

  const ending: TickEnding = carriesOn && outcome.type === 'done' ? { type: 'deadline' } : outcome
  const result = toRunResult(cooldown(latest) ?? ending, counts)
  deps.log(`[company-enrich] ${describeRun(result)}`)
  return result
}
