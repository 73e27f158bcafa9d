/**
 * Lists the provider ids as constants, from which schemas and types are derived.
 */
export const ONBOARDING_PROVIDER_IDS = ['google', 'microsoft', 'linkedin', 'notion', 'slack', 'granola'] as const
/**
 * These ids repeat entries of the full list, so a new mail provider must go into both.
 */
export const ONBOARDING_MAIL_PROVIDER_IDS = ['google', 'microsoft'] as const
export const ONBOARDING_CONTEXT_PROVIDER_IDS = ['notion', 'slack', 'granola'] as const
/** Whatever a user connects through the system's browser. */
export const NATIVE_OAUTH_PROVIDERS = [...ONBOARDING_PROVIDER_IDS, 'mcp'] as const

/**
 * `as const` makes this `'google' | 'microsoft'` instead of `string`.
 */
export type OnboardingMailProvider = (typeof ONBOARDING_MAIL_PROVIDER_IDS)[number]
export type OnboardingContextProvider = (typeof ONBOARDING_CONTEXT_PROVIDER_IDS)[number]
export type NativeOauthProvider = (typeof NATIVE_OAUTH_PROVIDERS)[number]
