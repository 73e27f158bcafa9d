import type { SIGN_IN_METHODS } from './events/product-events.ts'

type SignInMethod = (typeof SIGN_IN_METHODS)[number]

const METHODS = new Map<string, SignInMethod>([
  ['google', 'google'],
  ['apple', 'apple'],
  ['email', 'email'],
  ['phone', 'phone'],
  ['azure', 'microsoft'],
  ['linkedin', 'linkedin'],
  ['linkedin_oidc', 'linkedin'],
])

/** What analytics call a provider of the authentication service. */
export const signInMethodOf = (provider: string): SignInMethod => METHODS.get(provider) ?? 'other'
