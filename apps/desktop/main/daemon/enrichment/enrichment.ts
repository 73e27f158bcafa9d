/*
 * Enriches contact profiles and, when there is room, companies, as one scheduled job under the
 * automation lease. A run picks an owner, lets either the first pass or the ordinary sync work on
 * profiles, then decides whether companies may follow. The results are merged into one, which sets
 * the delay until the next run. The first pass and the ordinary sync share one stored record, and
 * the ordinary sync must not write to it while a first pass is stored there.
 */
import { COMPANY_POLICY, runCompanyEnrichmentSync } from '../../linkedin/enrichment/company-run.ts'
import { runEnrichmentSync } from '../../linkedin/enrichment/profile-run.ts'
import {
  describeRun,
  enrichmentRefusal,
  type EnrichmentRunResult,
  nextEnrichmentRun,
} from '../../linkedin/enrichment/run-result.ts'
import { ENRICHMENT_TICK_DEADLINE_MS } from '../../linkedin/enrichment/tick-loop.ts'
import { withGap } from '../../linkedin/pacing/read-pace.ts'
import { readError, voyagerStatusOf } from '../../linkedin/voyager-error.ts'
import { isCompanyEnrichmentClaimLostError, isRefusal } from '../../server/server-errors.ts'
import type { Owner } from '../account.ts'
import type { AutomationCoordinator } from '../automation-coordinator.ts'
import { type DaemonContext, ENRICHMENT } from '../context.ts'
import { ownStatus } from '../status.ts'
import type { CompanyReadGate } from '../sync/company-read-gate.ts'
import type { FirstPass } from './first-pass.ts'
import { enrichmentBudget, identityReadPort } from './ports.ts'
import { openEnrichmentState } from './stored-state.ts'

export interface Enrichment {
  /** The scheduler's job: profiles first, then companies when they fit. */
  run(signal: AbortSignal): Promise<{ delayMs: number } | void>
  /** For a caller that holds the automation lease. */
  enrichProfiles(owner: Owner): Promise<EnrichmentRunResult>
  /** The server asks for profiles, so a parked first pass gets another try. */
  resumeProfileRead(): Promise<void>
}

interface EnrichmentDeps {
  coordinator: AutomationCoordinator
  firstPass: FirstPass
  companyGate: CompanyReadGate
  resyncRetryInMs(): number | null
}

