import { errorMessage } from '@zenqo/contracts/error-message.ts'
import { LINKEDIN_ORIGIN } from '@zenqo/contracts/linkedin/addresses.ts'
import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import type { Cookie, ShellSession } from '../../../platform/desktop-shell.ts'

export interface LinkedInCredentials {
  cookieString: string
  /** Never empty. */
  csrf: string
}
export type CredentialFailure = { kind: 'no-session' } | { kind: 'unavailable'; reason: string }

/** The user's LinkedIn session, which is nothing but the cookies of the hidden window. */
export interface LinkedInSessionPort {
  /** Never rejects. */
  readCredentials(): Promise<Result<LinkedInCredentials, CredentialFailure>>
  requestReauth(reason: string): void
}

export function createMacSessionPort(
  store: Pick<ShellSession, 'cookies'>,
  onReauth: (reason: string) => void,
): LinkedInSessionPort {
  return {
    requestReauth: onReauth,
    async readCredentials() {
      let cookies: Cookie[]
      try {
        cookies = await store.cookies(LINKEDIN_ORIGIN)
      } catch (error) {
        return err({ kind: 'unavailable', reason: errorMessage(error) })
      }
      const csrf = cookies.find(({ name }) => name === 'JSESSIONID')?.value.replaceAll('"', '')
      if (!csrf) return err({ kind: 'no-session' })
      return ok({ cookieString: cookies.map(({ name, value }) => `${name}=${value}`).join('; '), csrf })
    },
  }
}
