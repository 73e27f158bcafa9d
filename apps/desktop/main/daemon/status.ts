import type {
  CheckpointReason,
  DaemonState,
  DaemonStatusSnapshot,
  LinkedInReadiness,
} from '@zenqo/contracts/desktop/daemon-status.ts'
import type { Stop } from '@zenqo/contracts/time.ts'

/** What the background work is doing, for the menu bar and the page. */
export interface DaemonStatus {
  get(): DaemonStatusSnapshot
  /** Calls the listener at once, and after every change. */
  subscribe(listener: (snapshot: DaemonStatusSnapshot) => void): Stop
  /** `detail` is text for the user. */
  setState(state: DaemonState, detail?: string): void
  /** A network sweep has completed, at `at` in milliseconds since the Unix epoch. */
  recordSync(count: number, at: number): void
  setCaptureArmed(armed: boolean): void
  setLinkedInReadiness(readiness: LinkedInReadiness): void
  /** Takes what the last start left, but for what this one knows better. */
  hydrate(stored: { lastSyncAt?: number | null; everConnected?: boolean }): void
  setEverConnected(): void
  /** Drops what is only true of the user so far. */
  forgetUser(): void
  settleSessionCheck(): void
  setCheckpoint(reason: CheckpointReason | null): void
  setAccountConnection(next: DaemonStatusSnapshot['accountConnection']): void
}

export function createStatus(): DaemonStatus {
  let snapshot: DaemonStatusSnapshot = {
    state: 'connecting',
    detail: 'starting…',
    lastSyncAt: null,
    lastSyncCount: null,
    linkedinSessionReady: 'unknown',
    captureArmed: false,
    hydrated: false,
    everConnected: false,
    sessionCheck: 'checking',
    checkpointReason: null,
    accountConnection: 'ok',
  }
  const listeners = new Set<(snapshot: DaemonStatusSnapshot) => void>()

  const change = (changes: Partial<DaemonStatusSnapshot>) => {
    snapshot = { ...snapshot, ...changes }
    for (const listener of listeners) listener(snapshot)
  }
  /** Notifies no listener when nothing changes. */
  const set = (changes: Partial<DaemonStatusSnapshot>) => {
    const names = Object.keys(changes) as (keyof DaemonStatusSnapshot)[]
    if (names.some(name => changes[name] !== snapshot[name])) change(changes)
  }

  return {
    get: () => snapshot,
    subscribe(listener) {
      listeners.add(listener)
      listener(snapshot)
      return () => listeners.delete(listener)
    },
    setState: (state, detail = '') => set({ state, detail }),
    recordSync: (lastSyncCount, lastSyncAt) => change({ lastSyncCount, lastSyncAt }),
    setCaptureArmed: captureArmed => set({ captureArmed }),
    setLinkedInReadiness: linkedinSessionReady => set({ linkedinSessionReady }),
    hydrate: ({ lastSyncAt = null, everConnected = false }) =>
      set({
        hydrated: true,
        lastSyncAt: snapshot.lastSyncAt ?? lastSyncAt,
        everConnected: snapshot.everConnected || everConnected,
      }),
    setEverConnected: () => set({ everConnected: true }),
    forgetUser: () => set({ lastSyncAt: null, lastSyncCount: null, everConnected: false, captureArmed: false }),
    settleSessionCheck: () => set({ sessionCheck: 'settled' }),
    setCheckpoint: checkpointReason => set({ checkpointReason }),
    setAccountConnection: accountConnection => set({ accountConnection }),
  }
}

/** Shows a state for a while. `restore` brings the one before it back, unless someone else has spoken since. */
export function ownStatus(status: DaemonStatus, state: DaemonState, detail: string): { restore(): void } {
  const prior = status.get()
  status.setState(state, detail)
  return {
    restore() {
      const now = status.get()
      const isOurs = now.state === state && now.detail === detail
      const isUntouched =
        now.checkpointReason === prior.checkpointReason && now.accountConnection === prior.accountConnection
      if (isOurs && isUntouched) status.setState(prior.state, prior.detail)
    },
  }
}
