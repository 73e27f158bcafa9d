import type { Stop, Time } from '@zenqo/contracts/time.ts'
import type { ShellProcess, ShellUpdater } from '../../../platform/desktop-shell.ts'
import { IDLE_UPDATE, reduceUpdate, type UpdateEvent, type UpdateSnapshot } from './update-snapshot.ts'

export interface Updates {
  snapshot(): UpdateSnapshot
  /** Calls the listener at once, and after every change. */
  subscribe(listener: (snapshot: UpdateSnapshot) => void): Stop
  /** Looks for a newer version, at most once in five minutes unless `force` is set. True when a check has started. */
  checkNow(force?: boolean): boolean
  /** Quits and installs the version that is ready. False without one; throws when the system refuses. */
  installNow(): boolean
}

const CHECK_INTERVAL_MS = 4 * 60 * 60_000
const CHECK_THROTTLE_MS = 5 * 60_000

/** Keeps a packaged application up to date in the background. A development build stays as it is. */
export function createUpdater({
  shell: { process, updater },
  time,
}: {
  shell: { process: Pick<ShellProcess, 'isPackaged'>; updater: ShellUpdater }
  time: Time
}): Updates {
  let current = IDLE_UPDATE
  const listeners = new Set<(snapshot: UpdateSnapshot) => void>()
  let isChecking = false
  let lastCheckAt = -Infinity

  const emit = (event: UpdateEvent) => {
    const next = reduceUpdate(current, event)
    if (next === current) return
    current = next
    for (const listener of listeners) listener(next)
  }
  /** Settles once the download that the check may have begun is over. */
  const check = async () => {
    try {
      await updater.check()
    } catch {
      emit({ kind: 'error' })
    }
    isChecking = false
  }
  const checkNow = (force = false) => {
    if (!process.isPackaged || isChecking || current.phase === 'downloading' || current.phase === 'ready') return false
    // The clock may have been set back since.
    if (!force && Math.abs(time.now() - lastCheckAt) < CHECK_THROTTLE_MS) return false
    lastCheckAt = time.now()
    isChecking = true
    emit({ kind: 'checking' })
    void check()
    return true
  }

  if (process.isPackaged) {
    updater.onEvent(emit)
    checkNow()
    time.every(CHECK_INTERVAL_MS, checkNow)
  }

  return {
    snapshot: () => current,
    subscribe(listener) {
      listeners.add(listener)
      listener(current)
      return () => listeners.delete(listener)
    },
    checkNow,
    installNow() {
      if (current.phase !== 'ready') return false
      updater.quitAndInstall()
      return true
    },
  }
}
