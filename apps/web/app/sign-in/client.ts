import type { LoginProvider } from '@zenqo/contracts/desktop/sign-in.ts'
import type { SignInClient } from './phone-flow/sign-in-api.ts'

export const detectClient = (): SignInClient => (globalThis.zenqoDesktop ? 'mac' : 'web')

/** Whether the page is held in a hand. */
export const isPhoneLike = (): boolean =>
  ['(pointer: coarse)', '(max-width: 700px)'].every(query => matchMedia(query).matches)

/** Opens the provider's sign-in in the system's browser, from where the host brings the result. False: nothing opened. */
export async function startProviderSignIn(provider: LoginProvider): Promise<boolean> {
  const attemptId = await globalThis.zenqoDesktop?.openLogin(provider).catch(() => null)
  return Boolean(attemptId)
}
