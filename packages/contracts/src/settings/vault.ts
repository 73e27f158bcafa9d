import { z } from 'zod'

const vaultSiteSchema = z.object({
  origin: z.string(),
  label: z.string(),
  /** Anything but "signing_out" counts as signed in. */
  state: z.string().nullish(),
})
export type VaultSite = z.infer<typeof vaultSiteSchema>

/** Yields the sites at which Qiro is signed in, or null for a user without a vault. */
export const vaultIndexSchema = z.union([
  z.object({ enabled: z.literal(true), sites: z.array(vaultSiteSchema) }).transform(({ sites }) => sites),
  z
    .object({ enabled: z.unknown().optional() })
    .refine(({ enabled }) => enabled !== true)
    .transform(() => null),
])

export const vaultSignOutSchema = z.strictObject({ origin: z.string() })
