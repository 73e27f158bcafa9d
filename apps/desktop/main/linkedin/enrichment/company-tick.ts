import type { CompanyEnrichmentResult, CompanyQueueItem } from '@zenqo/contracts/linkedin/company-enrichment.ts'
import { companyHashFacts, computeCompanyHashForValue } from '@zenqo/contracts/linkedin/company-hash.ts'
import type { PacingClock } from '../pacing/clock.ts'
import type { PassBudget } from '../pacing/lanes.ts'
import type { JsonRecord } from '../parsing/json-values.ts'
import { extractCompanyLogoUrl } from '../parsing/photos.ts'
import { voyagerStatusOf } from '../voyager-error.ts'
import { classifyReadError, CREDENTIALS_BACKOFF_MS, isAnomalyStatus } from './read-errors.ts'
import type { CompanyEnrichmentState } from './run-state.ts'
import { type BatchTickOutcome, type ErrorDecision, runBatchInTick, type TickPolicy } from './tick-loop.ts'

const RATE_LIMIT_COOLDOWN_MS = 1_800_000

interface CompanyPort {
  fetchCompanyProfile(linkedinId: number): Promise<JsonRecord | null>
  /** Submits the last company's result, when there is one, and returns the next company. */
  getNextCompanyEnrichment(result?: CompanyEnrichmentResult): Promise<CompanyQueueItem | null>
  /** Whether the server has given the company to another device. */
  isClaimLost(error: unknown): boolean
}

export interface CompanyTickDeps extends CompanyPort, PassBudget {
  clock: PacingClock
  policy: TickPolicy
  initial: CompanyEnrichmentState
  setState(state: CompanyEnrichmentState): Promise<void>
  isRunning(): Promise<boolean>
}

interface CompanyTickResult extends Pick<CompanyEnrichmentState, 'processed' | 'errors' | 'pendingNext'> {
  outcome: BatchTickOutcome
}

/** Refreshes the companies that the server hands out, one by one. A claim is saved before it is read. */
export async function runCompanyEnrichmentTick(deps: CompanyTickDeps): Promise<CompanyTickResult> {
  const { clock, policy } = deps
  let { processed, errors, pendingNext } = deps.initial
  let cooldownUntil: number | null = null
  let isFrontierExhausted = false

  const save = (isRunning = true) =>
    deps.setState({ isRunning, processed, errors, lastRunAt: clock.now(), cooldownUntil, pendingNext })

  async function getNext() {
    if (processed >= policy.maxPerRun || isFrontierExhausted) return null
    if (pendingNext) return pendingNext
    pendingNext = await deps.getNextCompanyEnrichment()
    await save()
    return pendingNext
  }

  async function process(company: CompanyQueueItem) {
    pendingNext = await deps.getNextCompanyEnrichment(await readResult(deps, company))
    isFrontierExhausted = pendingNext === null
    processed++
    errors = 0
    await save()
  }

  function decide(error: unknown): ErrorDecision {
    if (pendingNext && deps.isClaimLost(error)) {
      pendingNext = null
      errors = 0
      return { type: 'continue' }
    }
    const kind = classifyReadError(error)
    if (kind === 'blocked') return { type: 'stop' }
    if (kind === 'no-credentials') return { type: 'backoff', ms: CREDENTIALS_BACKOFF_MS }
    errors++
    if (kind === 'rate-limited') cooldownUntil = clock.now() + RATE_LIMIT_COOLDOWN_MS
    return { type: kind === 'rate-limited' || errors >= policy.maxConsecutiveErrors ? 'stop' : 'continue' }
  }

  const outcome = await runBatchInTick({
    ...policy,
    clock,
    getNext,
    process,
    shouldCancel: async () => !(await deps.isRunning()),
    acquireBudget: () => deps.acquireBudget(),
    onBudgetDenied: () => save(false),
    async onError(error) {
      if (isAnomalyStatus(voyagerStatusOf(error))) await deps.recordAnomaly()
      const decision = decide(error)
      await save(decision.type !== 'stop')
      return decision
    },
  })
  return { outcome, processed, errors, pendingNext }
}

/** The smallest result that says what has changed. */
async function readResult(port: CompanyPort, company: CompanyQueueItem): Promise<CompanyEnrichmentResult> {
  const { linkedinId, payloadHash, currentLogoUrl } = company
  let rawData: JsonRecord | null = null
  try {
    rawData = await port.fetchCompanyProfile(linkedinId)
  } catch (error) {
    const kind = classifyReadError(error)
    if (kind === 'forbidden') return { type: 'failed', linkedinId, error: 'provider_forbidden' }
    if (kind !== 'not-found') throw error
  }
  if (!rawData) return { type: 'failed', linkedinId, error: 'company_not_found' }

  const hash = await computeCompanyHashForValue(companyHashFacts(rawData, company.hashBaseline), payloadHash)
  if (hash !== payloadHash) return { type: 'enriched', linkedinId, rawData }
  const logoUrl = extractCompanyLogoUrl(rawData)
  // A server that leaves `currentLogoUrl` out does not know the "logoOnly" result.
  const hasNewLogo = logoUrl !== null && currentLogoUrl !== undefined && logoUrl !== currentLogoUrl
  return hasNewLogo ? { type: 'logoOnly', linkedinId, logoUrl } : { type: 'unchanged', linkedinId }
}
