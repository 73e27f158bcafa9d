import { z } from 'zod'
import { timestamp } from '../fields.ts'

/** Number of one claim to capture; each new one is higher. */
export const CaptureClaimSeq = z.int().min(1)
export const CaptureArmRequest = z.strictObject({ claimSeq: CaptureClaimSeq.optional() })
export const CaptureArmResponse = z.object({ armedAt: timestamp, expiresAt: timestamp })
export const CaptureDisarmRequest = z.strictObject({ claimSeq: CaptureClaimSeq.optional() })
/** How many armed claims the disarm ended. */
export const CaptureDisarmResponse = z.object({ voided: z.int().min(0) })

export const LinkedInSigninHostPlatform = z.enum(['web', 'ios', 'mac_daemon', 'chrome_extension'])
export const LinkedInSigninRequest = z.strictObject({})
export const LinkedInSigninResponse = z.object({ signedInAt: timestamp, hostPlatform: LinkedInSigninHostPlatform })
export type LinkedInSigninResponse = z.infer<typeof LinkedInSigninResponse>
