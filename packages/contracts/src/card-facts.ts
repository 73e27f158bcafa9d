/*
 * Describes the facts on a user's card once, as a schema from which the type is inferred.
 */
import { z } from 'zod'

/** What the user's card says. */
export type CardFacts = z.infer<typeof cardFactsSchema>
/**
 * Each key must be present: a fact that is not known is null, and leaving it out fails.
 */
export const cardFactsSchema = z.object({
  name: z.string(),
  headline: z.string().nullable(),
  city: z.string().nullable(),
  linkedinUrl: z.string().nullable(),
  portraitUrl: z.string().nullable(),
})
