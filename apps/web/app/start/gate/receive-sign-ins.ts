import type { AuthRejectionDelivery } from '@zenqo/contracts/desktop/sign-in.ts'
import { type Stop, systemTime } from '@zenqo/contracts/time.ts'
import { readSession } from '../../session/identity/auth-client.ts'
import { completeSignIn } from '../../session/native/complete-sign-in.ts'
import { createCredentialRepairFlow, type CredentialRepairFlow } from '../../session/native/credential-repair-flow.ts'
import {
  provisionAbsentDeviceCredentialFromSession,
  repairDeviceCredentialFromNonce,
  resolveNativeAuthProvider,
} from '../../session/native/repair-credential.ts'
import { onSignInNonce } from '../../session/native/sign-in-nonce.ts'
import type { PageHost } from '../page-host.ts'

/** The menu bar goes on asking for a sign-in, and only that account's counts. */
async function explainOtherAccount() {
  const [session, { toast }] = await Promise.all([readSession().catch(() => null), import('sonner')])
  const account = session?.user.email ?? 'the account that is open here'
  const message = `You chose another account. Sign in as ${account}.`
  toast.error(message, { duration: Infinity, cancel: { label: 'Close', onClick() {} } })
}

export interface SignInReceiver {
  /** Resolves once it is known: the user whose dashboard this window shows, or null while it shows a sign-in. */
  signedInUser(): Promise<string | null>
  /** Shows the user that a first sign-in is on its way, and how it went. */
  duringFirstSignIn(work: Promise<void>): Promise<void>
  /** The sign-in that the user waits for was refused. */
  onRefused(refusal: AuthRejectionDelivery): void
}

/** Takes what the host brings back from the system's browser, and what the phone sign-in ends with. */
export function receiveSignIns(
  host: PageHost,
  { signedInUser, duringFirstSignIn, onRefused }: SignInReceiver,
): { flow: CredentialRepairFlow; stop: Stop } {
  const flow = createCredentialRepairFlow({
    host,
    signedInUser,
    completeFirstSignIn: nonce => duringFirstSignIn(completeSignIn(host, nonce)),
    provisionAbsent: userId => provisionAbsentDeviceCredentialFromSession(host, userId),
    repairFromNonce: repair => repairDeviceCredentialFromNonce(host, repair),
    onOtherAccount: () => void explainOtherAccount(),
    resolveProvider: resolveNativeAuthProvider,
    time: systemTime,
    log: message => console.error(message),
  })

  async function route(refusal: AuthRejectionDelivery | null) {
    if (!refusal || (await flow.consumeRejectionIfAuthenticated(refusal))) return
    // One of an earlier attempt is no news.
    if (refusal.attemptId === (await host.getAuthAttemptId())) onRefused(refusal)
    else await host.ackAuthRejection(refusal.deliveryId)
  }
  const routeSafely = (refusal: Promise<AuthRejectionDelivery | null>) =>
    void refusal.then(route).catch(error => console.error('[auth] rejection routing failed', error))

  const stops = [
    host.onAuthRejected((reason, deliveryId, attemptId) =>
      routeSafely(Promise.resolve({ reason, deliveryId, attemptId })),
    ),
    host.onSetSession(flow.receiveNonce),
    onSignInNonce(flow.receiveNonce),
    host.onReprovisionNeeded(flow.requestServerReauthentication),
  ]
  // Deliveries that arrived while no page was listening.
  routeSafely(host.pullAuthRejection())
  host.pullAuthNonce().then(
    delivery => delivery && flow.receiveNonce(delivery.nonce, delivery.deliveryId),
    error => console.error('[auth] the pending sign-in could not be read', error),
  )
  return {
    flow,
    stop() {
      flow.dispose()
      for (const stop of stops) stop()
    },
  }
}
