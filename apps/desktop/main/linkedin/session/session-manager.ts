import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { ok, type Result } from '@zenqo/contracts/result.ts'
import type { KeyValueStore } from '../../shell/storage/key-value-store.ts'
import { createSerialQueue } from '../serial-queue.ts'
import type { MemberProbe } from './member-probe.ts'
import type { CredentialFailure, LinkedInCredentials, LinkedInSessionPort } from './session-port.ts'
import {
  INITIAL_STATE,
  LinkedInSessionState,
  probeEvent,
  reduce,
  type SessionEvent,
  transitionedToExpired,
} from './session-state.ts'

export const SESSION_STATE_KEY = 'linkedin-engine:session-state'

type ConnectEvidence = 'verified' | 'expired' | 'no-session' | 'inconclusive'

/** Keeps the session's state over restarts. The latest connect or disconnect wins over one that is still under way. */
export interface SessionManager {
  hydrate(): Promise<LinkedInSessionState>
  getState(): LinkedInSessionState
  connectWithEvidence(): Promise<{ state: LinkedInSessionState; evidence: ConnectEvidence }>
  connect(): Promise<LinkedInSessionState>
  withSession<Value>(
    operation: (credentials: LinkedInCredentials) => Promise<Value>,
  ): Promise<Result<Value, CredentialFailure>>
  disconnect(): Promise<void>
}

export function createSessionManager(deps: {
  session: LinkedInSessionPort
  storage: { persistent: KeyValueStore }
  probe: MemberProbe
  now(): number
}): SessionManager {
  const { session } = deps
  const store = deps.storage.persistent
  const enqueue = createSerialQueue()
  let state = INITIAL_STATE
  let generation = 0

  /** Resolves with false when a newer attempt has begun. */
  function commit(event: SessionEvent, attempt: number): Promise<boolean> {
    const next = reduce(state, event)
    return enqueue(async () => {
      if (attempt !== generation) return false
      const previous = state
      state = next
      await store.set(SESSION_STATE_KEY, JSON.stringify(next))
      if (transitionedToExpired(previous, next)) session.requestReauth('expired')
      return true
    })
  }

  async function gatherEvidence(attempt: number): Promise<ConnectEvidence> {
    const credentials = await session.readCredentials()
    if (attempt !== generation) return 'inconclusive'
    if (!credentials.ok) {
      if (credentials.error.kind !== 'no-session') return 'inconclusive'
      await commit({ type: 'creds-absent' }, attempt)
      return 'no-session'
    }
    if (!(await commit({ type: 'connect-requested' }, attempt))) return 'inconclusive'
    const result = await deps.probe.probe()
    if (!(await commit(probeEvent(result, deps.now()), attempt))) return 'inconclusive'
    if (result.kind === 'member') return 'verified'
    return result.kind === 'expired' ? 'expired' : 'inconclusive'
  }

  async function connectWithEvidence() {
    const evidence = await gatherEvidence(++generation)
    return { state, evidence }
  }

  return {
    connectWithEvidence,
    getState: () => state,
    connect: async () => (await connectWithEvidence()).state,
    async disconnect() {
      await commit({ type: 'disconnect' }, ++generation)
    },
    async hydrate() {
      const startedIn = generation
      const stored = parseJsonAs(LinkedInSessionState, await store.get(SESSION_STATE_KEY)) ?? INITIAL_STATE
      return enqueue(async () => {
        if (startedIn === generation) state = stored
        return state
      })
    },
    async withSession(operation) {
      const credentials = await session.readCredentials()
      return credentials.ok ? ok(await operation(credentials.data)) : credentials
    },
  }
}
