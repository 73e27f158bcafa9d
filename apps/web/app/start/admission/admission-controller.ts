import { sameIdentity, type SessionIdentity } from '@zenqo/contracts/session/session-identity.ts'
import { localDbName } from '@zenqo/local-db/mirror/local-db-name.ts'
import type { SavedAdmission } from '../../session/saved-admission.ts'
import type { Resolution, ShellAdmissionState } from '../../session/admission-state.ts'

export interface AdmissionControllerDeps {
  readIdentity(): SessionIdentity | null
  readSaved(): SavedAdmission | null
  /** Id of the last session that was rejected. */
  rejectedSession(): string | null
  /** Whether this computer has the local database of that name. */
  hasDatabase(name: string): Promise<boolean>
  /** Asks the server. */
  resolve(signal: AbortSignal): Promise<Resolution>
  publish(state: ShellAdmissionState): void
  /** The server has ended the session, or doesn't admit it yet. */
  reject(identity: SessionIdentity | null, reason: 'rejected' | 'onboarding'): void
}

export interface AdmissionController {
  /** Checks again, and resolves when that is done or another check has taken its place. */
  refresh(): Promise<void>
  /** Nobody is admitted any more. */
  invalidate(): void
  dispose(): void
}

/**
 * Decides whether the window may show the dashboard. A saved admission opens it at once; the server is asked in every
 * case, and while it can't be reached an open dashboard stays.
 */
export function createAdmissionController(deps: AdmissionControllerDeps): AdmissionController {
  let state: ShellAdmissionState = { kind: 'checking' }
  let running = new AbortController()
  let latest = Promise.resolve()
  let isDisposed = false

  function publish(next: ShellAdmissionState) {
    state = next
    deps.publish(next)
  }

  async function refresh(): Promise<void> {
    if (isDisposed) return
    latest = check()
    let awaited: Promise<void>
    do {
      awaited = latest
      await awaited
    } while (awaited !== latest)
  }

  async function check(): Promise<void> {
    running.abort()
    running = new AbortController()
    const { signal } = running

    const identity = deps.readIdentity()
    const isRejected = () => identity !== null && deps.rejectedSession() === identity.sessionId
    if (isRejected()) return publish({ kind: 'rejected' })
    if (state.kind === 'admitted' && !sameIdentity(state.context, identity)) publish({ kind: 'checking' })

    const saved = savedFor(identity, deps.readSaved())
    if (saved && (await deps.hasDatabase(saved.databaseName)) && !signal.aborted && state.kind !== 'admitted') {
      publish({ kind: 'admitted', context: saved.context, saved, verified: false })
    }
    if (signal.aborted) return
    const resolution = await deps.resolve(signal).catch(() => ({ kind: 'unavailable' }) as const)
    if (signal.aborted) return

    const present = deps.readIdentity()
    if (!sameIdentity(identity, present) && (identity || present)) return check()
    if (isRejected()) return publish({ kind: 'rejected' })
    settle(resolution, identity)
  }

  function settle(resolution: Resolution, identity: SessionIdentity | null) {
    const isOfOtherSession = 'context' in resolution && !sameIdentity(resolution.context, identity)
    if (isOfOtherSession || resolution.kind === 'unavailable') {
      if (state.kind !== 'admitted') publish({ kind: 'unavailable' })
    } else if (resolution.kind === 'active') {
      const { context } = resolution
      publish({ kind: 'admitted', context, saved: savedFor(context, deps.readSaved()), verified: true })
    } else {
      deps.reject(identity, resolution.kind)
      publish(resolution)
    }
  }

  return {
    refresh,
    invalidate() {
      running.abort()
      if (!isDisposed) publish({ kind: 'rejected' })
    },
    dispose() {
      isDisposed = true
      running.abort()
    },
  }
}

/** A saved admission counts for the same session alone, with the database that this release opens. */
function savedFor(identity: SessionIdentity | null, saved: SavedAdmission | null): SavedAdmission | null {
  if (!identity || !saved || !sameIdentity(saved.context, identity)) return null
  return saved.databaseName === localDbName(identity.userId) ? saved : null
}
