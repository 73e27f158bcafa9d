import {
  securityRevocationSchema,
  securitySnapshotSchema,
  type SecuritySnapshot,
} from '@zenqo/contracts/settings/security.ts'
import { isRefusal, ServerError } from '@zenqo/hooks/server/server-error.ts'
import { REFUSED_ELSEWHERE } from '../../../session/ending/prepare-departure.ts'
import type { LocalSession } from '../store/local-session.ts'
import { createViewState, supersedingSignals, type StoreContext } from '../store/view-store.ts'

const SECURITY_PATH = '/api/settings/security'
const READ_TIMEOUT_MS = 20_000
const REVOKE_TIMEOUT_MS = 25_000

const COPY = {
  readFailed: 'Security could not be refreshed. Try again.',
  refused: 'Sign-out could not be confirmed. Refresh the list and try again.',
  unconfirmed: 'The change could not be confirmed. Check your connection and try again.',
}

interface SecurityState {
  snapshot: SecuritySnapshot | null
  error: string | null
  busy: boolean
}

export function createSecuritySessions(
  { scope: { userId, workspaceId }, call, lifetime }: StoreContext,
  session: Pick<LocalSession, 'hasEnded' | 'prepareDeparture' | 'whileLeaving' | 'tearDown' | 'leave'>,
) {
  const { update, ...store } = createViewState<SecurityState>({ snapshot: null, error: null, busy: false })
  const nextSignal = supersedingSignals(lifetime)
  const schema = securitySnapshotSchema.refine(read => read.userId === userId && read.workspaceId === workspaceId)

  async function load() {
    const signal = nextSignal()
    const snapshot = await call(SECURITY_PATH, { signal, schema, timeoutMs: READ_TIMEOUT_MS }).catch(() => null)
    if (!signal.aborted) update(snapshot ? { snapshot, error: null } : { error: COPY.readFailed })
  }

  /** Not tied to the view's lifetime: once the own session has ended on the server, the teardown must follow. */
  const endOnServer = (sessionId: string, ownId: string) =>
    call(`${SECURITY_PATH}/sessions`, {
      body: { sessionId },
      headers: { 'x-zenqo-expected-session-id': ownId },
      timeoutMs: REVOKE_TIMEOUT_MS,
      schema: securityRevocationSchema.refine(
        ended => ended.userId === userId && ended.sessionId === sessionId && ended.current === (sessionId === ownId),
      ),
    })

  async function endOwnSession(sessionId: string) {
    const departure = await session.prepareDeparture({ userId, sessionId })
    if (departure === 'refused-elsewhere') return update({ error: REFUSED_ELSEWHERE })
    if (departure === 'refused') return update({ error: COPY.refused })
    let isLeaving = false
    try {
      if (lifetime.aborted) return
      const cleanup = await session.whileLeaving({ userId, sessionId }, async () => {
        await endOnServer(sessionId, sessionId).catch(async error => {
          // Perhaps only the answer was lost.
          if (isRefusal(error) || !(await session.hasEnded())) throw error
        })
        return session.tearDown({ userId, sessionId })
      })
      if (cleanup === 'superseded') return
      isLeaving = true
      session.leave(cleanup)
    } finally {
      if (!isLeaving) departure.cancel()
    }
  }

  async function endOtherSession(sessionId: string, ownId: string, onRevoked: () => void) {
    try {
      await endOnServer(sessionId, ownId)
    } catch (error) {
      await load()
      // Perhaps only the answer was lost.
      if (store.getState().snapshot?.sessions.some(({ id }) => id === sessionId)) throw error
      return onRevoked()
    }
    onRevoked()
    await load()
  }

  /** `onRevoked` runs after another session than this window's was signed out. */
  async function revoke(sessionId: string, onRevoked: () => void) {
    const { snapshot, busy } = store.getState()
    if (!snapshot || busy) return
    update({ busy: true, error: null })
    try {
      if (sessionId === snapshot.sessionId) return await endOwnSession(sessionId)
      await endOtherSession(sessionId, snapshot.sessionId, onRevoked)
    } catch (error) {
      const wasAnswered = isRefusal(error) || (error instanceof ServerError && error.body !== null)
      update({ error: wasAnswered ? COPY.refused : COPY.unconfirmed })
    } finally {
      update({ busy: false })
    }
  }

  return { ...store, load, revoke }
}
