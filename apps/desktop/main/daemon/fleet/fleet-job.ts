import { runFleetEnrichContact } from '../../linkedin/fleet/enrich-contact.ts'
import type { FleetJob, FleetJobOutcome } from '../../linkedin/fleet/fleet-lane.ts'
import type { DaemonContext } from '../context.ts'
import { enrichmentBudget, identityReadPort } from '../enrichment/ports.ts'
import { ENRICH_CONTACT_JOB } from './fleet-device.ts'

/** Runs the jobs of one poll. */
export function createFleetJobs(context: DaemonContext, signal: AbortSignal) {
  const { account, engine, clock, devlog } = context

  return async (job: FleetJob): Promise<FleetJobOutcome | null> => {
    if (job.kind !== ENRICH_CONTACT_JOB) return { ok: false, errorCode: 'unsupported_kind' }
    const { contactId } = job.payload
    if (typeof contactId !== 'string' || !contactId) return { ok: false, errorCode: 'bad_payload' }

    const owner = account.beginWork(signal)
    const reads = owner
      ? { identity: identityReadPort(context, owner) }
      : {
          contacts: { fetchProfile: engine.client.fetchProfile, getNextEnrichment: account.server().getNextEnrichment },
        }
    const owns = () => owner?.owns() ?? !signal.aborted
    return runFleetEnrichContact(contactId, {
      ...enrichmentBudget(context),
      source: reads,
      owns,
      clock,
      log: devlog,
    })
  }
}
