import { z } from 'zod'

export const planSchema = z.object({
  tier: z.string(),
  name: z.string(),
  /** Null for a plan that is sold on request. */
  lookupKey: z.string().nullable(),
  /** In the currency's minor unit. */
  unitAmount: z.number().nullable(),
  currency: z.string().nullable(),
  interval: z.string().nullable(),
})
export type Plan = z.infer<typeof planSchema>

export const billingSnapshotSchema = z.object({
  tier: z.string(),
  /** Whether a paid subscription is running. */
  live: z.boolean(),
  status: z.string().nullable(),
  currentPeriodEnd: z.string().nullable(),
  cancelAtPeriodEnd: z.boolean(),
  hasCustomer: z.boolean(),
  plans: z.array(planSchema),
})
export type BillingSnapshot = z.infer<typeof billingSnapshotSchema>

export const billingCheckoutSchema = z.strictObject({ lookupKey: z.string() })

/** The page opens this address, so no other scheme than https gets through. */
export const billingAddressSchema = z.object({ url: z.url({ protocol: /^https$/ }) })
