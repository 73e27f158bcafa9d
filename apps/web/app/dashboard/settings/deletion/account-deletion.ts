import type { SessionIdentity } from '@zenqo/contracts/session/session-identity.ts'
import type { ZenqoDesktop } from '@zenqo/contracts/desktop-bridge.ts'
import { errorField, isRefusal } from '@zenqo/hooks/server/server-error.ts'
import type { LocalSession } from '../store/local-session.ts'
import { createViewState, type StoreContext } from '../store/view-store.ts'

const DELETE_PATH = '/api/auth/delete-account'
/** Much data takes a while. Given up early, the local copy would outlive the account. */
const DELETE_TIMEOUT_MS = 300_000

const COPY = {
  signInChanged: 'Your sign-in changed. Reopen Settings before deleting your account.',
  sharedWorkspace: 'Transfer ownership of your shared workspace before deleting your account.',
  unconfirmed: 'Couldn’t confirm account deletion. Check your connection and try again.',
  unverified: 'Couldn’t verify your sign-in. Try again.',
}

export interface DeletionOptions {
  email: string
  session: Pick<LocalSession, 'readIdentity' | 'hasEnded' | 'whileLeaving' | 'tearDown' | 'leave'>
  host: Pick<ZenqoDesktop, 'openLogin'> | undefined
  showError(message: string): void
}

const normalize = (email: string) => email.trim().toLowerCase()

export function createAccountDeletion({ scope, call }: StoreContext, options: DeletionOptions) {
  const { email, session, host, showError } = options
  const { update, ...store } = createViewState({ confirmEmail: '', open: false, busy: false, reauthenticate: false })
  const isMatched = () => normalize(store.getState().confirmEmail) === normalize(email)

  /** Ignores the view's lifetime: the teardown's first step unmounts the dashboard, and the rest must still run. */
  async function confirm() {
    const { busy } = store.getState()
    if (busy || !isMatched()) return
    const identity = session.readIdentity()
    if (identity?.userId !== scope.userId) return showError(COPY.signInChanged)
    update({ busy: true, reauthenticate: false })
    await session.whileLeaving(identity, () => deleteAccount(identity), 'requested')
  }

  async function deleteAccount(identity: SessionIdentity) {
    let isConfirmed = true
    try {
      await call(DELETE_PATH, {
        timeoutMs: DELETE_TIMEOUT_MS,
        headers: { 'x-zenqo-expected-session-id': identity.sessionId },
        body: { confirmation: 'DELETE', email: store.getState().confirmEmail.trim() },
      })
    } catch (error) {
      // Perhaps only the answer was lost. The session may also have ended by itself, so unsent changes stay.
      isConfirmed = false
      if (isRefusal(error) || !(await session.hasEnded())) return handleRefusal(errorField(error, 'error'))
    }
    const tearDown = () => session.tearDown(identity, { discardUnsentChanges: isConfirmed })
    const cleanup = await session
      .whileLeaving(identity, tearDown, isConfirmed ? 'confirmed' : undefined)
      .catch(() => 'preserved' as const)
    if (cleanup !== 'superseded') session.leave(cleanup)
  }

  function handleRefusal(code: string | null) {
    if (code === 'reauthentication_required') return update({ busy: false, open: false, reauthenticate: true })
    update({ busy: false })
    showError(code === 'shared_workspace' ? COPY.sharedWorkspace : COPY.unconfirmed)
  }

  async function signInAgain(provider: 'google' | 'azure') {
    update({ busy: true })
    const opened = await host?.openLogin(provider).catch(() => null)
    if (!opened) showError(COPY.unverified)
    update({ busy: false })
  }

  return {
    ...store,
    isMatched,
    confirm,
    signInAgain,
    setConfirmEmail: (confirmEmail: string) => update({ confirmEmail }),
    setOpen: (open: boolean) => update({ open }),
  }
}
