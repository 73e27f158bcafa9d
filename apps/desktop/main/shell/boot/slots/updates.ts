import type { UpdatePhase } from '@zenqo/contracts/desktop/update-state.ts'
import type { Stop } from '@zenqo/contracts/time.ts'

// Where updates go. Without them this version stays.

export interface UpdateSnapshot {
  phase: UpdatePhase
  version: string | null
}

export interface Updates {
  snapshot(): UpdateSnapshot
  /** Calls the listener at once, and after every change. */
  subscribe(listener: (snapshot: UpdateSnapshot) => void): Stop
  /** Looks for a release, at most once in five minutes unless `force` is set. */
  checkNow(force?: boolean): boolean
  installNow(): boolean
}

const IDLE_UPDATE: UpdateSnapshot = { phase: 'idle', version: null }

export function createUpdater(): Updates {
  return {
    snapshot: () => IDLE_UPDATE,
    subscribe(listener) {
      listener(IDLE_UPDATE)
      return () => {}
    },
    checkNow: () => false,
    installNow: () => false,
  }
}

export interface UpdateInstallCoordinator {
  /** Shuts the services down and installs. False when no update is ready or the system refuses. */
  requestUpdateInstall(): Promise<boolean>
  handleBeforeQuit(event: { preventDefault(): void }): void
}

export const createUpdateInstallCoordinator: (deps: {
  shutdown(): Promise<unknown>
}) => UpdateInstallCoordinator = () => ({ requestUpdateInstall: async () => false, handleBeforeQuit() {} })

/** The route that the window showed before it was closed for an update; null when there is none to open again. */
export const takeRelaunchRoute = (): string | null => null
