import { type ContactPort, runContactTick } from './contact-tick.ts'
import { type IdentityPort, runIdentityReadTick } from './identity-tick.ts'
import { PROFILE_POLICY, type ProfileTickDeps } from './profile-tick.ts'
import { type EnrichmentRunResult, toRunResult } from './run-result.ts'
import type { EnrichmentState } from './run-state.ts'

export type ProfileSource = { identity: IdentityPort } | { contacts: ContactPort }

export const runEnrichmentTick = (source: ProfileSource, deps: ProfileTickDeps) =>
  'identity' in source ? runIdentityReadTick(source.identity, deps) : runContactTick(source.contacts, deps)

export interface ProfileRunDeps extends Omit<ProfileTickDeps, 'policy' | 'initial' | 'isRunning'> {
  source: ProfileSource
  getState(): Promise<EnrichmentState>
  /** False once the credential that the run began with has been replaced. */
  owns(): boolean
  log(line: string): void
}

/** Runs one tick of the stored run, or of a new one, and stores where the next tick goes on. */
export async function runEnrichmentSync(deps: ProfileRunDeps): Promise<EnrichmentRunResult> {
  const { clock, getState, setState, owns } = deps
  const stored = await getState()
  const isContinued = stored.isRunning && stored.processed < PROFILE_POLICY.maxPerRun
  const initial = {
    ...stored,
    ...(!isContinued && { processed: 0, errors: 0 }),
    isRunning: true,
    lastRunAt: clock.now(),
  }
  await setState(initial)

  const { outcome, processed, errors, pendingNext } = await runEnrichmentTick(deps.source, {
    ...deps,
    policy: PROFILE_POLICY,
    initial,
    isRunning: async () => owns() && (await getState()).isRunning,
  })
  if (!owns()) return { status: 'stopped', processed, errors }

  // The run's limit was reached with a claim in hand, which starts the next run.
  const rollsOver = outcome.type === 'done' && pendingNext !== null
  const isOutOfBudget = outcome.type === 'stopped' && outcome.reason === 'budget_exhausted'
  const isRunning = rollsOver || isOutOfBudget || outcome.type === 'deadline' || outcome.type === 'backoff'
  const progress = { isRunning, processed: rollsOver ? 0 : processed, errors, lastRunAt: clock.now(), pendingNext }
  await setState({ ...(await getState()), ...progress })
  deps.log(`[enrich] ${outcome.type} processed=${processed} errors=${errors}`)
  return toRunResult(outcome, { processed, errors })
}
