import type { ProviderIdentity } from '@zenqo/contracts/settings/provider-status.ts'
import { toast } from 'sonner'
import { withQuery } from '../navigation/addresses.ts'
import { INBOX_HREF } from '../navigation/mail-address.ts'
import { markSigningInAgain } from './connected-again.ts'
import { CONNECTION_NAMES, mailKind } from './kinds.ts'
import { notifyMailSignInEnded, returnAddress } from './mail/pending-sign-in.ts'

export const couldNotConnect = (name: string) => `${name} could not be connected. Try again.`

/**
 * Starts a provider's sign-in, which ends at `next`. On the Mac a mailbox signs in through the system's browser and the
 * page stays; `MailReturns` takes the result. Anywhere else the whole page leaves for the server's authorize route.
 */
export async function connectProvider({ provider, next }: { provider: string; next?: string | undefined }) {
  const kind = mailKind(provider)
  const mailProvider = kind === 'gmail' ? 'google' : 'microsoft'
  const bridge = globalThis.zenqoDesktop
  if (!bridge || provider === 'linkedin') {
    const path = `/api/oauth/connect/${provider === 'linkedin' ? provider : mailProvider}/authorize`
    return location.assign(withQuery(path, { next: next || null }))
  }
  returnAddress(mailProvider).write(next || null)
  const result = await bridge.connectMailbox(mailProvider).catch(() => null)
  if (result?.ok) return
  notifyMailSignInEnded()
  toast.error(couldNotConnect(CONNECTION_NAMES[kind]))
}

export function signInAgain(identity: Pick<ProviderIdentity, 'connectionId' | 'provider'>, next = INBOX_HREF) {
  markSigningInAgain(identity.connectionId)
  return connectProvider({ provider: identity.provider, next })
}
