import type { Stop } from '@zenqo/contracts/time.ts'
import { closePreopenedEngine } from '@zenqo/local-db/engine/opening/preopen.ts'
import { closeLocalDbForSessionTeardown } from '@zenqo/local-db/window/departure/close-for-session-end.ts'
import { broadcastSessionEnded } from '../../session/ending/ask-other-windows.ts'
import { departureFences } from '../../session/ending/departure-fence.ts'
import { ADMISSION_KEY } from '../../session/admission-key.ts'
import { RECHECK_ADMISSION_EVENT } from '../../session/admission-recheck.ts'
import { subscribeSessionAuth } from '../../session/identity/auth-client.ts'
import {
  clearLocalSessionCredential,
  DESKTOP_AUTH_STORAGE_KEY,
  readCurrentSessionIdentity,
} from '../../session/identity/current-session.ts'
import {
  ADMISSION_CHANGED_EVENT,
  forgetSavedAdmission,
  readSavedAdmission,
  rejectedSession,
  rejectSavedAdmission,
} from '../../session/saved-admission.ts'
import { createAdmissionController } from './admission-controller.ts'
import type { ShellAdmissionState } from '../../session/admission-state.ts'
import { fetchDesktopContext } from '../../session/fetch-desktop-context.ts'
import { hasSavedDatabase } from './has-saved-database.ts'

const RECHECK_INTERVAL_MS = 60_000

export interface AdmissionWatch {
  /** Resolves once the server was asked again. */
  refresh(): Promise<void>
  stop: Stop
}

/** Publishes whether this window may show the dashboard, now and whenever that changes, in whichever window. */
export function watchAdmission(publish: (state: ShellAdmissionState) => void): AdmissionWatch {
  const controller = createAdmissionController({
    readIdentity: readCurrentSessionIdentity,
    readSaved: readSavedAdmission,
    rejectedSession,
    hasDatabase: hasSavedDatabase,
    resolve: fetchDesktopContext,
    publish(state) {
      if (state.kind !== 'admitted' && state.kind !== 'checking') void closePreopenedEngine()
      publish(state)
    },
    reject(identity, reason) {
      closeDatabase()
      if (reason === 'onboarding') return forgetSavedAdmission()
      rejectSavedAdmission(identity?.sessionId)
      // Another window may have just signed in, and this one's storage not know it yet.
      if (!identity) return
      void clearLocalSessionCredential()
      // During a sign-out, the window that began it tells the others, and must stay to clean up.
      if (!departureFences.isHeld()) void broadcastSessionEnded(identity)
    },
  })
  const lifetime = new AbortController()
  const { signal } = lifetime

  const check = () => void controller.refresh()
  const checkWhileSeen = () => document.visibilityState === 'visible' && check()
  const followSavedAdmission = () => readSavedAdmission() === null && controller.invalidate()

  window.addEventListener(ADMISSION_CHANGED_EVENT, followSavedAdmission, { signal })
  // A storage that was cleared as a whole names no key.
  window.addEventListener(
    'storage',
    ({ key }) => {
      if (key === null || key === ADMISSION_KEY) followSavedAdmission()
      if (key === null || key === DESKTOP_AUTH_STORAGE_KEY) check()
    },
    { signal },
  )
  window.addEventListener(RECHECK_ADMISSION_EVENT, check, { signal })
  window.addEventListener('online', checkWhileSeen, { signal })
  window.addEventListener('focus', checkWhileSeen, { signal })
  const timer = setInterval(checkWhileSeen, RECHECK_INTERVAL_MS)

  const unsubscribe = subscribeSessionAuth(event => {
    if (event === 'SIGNED_OUT') {
      controller.invalidate()
      closeDatabase()
      rejectSavedAdmission()
    }
    // The client is still at work on the event, and would make the check wait for it.
    if (event === 'SIGNED_IN' || event === 'TOKEN_REFRESHED') queueMicrotask(check)
  })

  check()
  return {
    refresh: controller.refresh,
    stop() {
      controller.dispose()
      lifetime.abort()
      clearInterval(timer)
      unsubscribe()
    },
  }
}

const closeDatabase = () => void closeLocalDbForSessionTeardown().catch(() => {})
