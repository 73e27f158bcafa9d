import { z } from 'zod'
import { FleetDevicePlatform } from '../devices/device-token.ts'
import { uuid } from '../fields.ts'
import { ONBOARDING_MAIL_PROVIDER_IDS } from './providers.ts'

// Where the user stands on the way to a working account, as the server reports it.

export const ONBOARDING_BOOTSTRAP_VERSION = 1

export const OnboardingBootstrapStep = z.enum([
  'preview',
  'ask-anything',
  'connect-email',
  'linkedin-consent',
  'extension',
  'syncing',
])

export const OnboardingCaptureState = z.object({
  /** Kinds of device that capture for the user. */
  hosts: z.array(FleetDevicePlatform),
  receiptArmed: z.boolean().default(false),
})

export const OnboardingProgress = z.object({
  emailConnected: z.boolean(),
  mailProvider: z.enum(ONBOARDING_MAIL_PROVIDER_IDS).nullable().optional(),
  linkedinConsented: z.boolean(),
  linkedinExpected: z.boolean(),
  linkedinReady: z.boolean().default(false),
})
export const OnboardingRoutingProgress = z.object({ linkedinReady: z.boolean().default(false) })
export const OnboardingAttempt = z.object({ generation: z.int().min(1) })

const byState = <const Common extends z.ZodRawShape>(common: Common) =>
  z.discriminatedUnion('state', [
    z.object({ ...common, state: z.enum(['active', 'fresh', 'intake']), step: z.null() }),
    z.object({ ...common, state: z.literal('resume'), step: OnboardingBootstrapStep }),
  ])

const routingCommon = {
  version: z.literal(ONBOARDING_BOOTSTRAP_VERSION),
  attempt: OnboardingAttempt.nullable(),
  progress: OnboardingRoutingProgress.optional(),
}
const bootstrapCommon = {
  version: z.literal(ONBOARDING_BOOTSTRAP_VERSION),
  progress: OnboardingProgress,
  capture: OnboardingCaptureState,
  attempt: OnboardingAttempt.nullable(),
}

/** The short response: where to route the user. */
export const OnboardingRouting = byState(routingCommon)
/** The full response, with progress and capture. */
export const OnboardingBootstrap = byState(bootstrapCommon)

export const HolderSessionRecord = z.object({ holderSession: uuid })
