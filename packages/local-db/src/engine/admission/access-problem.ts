import { z } from 'zod'

/** With one of these, an answer speaks of the window's access, not of what it asked for. */
const AccessProblem = z.object({
  code: z.enum([
    'session_rejected',
    'membership_revoked',
    'admission_changed',
    'admission_expired',
    'invalid_admission',
  ]),
})

/** `body`: what the answer holds, parsed. */
export const isAboutAccess = (body: unknown) => AccessProblem.safeParse(body).success
