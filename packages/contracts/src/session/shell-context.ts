import { z } from 'zod'
import { lowerCaseUuid } from '../fields.ts'
import { SessionIdentity } from './session-identity.ts'

/** What the server knows of a session whose account has yet to finish its onboarding. */
export type OnboardingContext = z.infer<typeof onboardingContextSchema>
export const onboardingContextSchema = z.object({
  version: z.literal(1),
  ...SessionIdentity.shape,
  workspaceId: lowerCaseUuid,
  email: z.string().nullable(),
  timezone: z.string().nullable(),
  /** On the server's clock. */
  verifiedAt: z.int().min(0),
})

/** The server's permission for a session to open the dashboard, and in which workspace. */
export type ShellContext = z.infer<typeof shellContextSchema>
export const shellContextSchema = z.object({
  ...onboardingContextSchema.shape,
  status: z.literal('active'),
  debugEnabled: z.boolean().exactOptional(),
})
