import { z } from 'zod'

/** `GET /api/sign-in/state`: how far a new user has come. */
export const signInStateSchema = z
  .object({
    /** A phone number is bound to the account. */
    hasLiveBinding: z.boolean(),
    inviteState: z.enum(['held', 'in']),
    connectionsSkippedAt: z.string().nullable(),
    mailConnected: z.boolean(),
    linkedinConnected: z.boolean(),
    showGetStarted: z.boolean(),
    numberStep: z.enum(['required', 'optional']).optional(),
  })
  .transform(({ numberStep, ...state }) => ({ ...state, numberRequired: numberStep !== 'optional' }))
export type FirstRunSignInState = z.output<typeof signInStateSchema>
