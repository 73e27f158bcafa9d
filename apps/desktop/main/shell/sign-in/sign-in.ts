import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { CH } from '@zenqo/contracts/desktop/channels.ts'
import type { AuthRejectionDelivery, LoginProvider } from '@zenqo/contracts/desktop/sign-in.ts'
import { NATIVE_OAUTH_PROVIDERS } from '@zenqo/contracts/onboarding/providers.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { z } from 'zod'
import type { DesktopShell, ShellWindow } from '../../../platform/desktop-shell.ts'
import { answerAppPage } from '../channels/app-page.ts'
import type { Devlog } from '../development-log.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'
import type { MainWindow } from '../window/main-window.ts'
import type { DeepLink } from './deep-link.ts'
import { createLoginAttempt } from './login-attempt.ts'
import { createOauthAttemptLedger, type OauthAttempts } from './oauth-attempts.ts'
import { createPendingHandoff } from './pending-handoff.ts'

/** Receives the results of what the user did in the browser, and keeps each until the app page acknowledges it. */
export interface SignIn {
  readonly oauthAttempts: OauthAttempts
  /** Brings the page forward, and has it get a new device credential. */
  requestReprovision(): void
  receiveSession(link: LinkOf<'session'>): Promise<void>
  receiveRefusal(link: LinkOf<'refusal'>): void
  receiveProviderResult(link: LinkOf<'oauth'>): void
  /** The device has a new credential, or none: forgets what was under way in the browser, perhaps for another user. */
  credentialChanged(): void
}
type LinkOf<Kind extends DeepLink['kind']> = Extract<DeepLink, { kind: Kind }>

const PulledProviders = z.array(z.enum(NATIVE_OAUTH_PROVIDERS)).min(1).max(NATIVE_OAUTH_PROVIDERS.length)

export interface SignInDeps {
  shell: DesktopShell
  mainWindow: MainWindow
  store: KeyValueStore
  time: Time
  devlog: Devlog
  /** Whether the server refuses this device's credential. */
  isCredentialRefused(): boolean
}

export function createSignIn({ shell, mainWindow, store, time, devlog, isCredentialRefused }: SignInDeps): SignIn {
  const { messages, system, process } = shell
  const login = createLoginAttempt(store)
  const oauthAttempts = createOauthAttemptLedger()
  const pending = createPendingHandoff()
  /** Whether the window was opened for a new credential, and its page doesn't listen yet. */
  let isReprovisionPending = false
  /** The last window whose page has listened. */
  let knownWindow: ShellWindow | null = null
  const comeForward = () => {
    mainWindow.show()
    process.takeFocus()
  }
  function deliverRefusal(refusal: Omit<AuthRejectionDelivery, 'deliveryId'>) {
    const delivery = pending.refusal.retain(refusal, time.now())
    comeForward()
    mainWindow.send(CH.AUTH_REJECTED, delivery)
  }

  async function openLogin(provider: LoginProvider): Promise<string | null> {
    const attemptId = await login.begin(time.now())
    const query = new URLSearchParams({ provider, client: 'desktop', attemptId })
    try {
      await system.openExternal(`${API_ORIGIN}/auth/authorize?${query}`)
      return attemptId
    } catch {
      await login.clear()
      return null
    }
  }

  answerAppPage(messages, CH.AUTH_OPEN_LOGIN, provider => openLogin(provider === 'azure' ? 'azure' : 'google'))
  answerAppPage(messages, CH.AUTH_ATTEMPT_CURRENT, () => login.currentId())
  answerAppPage(messages, CH.AUTH_REJECTION_PULL, () => pending.refusal.peek(time.now()))
  answerAppPage(messages, CH.AUTH_REJECTION_ACK, id => pending.refusal.ack(String(id)))
  answerAppPage(messages, CH.AUTH_NONCE_PULL, () => {
    const delivery = pending.nonce.peek(time.now())
    // With a new window the user is back, perhaps after days in which nothing could sync. A mere reload of the page
    // asks for no further sign-in.
    const isRefusedInNewWindow = knownWindow !== mainWindow.current && isCredentialRefused()
    const needsCredential = isReprovisionPending || isRefusedInNewWindow
    // The page pulls once it listens. If it gets a session now, that renews the credential.
    if (!delivery && needsCredential) mainWindow.send(CH.REPROVISION_NEEDED, undefined)
    isReprovisionPending = false
    knownWindow = mainWindow.current
    return delivery
  })
  answerAppPage(messages, CH.AUTH_NONCE_ACK, id => pending.nonce.ack(String(id)))
  answerAppPage(messages, CH.OAUTH_CALLBACK_PULL, providers => {
    const wanted = PulledProviders.safeParse(providers).data
    return wanted ? pending.oauth.peek(wanted, time.now()) : []
  })
  answerAppPage(messages, CH.OAUTH_CALLBACK_ACK, id => {
    const callback = pending.oauth.ack(String(id))
    return callback !== null && oauthAttempts.acknowledge(callback.provider, callback.attemptId)
  })

  return {
    oauthAttempts,
    requestReprovision() {
      if (mainWindow.current) mainWindow.send(CH.REPROVISION_NEEDED, undefined)
      else isReprovisionPending = true
      mainWindow.show()
    },
    async receiveSession({ nonce }) {
      const verdict = await login.acceptSession(time.now())
      // The user took too long in the browser, and has to be told.
      if (verdict === 'expired') return deliverRefusal({ reason: 'error', attemptId: login.currentId() })
      mainWindow.show()
      if (verdict === 'unknown') return devlog('[signin] dropped a session that no login of this computer asked for')
      mainWindow.send(CH.AUTH_SET_SESSION, pending.nonce.retain({ nonce }, time.now()))
    },
    receiveRefusal({ reason, attemptId }) {
      if (!login.refuse(time.now(), attemptId)) return devlog('[signin] dropped a refusal: no-attempt-in-flight')
      deliverRefusal({ reason, attemptId })
    },
    receiveProviderResult({ provider, ...outcome }) {
      // Also without an attempt: the link may have started the application, which has forgotten it.
      comeForward()
      const attempt = oauthAttempts.claimCallback(provider, time.now())
      if (!attempt) return devlog(`[signin] dropped a result of ${provider}: no attempt in flight`)
      const { attemptId } = attempt
      const delivery = pending.oauth.retain({ ...outcome, provider, attemptId }, time.now())
      if (delivery) mainWindow.send(CH.MAILBOX_CONNECTED, delivery)
    },
    credentialChanged() {
      isReprovisionPending = false
      login.clear().catch(error => devlog(`[signin] the login is not forgotten: ${error}`))
      oauthAttempts.reset()
      pending.oauth.clear()
    },
  }
}
