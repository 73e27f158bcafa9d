/*
 * Clears a cookie, a local storage entry and session storage keys in separate steps, so that one
 * that throws does not keep the next from running.
 */
import { cleanUp, expireCookie } from '../cookies.ts'

const STORAGE_PREFIX = 'ph_'
const OLD_SESSION_KEYS = ['__zenqo_session_started_at', '__zenqo_session_pageviews']

/** The client keeps nothing now; this removes what earlier releases left. */
export function clearOldAnalyticsStorage(projectKey: string) {
  const name = `${STORAGE_PREFIX}${projectKey}_posthog`
  cleanUp(
    () => expireCookie(name),
    () => localStorage.removeItem(name),
    () => {
      // `Object.keys` copies the names first, so removing entries during the loop skips none.
      for (const key of Object.keys(sessionStorage)) {
        if (key.startsWith(STORAGE_PREFIX) || OLD_SESSION_KEYS.includes(key)) sessionStorage.removeItem(key)
      }
    },
  )
}
