import type { IdentityReadSubmission } from '@zenqo/contracts/linkedin/identity-reads.ts'
import type { ContactPort } from '../enrichment/contact-tick.ts'
import type { IdentityPort } from '../enrichment/identity-tick.ts'
import { type ProfileSource, runEnrichmentTick } from '../enrichment/profile-run.ts'
import { PROFILE_POLICY } from '../enrichment/profile-tick.ts'
import { EMPTY_ENRICHMENT_STATE } from '../enrichment/run-state.ts'
import type { PacingClock } from '../pacing/clock.ts'
import type { PassBudget } from '../pacing/lanes.ts'
import type { FleetJobOutcome } from './fleet-lane.ts'

/** What the job has sent to the server. */
interface Report {
  name: string
  submitted: 'enriched' | 'unchanged' | 'photoOnly' | 'failed' | 'unreadable' | 'none'
}

/**
 * Refreshes one contact now, in a tick that stores nothing: the server hands out an interrupted job again. Resolves with
 * null when the contact was never asked for.
 */
export async function runFleetEnrichContact(
  contactId: string,
  deps: PassBudget & { source: ProfileSource; clock: PacingClock; owns(): boolean; log(line: string): void },
): Promise<FleetJobOutcome | null> {
  const report: Report = { name: 'the contact', submitted: 'none' }
  const source =
    'identity' in deps.source
      ? { identity: watchSubmissions(deps.source.identity, report) }
      : { contacts: limitToContact(deps.source.contacts, contactId, report) }

  const { outcome, processed, errors } = await runEnrichmentTick(source, {
    ...deps,
    policy: { ...PROFILE_POLICY, maxPerRun: 1 },
    initial: EMPTY_ENRICHMENT_STATE,
    setState: async () => {},
    isRunning: async () => deps.owns(),
    shiftPriorityQueue: async () => ('identity' in source ? contactId : undefined),
  })
  const { name, submitted } = report
  deps.log(`[fleet] enrich_contact ${contactId} ${outcome.type} diff=${submitted}`)

  if (submitted === 'failed') return { ok: false, errorCode: 'profile_not_found' }
  const wasCutShort = processed === 0 && (errors > 0 || outcome.type !== 'done')
  if (wasCutShort && submitted === 'none') return null
  if (wasCutShort || submitted === 'unreadable') return { ok: false, errorCode: 'enrich_error' }
  if (submitted === 'enriched') return { ok: true, resultSummary: `Refreshed ${name}'s LinkedIn profile.` }
  return { ok: true, resultSummary: `${name}'s LinkedIn profile is already up to date.` }
}

function watchSubmissions(port: IdentityPort, report: Report): IdentityPort {
  return {
    ...port,
    request(body) {
      if (body.operation === 'apply') report.submitted = describeSubmission(body.submissions[0]!)
      return port.request(body)
    },
  }
}

function describeSubmission({ profile, receipt }: IdentityReadSubmission): Report['submitted'] {
  if (profile) return 'enriched'
  return receipt.classification === 'not_found' ? 'failed' : 'unreadable'
}

/** Asks the server once, for this contact, and takes no other that it offers. */
function limitToContact(port: ContactPort, contactId: string, report: Report): ContactPort {
  let hasAsked = false
  return {
    fetchProfile: port.fetchProfile,
    async getNextEnrichment(_enriched, _priorityContactId, diff) {
      if (diff) {
        await port.getNextEnrichment(undefined, undefined, diff)
        report.submitted = diff.type
      }
      if (hasAsked) return null
      const next = await port.getNextEnrichment(undefined, contactId)
      hasAsked = true
      if (next?.id !== contactId) return null
      report.name = next.fullName
      return next
    },
  }
}
