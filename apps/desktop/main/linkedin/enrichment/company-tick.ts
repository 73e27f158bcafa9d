import type { CompanyEnrichmentResult, CompanyQueueItem } from '@zenqo/contracts/linkedin/company-enrichment.ts'
import { companyHashFacts, computeCompanyHashForValue } from '@zenqo/contracts/linkedin/company-hash.ts'
import type { JsonRecord } from '../parsing/json-values.ts'
import { extractCompanyLogoUrl } from '../parsing/photos.ts'
import { voyagerStatusOf } from '../voyager-error.ts'
import { readItem } from './read-errors.ts'
import type { CompanyEnrichmentState } from './run-state.ts'
import { type BatchTickOutcome, runBatchInTick, type TickDeps } from './tick-loop.ts'

export const RATE_LIMIT_COOLDOWN_MS = 1_800_000
/** One refusal is about the company. More than five in a row are about LinkedIn, and end the run. */
const REFUSES_ALL = new Error('linkedin_refuses_companies')

interface CompanyPort {
  fetchCompanyProfile(linkedinId: number): Promise<JsonRecord | null>
  /** Submits the last company's result, when there is one, and returns the next company. */
  getNextCompanyEnrichment(result?: CompanyEnrichmentResult): Promise<CompanyQueueItem | null>
  /** Whether the server has given the company to another device. */
  isClaimLost(error: unknown): boolean
  /** Whether the server won't take a result, however often it is sent. */
  isRefused(error: unknown): boolean
}

export interface CompanyTickDeps extends CompanyPort, TickDeps {
  initial: CompanyEnrichmentState
  setState(state: CompanyEnrichmentState): Promise<void>
}

interface CompanyTickResult extends Pick<
  CompanyEnrichmentState,
  'processed' | 'errors' | 'pendingNext' | 'pendingResult'
> {
  outcome: BatchTickOutcome
}

/**
 * Refreshes the companies that the server hands out, one by one. A claim is saved before it is read, and what was read
 * until the server has it.
 */
export async function runCompanyEnrichmentTick(deps: CompanyTickDeps): Promise<CompanyTickResult> {
  const { clock, policy } = deps
  let { processed, errors, refusals, pendingNext, pendingResult = null } = deps.initial
  let cooldownUntil: number | null = null
  let isFrontierExhausted = false

  const save = (isRunning = true) =>
    deps.setState({
      isRunning,
      processed,
      errors,
      refusals,
      lastRunAt: clock.now(),
      cooldownUntil,
      pendingNext,
      pendingResult,
    })

  async function getNext() {
    if (processed >= policy.maxPerRun || isFrontierExhausted) return null
    if (pendingNext) return pendingNext
    pendingNext = await deps.getNextCompanyEnrichment()
    await save()
    return pendingNext
  }

  async function read(company: CompanyQueueItem) {
    const result = await readResult(deps, company)
    // The last run ended at the error limit with this company in hand. Half an hour later, it is read again.
    const isRetry = errors >= policy.maxConsecutiveErrors
    refusals = result.type === 'failed' && !isRetry ? refusals + 1 : 0
    if (refusals > policy.maxConsecutiveErrors) throw REFUSES_ALL
    return result
  }

  async function process(company: CompanyQueueItem) {
    pendingResult ??= await read(company)
    pendingNext = await deps.getNextCompanyEnrichment(pendingResult)
    pendingResult = null
    isFrontierExhausted = pendingNext === null
    processed++
    errors = 0
    await save()
  }

  const outcome = await runBatchInTick(deps, {
    getNext,
    needsRead: () => pendingResult === null,
    process,
    save,
    onBudgetDenied: () => save(false),
    onError(kind, error) {
      if (pendingNext && deps.isClaimLost(error)) {
        pendingNext = null
        pendingResult = null
        errors = 0
        return { type: 'continue' }
      }
      if (pendingResult && deps.isRefused(error)) {
        pendingResult = { type: 'failed', linkedinId: pendingResult.linkedinId, error: 'company_not_found' }
      }
      errors = error === REFUSES_ALL ? policy.maxConsecutiveErrors : errors + 1
      // Only the retry of a company with which the last run ended gets beyond the limit. That company is given up,
      // unless the error says nothing about it, as when a request got no answer (status 0).
      const isAnswer = kind === 'other' && voyagerStatusOf(error) !== 0
      if (errors > policy.maxConsecutiveErrors && isAnswer && pendingNext && !pendingResult) {
        pendingResult = { type: 'failed', linkedinId: pendingNext.linkedinId, error: 'company_not_found' }
      }
      if (kind === 'rate-limited') cooldownUntil = clock.now() + RATE_LIMIT_COOLDOWN_MS
      return { type: kind === 'rate-limited' || errors >= policy.maxConsecutiveErrors ? 'stop' : 'continue' }
    },
  })
  return { outcome, processed, errors, pendingNext, pendingResult }
}

/** The smallest result that says what has changed. */
async function readResult(port: CompanyPort, company: CompanyQueueItem): Promise<CompanyEnrichmentResult> {
  const { linkedinId, payloadHash, currentLogoUrl } = company
  const read = await readItem(() => port.fetchCompanyProfile(linkedinId), 'company_not_found')
  if (!read.ok) return { type: 'failed', linkedinId, error: read.error }
  const rawData = read.data

  const hash = await computeCompanyHashForValue(companyHashFacts(rawData, company.hashBaseline), payloadHash)
  if (hash !== payloadHash) return { type: 'enriched', linkedinId, rawData }
  const logoUrl = extractCompanyLogoUrl(rawData)
  // A server that leaves `currentLogoUrl` out does not know the "logoOnly" result.
  const hasNewLogo = logoUrl !== null && currentLogoUrl !== undefined && logoUrl !== currentLogoUrl
  return hasNewLogo ? { type: 'logoOnly', linkedinId, logoUrl } : { type: 'unchanged', linkedinId }
}
