import { z } from 'zod'
import { cardFactsSchema } from './card-facts.ts'
import { timestamp, uuid } from './fields.ts'

/** `GET /api/identity/profile/details`: the signed-in user's own details. */
export const ownerProfileSchema = z.object({
  ...cardFactsSchema.shape,
  contactId: uuid,
  /** The revision that the next save must name. */
  expectedRevision: z.string(),
  photoSource: z.enum(['linkedin', 'unavailable']),
  photoUpdatedAt: timestamp.nullable(),
  profileCheckedAt: timestamp.nullable(),
  signInEmail: z.string().nullable(),
  signInProvider: z.string().nullable(),
  signInPhone: z.string().nullish(),
})
export type OwnerProfile = z.infer<typeof ownerProfileSchema>

/** The body of the `PATCH` to the same route. */
export const ownerProfileSaveSchema = z.strictObject({
  expectedRevision: z.string().min(1).max(100),
  name: z.string().trim().min(1, 'Enter your name.').max(255, 'Keep your name under 256 characters.'),
  headline: z.string().trim().max(1000, 'Keep your headline under 1,001 characters.').nullable(),
  city: z.string().trim().max(255, 'Keep your city under 256 characters.').nullable(),
})
export type OwnerProfileDraft = z.infer<typeof ownerProfileSaveSchema>

export const ownerProfileDraft = ({ expectedRevision, name, headline, city }: OwnerProfile): OwnerProfileDraft => ({
  expectedRevision,
  name,
  headline,
  city,
})
