import { EXTENSION_STORE } from '@zenqo/contracts/deployment.ts'
import { handshake } from '@zenqo/contracts/extension-handshake.ts'
import { createObservable } from '@zenqo/contracts/observable.ts'
import type { Stop, Time } from '@zenqo/contracts/time.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { onExtensionEvent, sendToExtension } from '../../../extension/events.ts'
import { isExtensionPresentNow } from '../../../extension/presence.ts'
import { succeeded } from '../store/succeeded.ts'
import {
  clearLinkedInInstallIntent,
  installationIntent,
  pendingLinkedInInstall,
  saveInstallationIntent,
} from './install-intent.ts'
import { EXTENSION_SILENCE_MS } from './readiness.ts'

const SIGN_IN_PATH = '/api/connections/linkedin/signin'
const STORE_URL = `${EXTENSION_STORE.origin}/detail/${handshake.ZENQO_CHROME_EXTENSION_ID}`
const CHECK_INTERVAL_MS = 2000
const SIGN_IN_TIMEOUT_MS = 5 * 60_000
const RECORD_TIMEOUT_MS = 15_000
const INSTALL_INTENT_MS = 10 * 60_000
const MAX_UNAVAILABLE_ANSWERS = 2
const MAX_RELOADS = 3

export type SignInPhase =
  | 'awaiting'
  | 'closed'
  | 'recording'
  | 'missing'
  | 'installing'
  | 'silent'
  | 'unavailable'
  | 'refused'
  | 'record-failed'

interface Attempt {
  requestId: string
  startedAt: number
  stage: 'opening' | 'opened' | 'recording'
  unavailableAnswers: number
  controller: AbortController
}

export interface ExtensionSignInDeps {
  scope: AccountScope
  time: Time
  /** The sign-in window never opened. */
  onSilent(): void
  /** The server has recorded the connection. */
  onRecorded(): void
}

/** Signs in to LinkedIn in a window that the browser extension opens, and records that with the server. */
export function createExtensionSignIn({ scope, time, onSilent, onRecorded }: ExtensionSignInDeps) {
  const phase = createObservable<SignInPhase>('awaiting')
  let attempt: Attempt | null = null

  function closeAttempt(next?: SignInPhase) {
    const closed = attempt
    attempt = null
    closed?.controller.abort()
    if (closed) sendToExtension(handshake.EVENT_CLOSE_LINKEDIN_SIGNIN, { requestId: closed.requestId })
    if (next) phase.setState(next)
  }

  function start() {
    if (!isExtensionPresentNow()) {
      return closeAttempt(pendingLinkedInInstall(scope.userId, time.now()) ? 'installing' : 'missing')
    }
    closeAttempt('awaiting')
    const requestId = crypto.randomUUID()
    const controller = new AbortController()
    attempt = { requestId, startedAt: time.now(), stage: 'opening', unavailableAnswers: 0, controller }
    sendToExtension(handshake.EVENT_OPEN_LINKEDIN_SIGNIN, { requestId })
  }

  function handleWindowState({ requestId, status }: { requestId?: unknown; status?: unknown }) {
    if (!attempt || requestId !== attempt.requestId || attempt.stage === 'recording') return
    if (status === 'closed' || status === 'unavailable') return closeAttempt(status)
    if (status !== 'opened' && status !== 'ready') return
    attempt.stage = 'opened'
    sendToExtension(handshake.EVENT_CHECK_LINKEDIN_AUTH)
  }

  function handleAuthResult({ loggedIn, unavailable }: { loggedIn?: unknown; unavailable?: unknown }) {
    if (attempt?.stage !== 'opened') return
    if (loggedIn === true) return void record(attempt)
    if (!unavailable) return
    attempt.unavailableAnswers += 1
    if (attempt.unavailableAnswers >= MAX_UNAVAILABLE_ANSWERS) closeAttempt('unavailable')
  }

  function tick() {
    if (!attempt || attempt.stage === 'recording') return
    const elapsedMs = time.now() - attempt.startedAt
    if (attempt.stage === 'opening' && elapsedMs >= EXTENSION_SILENCE_MS) {
      closeAttempt('silent')
      onSilent()
    } else if (elapsedMs >= SIGN_IN_TIMEOUT_MS) closeAttempt('refused')
    else if (attempt.stage === 'opened') sendToExtension(handshake.EVENT_CHECK_LINKEDIN_AUTH)
  }

  async function record(own: Attempt) {
    own.stage = 'recording'
    phase.setState('recording')
    sendToExtension(handshake.EVENT_CLOSE_LINKEDIN_SIGNIN, { requestId: own.requestId })
    const { signal } = own.controller
    const isRecorded = await succeeded(
      callServer(SIGN_IN_PATH, { method: 'POST', scope, signal, time, timeoutMs: RECORD_TIMEOUT_MS }),
    )
    if (attempt !== own) return
    if (!isRecorded) return phase.setState('record-failed')
    attempt = null
    clearLinkedInInstallIntent()
    onRecorded()
  }

  function install() {
    const isSaved = saveInstallationIntent({
      userId: scope.userId,
      reloads: 0,
      expiresAt: time.now() + INSTALL_INTENT_MS,
    })
    phase.setState(isSaved ? 'installing' : 'missing')
    window.open(STORE_URL, '_blank', 'noopener,noreferrer')
  }

  /** Back from the store: an extension that was just installed shows only after a reload. */
  function handleFocus() {
    const intent = installationIntent(time.now())
    if (phase.getState() !== 'installing' || isExtensionPresentNow() || intent?.userId !== scope.userId) return
    if (intent.reloads < MAX_RELOADS) {
      saveInstallationIntent({ ...intent, reloads: intent.reloads + 1 })
      return location.reload()
    }
    clearLinkedInInstallIntent()
    phase.setState('missing')
  }

  /** Starts listening, and opens the window unless the extension is already known to be silent. */
  function run(initialSilent: boolean): Stop {
    const stops = [
      onExtensionEvent(handshake.EVENT_LINKEDIN_SIGNIN_STATE, handleWindowState),
      onExtensionEvent(handshake.EVENT_LINKEDIN_AUTH_RESULT, handleAuthResult),
      time.every(CHECK_INTERVAL_MS, tick).cancel,
    ]
    window.addEventListener('focus', handleFocus)
    if (initialSilent && isExtensionPresentNow() && phase.getState() !== 'installing') phase.setState('silent')
    else start()
    return () => {
      for (const stop of stops) stop()
      window.removeEventListener('focus', handleFocus)
      closeAttempt()
    }
  }

  return { subscribe: phase.subscribe, getPhase: phase.getState, run, start, install }
}
