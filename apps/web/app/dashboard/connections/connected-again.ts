import { parseJsonAs } from '@zenqo/contracts/json.ts'
import type { ProviderIdentity } from '@zenqo/contracts/settings/provider-status.ts'
import { useEffect } from 'react'
import { toast } from 'sonner'
import { z } from 'zod'
import { storedText } from '../../window/stored-text.ts'

const WINDOW_MS = 15 * 60_000

const PendingSignIn = z.object({ connectionId: z.string(), at: z.number() })
const stored = storedText('sessionStorage', 'zenqo.mail.signing-in-again')

export const markSigningInAgain = (connectionId: string, now = Date.now()) =>
  void stored.write(JSON.stringify({ connectionId, at: now }))

const connectedAgainMessage = (address: string) => `${address} is connected again`

function signInOutcome(
  pending: z.infer<typeof PendingSignIn> | null,
  identities: readonly ProviderIdentity[],
  now: number,
): { kind: 'none' | 'expired' | 'wait' } | { kind: 'connected'; address: string } {
  if (!pending) return { kind: 'none' }
  if (now - pending.at > WINDOW_MS || now < pending.at) return { kind: 'expired' }
  const identity = identities.find(({ connectionId }) => connectionId === pending.connectionId)
  if (!identity || identity.accountState === 'needs_sign_in') return { kind: 'wait' }
  return { kind: 'connected', address: identity.email }
}

/** Says once that the account to which the user signed in again is back. */
export function useConnectedAgainToast(identities: readonly ProviderIdentity[]): void {
  useEffect(() => {
    const outcome = signInOutcome(parseJsonAs(PendingSignIn, stored.read()), identities, Date.now())
    if (outcome.kind === 'expired' || outcome.kind === 'connected') stored.write(null)
    if (outcome.kind === 'connected') toast(connectedAgainMessage(outcome.address))
  }, [identities])
}
