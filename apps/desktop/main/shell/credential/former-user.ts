import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { z } from 'zod'
import type { ShellSession } from '../../../platform/desktop-shell.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'

/** State of the signed-in user whose keys do not name the user. */
const KEYS_OF_THE_USER = [
  'connections:bulk-hash-cache',
  'connections:last-sync',
  'linkedin:ever-connected',
  'signin:owed',
  'enrichment:state',
  'enrichment:parked-initial',
  'enrichment:priority-queue',
  'company-enrichment:state',
  'zenqo.jobs.v1',
  'agent-local-tool-marker-ledger-v4',
]
const CLAIM_STATE_KEY = 'capture:claim-state'

/** Removes what the next person on this computer must not inherit. */
export async function forgetFormerUser(
  store: KeyValueStore,
  sessions: Pick<ShellSession, 'clearStorage'>[],
): Promise<void> {
  // LinkedIn's among them: with its cookies, the next user's first sweep would export this one's network.
  for (const session of sessions) await session.clearStorage()
  for (const key of KEYS_OF_THE_USER) await store.remove(key)
  // The sequence number beside the pending claim must go on growing.
  const claims = parseJsonAs(z.looseObject({}), await store.get(CLAIM_STATE_KEY))
  if (claims) await store.set(CLAIM_STATE_KEY, JSON.stringify({ ...claims, pending: null }))
}
