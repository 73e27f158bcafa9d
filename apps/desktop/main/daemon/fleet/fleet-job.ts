import { runFleetEnrichContact } from '../../linkedin/fleet/enrich-contact.ts'
import type { FleetJob, FleetJobOutcome } from '../../linkedin/fleet/fleet-lane.ts'
import type { DaemonContext } from '../context.ts'
import { enrichmentBudget, identityReadPort } from '../enrichment/ports.ts'
import { ENRICH_CONTACT_JOB } from './fleet-device.ts'

export async function executeFleetJob(
  context: DaemonContext,
  job: FleetJob,
  signal: AbortSignal,
): Promise<FleetJobOutcome | null> {
  if (job.kind !== ENRICH_CONTACT_JOB) return { ok: false, errorCode: 'unsupported_kind' }
  const { contactId } = job.payload
  if (typeof contactId !== 'string' || !contactId) return { ok: false, errorCode: 'bad_payload' }

  const { account, engine, clock, devlog } = context
  const owner = account.beginWork(signal)
  const source = owner
    ? { identity: identityReadPort(context, owner) }
    : { contacts: { fetchProfile: engine.client.fetchProfile, getNextEnrichment: account.server().getNextEnrichment } }
  const owns = () => owner?.owns() ?? !signal.aborted
  return runFleetEnrichContact(contactId, { ...enrichmentBudget(context), source, owns, clock, log: devlog })
}
