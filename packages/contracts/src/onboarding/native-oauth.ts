import { z } from 'zod'
import { boundedText, timestamp, uuid } from '../fields.ts'
import { ONBOARDING_PROVIDER_IDS } from './providers.ts'

/** Asks the server for the address at which the user connects a provider. */
export const NativeOauthTicketRequest = z.union([
  z.strictObject({ provider: z.enum(ONBOARDING_PROVIDER_IDS) }),
  z.strictObject({ provider: z.literal('mcp'), connectionId: uuid }),
])
export type NativeOauthTicketRequest = z.infer<typeof NativeOauthTicketRequest>

export const NativeOauthTicketResponse = z.object({
  ticket: boundedText(20, Infinity),
  expiresAt: timestamp,
  authorizeUrl: z.url(),
})
export type NativeOauthTicketResponse = z.infer<typeof NativeOauthTicketResponse>
