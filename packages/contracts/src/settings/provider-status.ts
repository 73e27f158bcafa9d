import { z } from 'zod'
import { MAIL_ACCOUNT_STATES, MAIL_PROVIDERS, PROVIDER_IDENTITY_PHASES } from './connections.ts'

const ProviderStatus = z.looseObject({
  version: z.literal(1),
  identities: z.array(
    z.looseObject({
      connectionId: z.string(),
      provider: z.enum(MAIL_PROVIDERS),
      email: z.string(),
      phase: z.enum(PROVIDER_IDENTITY_PHASES),
      accountState: z.enum(MAIL_ACCOUNT_STATES),
      sendable: z.boolean(),
      isDefault: z.boolean(),
      lastSyncedAt: z.string().nullable(),
    }),
  ),
})

/** The mail accounts and how each stands. Whatever else the server adds stays in it. */
export type ProviderStatusProjection = z.infer<typeof ProviderStatus>

export const isProviderStatusProjection = (value: unknown): value is ProviderStatusProjection =>
  ProviderStatus.safeParse(value).success

/** One connected mail account. */
export type ProviderIdentity = ProviderStatusProjection['identities'][number]