export function createEnrichment(context: DaemonContext, deps: EnrichmentDeps): Enrichment {
  const { account, member, status, store, clock, devlog } = context
  const { firstPass, companyGate } = deps
  // Set by `resumeProfileRead` and used up by the next profile run that isn't held back by a
  // throttle pause.
  let isProfileReadDue = false
  const fetchPacedCompany = withGap(context, COMPANY_POLICY.minDelayMs, context.engine.client.fetchCompanyProfile)
  const pauseLeftMs = context.engine.throttlePause.leftMs

  // Only a 401 is looked into: the member is checked again to tell an expired session from a
  // company that can't be read. Other errors pass through unchanged.
  async function fetchCompanyProfile(linkedinId: number) {
    try {
      return await fetchPacedCompany(linkedinId)
    } catch (error) {
      if (voyagerStatusOf(error) !== 401) throw error
      const isSessionLive = (await member.recheck()).ok
      // In a live session the 401 is about this company alone, but would end the run as an expired session does.
      throw isSessionLive ? readError(400) : error
    }
  }

  async function whileShowing(detail: string, label: string, work: () => Promise<EnrichmentRunResult>) {
    // Restoring "connecting" after the connect has ended would leave the daemon in that state for good.
    const shown = status.get().state === 'connecting' ? null : ownStatus(status, 'syncing', detail)
    // The earlier status comes back even when the work fails. The error then goes on to the
    // caller, and no summary is logged.
    const result = await work().finally(shown?.restore)
    devlog(`[daemon] ${label} ${describeRun(result)}`)
    return result
  }

  async function enrichProfiles(owner: Owner): Promise<EnrichmentRunResult> {
    // Comes before the flag is read, so a request to resume that arrives during a pause is kept
    // for the first run after it.
    const backoffMs = await pauseLeftMs()
    if (backoffMs > 0) return { status: 'backoff', processed: 0, errors: 0, backoffMs }
    if (isProfileReadDue) {
      // Cleared before the wait, so that a request arriving during `unpark` sets it again and is
      // served by the next run.
      isProfileReadDue = false
      await firstPass.unpark(owner)
    }
    const stored = openEnrichmentState(store, owner)
    const { initialContext, isRunning } = await stored.read()
    // A first pass that is stored but not running doesn't take the tick: the ordinary sync below
    // runs instead.
    if (initialContext && isRunning) return firstPass.tick(owner)

    return whileShowing('enriching your contacts', 'enrichment', () =>
      runEnrichmentSync({
        ...enrichmentBudget(context),
        clock,
        source: { identity: identityReadPort(context, owner) },
        owns: owner.owns,
        shiftPriorityQueue: stored.shiftPriorityQueue,
        log: devlog,
        // The record belongs to the first pass for as long as one is stored.
        getState: () => stored.read().then(state => (state.initialContext ? { ...state, isRunning: false } : state)),
        async setState(state) {
          // The record is read afresh at each write, because a first pass may have been stored
          // since this run began.
          if (!(await stored.read()).initialContext) await stored.write(state)
        },
      }),
    )
  }

  async function enrichCompanies(owner: Owner): Promise<EnrichmentRunResult> {
    if (!(await member.read()).ok) return { status: 'stopped', processed: 0, errors: 0 }
    const stored = openEnrichmentState(store, owner)
    return whileShowing('enriching your companies', 'company enrichment', () =>
      runCompanyEnrichmentSync({
        clock,
        acquireBudget: companyGate.acquireBudget,
        recordAnomaly: companyGate.recordAnomaly,
        fetchCompanyProfile,
        getNextCompanyEnrichment: owner.server.getNextCompanyEnrichment,
        isClaimLost: isCompanyEnrichmentClaimLostError,
        isRefused: isRefusal,
        getState: stored.readCompanies,
        setState: stored.writeCompanies,
        owns: owner.owns,
        log: devlog,
      }),
    )
  }

  // Says whether companies may follow in the same run. Finished profile work always lets them,
  // unless the run is refused. Otherwise companies must be due and no throttle pause left, and
  // unless the profile run was stopped, no first pass may be stored, so that it isn't held up.
  async function doCompaniesFit(owner: Owner, profiles: EnrichmentRunResult): Promise<boolean> {
    // The profile run may have met a checkpoint.
    if (enrichmentRefusal(owner.owns(), status.get())) return false
    if (profiles.status === 'done' || profiles.status === 'no-work') return true
    if (!companyGate.isDue() || (await pauseLeftMs()) > 0) return false
    return profiles.status === 'stopped' || !(await openEnrichmentState(store, owner).read()).initialContext
  }

  async function runLeased(signal: AbortSignal) {
    const owner = account.isDisconnected() ? null : account.beginWork(signal)
    const refusal = enrichmentRefusal(owner !== null, status.get())
    // Returns no delay, so a skipped run leaves the next one to the scheduler.
    if (!owner || refusal) return devlog(`[daemon] enrichment skipped — ${refusal}`)
    const profiles = await enrichProfiles(owner)
    // Profiles alone set the next run when companies have to wait.
    if (!(await doCompaniesFit(owner, profiles))) return nextEnrichmentRun(profiles)
    return nextEnrichmentRun(combineEnrichmentOutcomes(profiles, await enrichCompanies(owner)))
  }

  return {
    enrichProfiles,
    async run(signal) {
      // Whether the account is disconnected is asked only after it has been restored.
      await account.restored
      // A tick could still hold the lease when the sweep's retry is due.
      const isRetryNear = (deps.resyncRetryInMs() ?? Infinity) <= ENRICHMENT_TICK_DEADLINE_MS
      if (account.isDisconnected() || isRetryNear) return
      return deps.coordinator.run('enrichment', signal, () => runLeased(signal))
    },
    resumeProfileRead() {
      // Set before the kick, so that a run started by it finds the flag.
      isProfileReadDue = true
      return context.scheduler.kick(ENRICHMENT)
    },
  }
}

/** Unfinished profile work decides when the next run comes; otherwise the companies do. */
function combineEnrichmentOutcomes(profiles: EnrichmentRunResult, companies: EnrichmentRunResult): EnrichmentRunResult {
  const sums = { processed: profiles.processed + companies.processed, errors: profiles.errors + companies.errors }
  // Keeps the profiles' own fields, such as `backoffMs`, and replaces only the counts with the
  // sums.
  if (profiles.status === 'deadline' || profiles.status === 'backoff') return { ...profiles, ...sums }
  // If 12 profiles were processed and no company was waiting, the run counts as `done`. With no
  // profiles processed either, it stays `no-work`.
  const status = companies.status === 'no-work' && profiles.processed > 0 ? 'done' : companies.status
  return { ...companies, ...sums, status }
}
