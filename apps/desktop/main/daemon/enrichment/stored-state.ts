import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { InitialEnrichmentContext } from '@zenqo/contracts/linkedin/first-pass.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { z } from 'zod'
import {
  coercePersistedPriorityQueue,
  CompanyEnrichmentState,
  EMPTY_COMPANY_ENRICHMENT_STATE,
  EMPTY_ENRICHMENT_STATE,
  EnrichmentState,
  InitialBatchCheckpoint,
  PassOwner,
} from '../../linkedin/enrichment/run-state.ts'
import { createReadPace } from '../../linkedin/pacing/read-pace.ts'
import { THROTTLED_BACKOFF_MS } from '../../linkedin/pacing/throttle-pause.ts'
import type { KeyValueStore } from '../../shell/storage/key-value-store.ts'
import type { Owner } from '../account.ts'

const STATE_KEY = 'enrichment:state'
const PARKED_KEY = 'enrichment:parked-initial'
const PRIORITY_QUEUE_KEY = 'enrichment:priority-queue'
const COMPANY_STATE_KEY = 'company-enrichment:state'

/** A first pass that stopped. It waits outside the state, so that profile enrichment can go on meanwhile. */
const ParkedFirstPass = z.object({
  initialContext: InitialEnrichmentContext,
  initialOwner: PassOwner,
  pendingBatch: InitialBatchCheckpoint.nullable().catch(null),
})
type ParkedFirstPass = z.infer<typeof ParkedFirstPass>

export const NO_FIRST_PASS = { initialContext: null, initialOwner: null, pendingBatch: null }

export const isOwnedBy = ({ initialOwner }: Pick<EnrichmentState, 'initialOwner'>, owner: PassOwner) =>
  initialOwner?.userId === owner.userId && initialOwner.deviceId === owner.deviceId

export function newFirstPass(initialContext: InitialEnrichmentContext, { userId, deviceId }: PassOwner) {
  return { initialContext, initialOwner: { userId, deviceId }, pendingBatch: null }
}

const readState = async (store: KeyValueStore) =>
  parseJsonAs(EnrichmentState, await store.get(STATE_KEY)) ?? EMPTY_ENRICHMENT_STATE

/** The pace of the identity reads, which goes on where the last start of the application left it. */
export function openIdentityPace({ store, time }: { store: KeyValueStore; time: Pick<Time, 'now' | 'monotonic'> }) {
  const pace = createReadPace()
  const restored = pace.takeTurn(async () => {
    const leftMs = ((await readState(store)).identityCheckpoint?.nextStartAt ?? 0) - time.now()
    pace.nextStartAt = time.monotonic() + Math.min(leftMs, THROTTLED_BACKOFF_MS)
  })
  // Every tick reads the same state, and fails if it is unreadable.
  restored.catch(() => {})
  return pace
}

/** The stored enrichment records as one piece of work sees them: nothing is written once its owner has changed. */
export function openEnrichmentState(store: KeyValueStore, owner: Owner) {
  async function put(key: string, value: unknown) {
    if (owner.owns()) await store.set(key, value === null ? '' : JSON.stringify(value))
  }
  const read = () => readState(store)
  const write = (state: EnrichmentState) => put(STATE_KEY, state)
  const readParked = async () => parseJsonAs(ParkedFirstPass, await store.get(PARKED_KEY))
  const clearParked = () => put(PARKED_KEY, null)

  return {
    read,
    write,
    readParked,
    update: async (changes: Partial<EnrichmentState>) => write({ ...(await read()), ...changes }),
    /** Writes only while this pass is still the stored one. */
    async updatePass(sweepId: string, changes: Partial<EnrichmentState>) {
      const state = await read()
      if (state.initialContext?.sweepId === sweepId) await write({ ...state, ...changes })
    },
    async park(state: EnrichmentState) {
      const { initialContext, initialOwner, pendingBatch = null } = state
      if (!initialContext || !initialOwner) return
      await put(PARKED_KEY, { initialContext, initialOwner, pendingBatch })
      await write({ ...state, ...NO_FIRST_PASS, isRunning: false })
    },
    /** Another owner's pass is discarded. */
    async takeParked(): Promise<ParkedFirstPass | null> {
      const parked = await readParked()
      if (!parked) return null
      await clearParked()
      if (!isOwnedBy(parked, owner)) return null
      const isOwnBatch = parked.pendingBatch?.context.sweepId === parked.initialContext.sweepId
      return isOwnBatch ? parked : { ...parked, pendingBatch: null }
    },
    async shiftPriorityQueue(): Promise<string | undefined> {
      const [head, ...rest] = coercePersistedPriorityQueue(
        parseJsonAs(z.unknown(), await store.get(PRIORITY_QUEUE_KEY)),
      )
      if (head) await put(PRIORITY_QUEUE_KEY, rest)
      return head
    },
    readCompanies: async () =>
      parseJsonAs(CompanyEnrichmentState, await store.get(COMPANY_STATE_KEY)) ?? EMPTY_COMPANY_ENRICHMENT_STATE,
    writeCompanies: (state: CompanyEnrichmentState) => put(COMPANY_STATE_KEY, state),
  }
}
