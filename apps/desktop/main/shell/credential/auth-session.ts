import { boundedText } from '@zenqo/contracts/fields.ts'
import { CH } from '@zenqo/contracts/desktop/channels.ts'
import type { HostMessages } from '../../../platform/desktop-shell.ts'
import { answerAppPage } from '../channels/app-page.ts'
import type { PageStorage } from '../pages/page-storage.ts'
import type { SecretsVault } from '../storage/secrets-vault.ts'

export const AUTH_SESSION_KEY = 'auth-session-v1'
const SessionText = boundedText(1, 65_536)

/** Keeps the page's session at the authentication service, which holds the tokens of the signed-in user. */
export function registerAuthSessionIpc(messages: HostMessages, vault: SecretsVault, pageStorage: PageStorage): void {
  answerAppPage(messages, CH.AUTH_SESSION_READ, () => vault.get(AUTH_SESSION_KEY))
  answerAppPage(messages, CH.AUTH_SESSION_KEEP, async untrusted => {
    const session = SessionText.safeParse(untrusted)
    if (!session.success) return false
    // What the last sign-out has left may still be being cleared. That would also delete what the new user types.
    await pageStorage.whenCleared()
    vault.put(AUTH_SESSION_KEY, session.data)
    return true
  })
  answerAppPage(messages, CH.AUTH_SESSION_FORGET, () => {
    vault.clear(AUTH_SESSION_KEY)
    return true
  })
}
