import type { EnrichmentDiff, EnrichmentNext } from '@zenqo/contracts/linkedin/profile-enrichment.ts'
import type { VoyagerProfile } from '../parsing/records.ts'
import { computeProfileHashForValue, profileHashFacts } from './profile-hash.ts'
import { normalizedProfileSnapshot } from './profile-snapshot.ts'
import type { ProfileTickDeps, ProfileTickResult } from './profile-tick.ts'
import { readItem } from './read-errors.ts'
import { runBatchInTick } from './tick-loop.ts'

const MAX_DECLINED_PRIORITY_PER_PULL = 50
const MAX_RATE_LIMIT_BACKOFF_MS = 300_000

export interface ContactPort {
  fetchProfile(publicIdentifier: string): Promise<VoyagerProfile | null>
  /** Submits the last contact's result, when there is one, and returns the next contact. */
  getNextEnrichment(
    enriched?: { contactId: string; profile: Record<string, unknown> },
    priorityContactId?: string,
    diff?: EnrichmentDiff,
  ): Promise<EnrichmentNext | null>
}

/** Refreshes the contacts that the server hands out, one by one. A claim is saved before it is read. */
export async function runContactTick(port: ContactPort, deps: ProfileTickDeps): Promise<ProfileTickResult> {
  const { clock, policy } = deps
  let { processed, errors } = deps.initial
  /** Handed out and not yet submitted. It stays here through every refusal and error. */
  let pendingNext = deps.initial.pendingNext ?? null

  const save = (isRunning = true) =>
    deps.setState({
      isRunning,
      processed,
      errors,
      lastRunAt: clock.now(),
      currentProfileHash: pendingNext?.profileHash ?? null,
      currentPhotoUrl: pendingNext?.currentPhotoUrl ?? null,
      pendingNext,
    })

  async function getNext() {
    if (processed >= policy.maxPerRun) return null
    if (pendingNext) return pendingNext
    for (let declined = 0; !pendingNext && declined <= MAX_DECLINED_PRIORITY_PER_PULL; declined++) {
      const priorityId = await deps.shiftPriorityQueue()
      pendingNext = await port.getNextEnrichment(undefined, priorityId)
      if (!priorityId) break
    }
    await save()
    return pendingNext
  }

  async function process(contact: EnrichmentNext) {
    const diff = await readDiff(port, contact)
    const enriched = diff.type === 'enriched' ? { contactId: diff.contactId, profile: diff.profile } : undefined
    pendingNext = await port.getNextEnrichment(enriched, await deps.shiftPriorityQueue(), diff)
    processed++
    errors = 0
    await save()
    return { skipSleep: contact.action === 'skip' }
  }

  const outcome = await runBatchInTick(deps, {
    getNext,
    needsRead: contact => contact.action !== 'skip',
    process,
    save,
    onBudgetDenied: save,
    onError(kind) {
      errors++
      if (kind === 'rate-limited')
        return { type: 'backoff', ms: Math.min(2 ** errors * 30_000, MAX_RATE_LIMIT_BACKOFF_MS) }
      return { type: errors >= policy.maxConsecutiveErrors ? 'stop' : 'continue' }
    },
  })
  return { outcome, processed, errors, pendingNext }
}

/** The smallest result that says what has changed. */
async function readDiff(port: ContactPort, contact: EnrichmentNext): Promise<EnrichmentDiff> {
  const { id: contactId, linkedinPublicId, profileHash } = contact
  if (contact.action === 'skip') return { type: 'unchanged', linkedinPublicId }

  const read = await readItem(() => port.fetchProfile(linkedinPublicId), 'profile_not_found')
  if (!read.ok) return { type: 'failed', contactId, error: read.error }
  const profile = read.data

  const hash = computeProfileHashForValue(profileHashFacts(profile, contact.profileHashBaseline), profileHash ?? null)
  if (hash !== profileHash) return { type: 'enriched', contactId, profile: normalizedProfileSnapshot(profile) }
  const { photoUrl } = profile
  if (photoUrl === (contact.currentPhotoUrl ?? null)) return { type: 'unchanged', linkedinPublicId }
  return { type: 'photoOnly', linkedinPublicId, photoUrl }
}
