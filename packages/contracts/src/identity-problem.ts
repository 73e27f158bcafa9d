import { z } from 'zod'

/** The body of a refused call to the card and invitation routes. Screens show its message. */
export const identityProblemSchema = z.object({ error: z.object({ code: z.string(), message: z.string() }) })
