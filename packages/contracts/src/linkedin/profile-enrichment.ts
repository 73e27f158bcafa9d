import { z } from 'zod'
import { boundedText, freeObject, uuid } from '../fields.ts'

// The server names the next contact to refresh; the device reads the profile and says what changed.
// `POST /api/extension/v1/linkedin/enrich`

const publicId = z.string().min(1)

/** What became of the contact that was handed out last. */
export const EnrichmentDiff = z.discriminatedUnion('type', [
  z.object({ type: z.literal('unchanged'), linkedinPublicId: publicId }),
  z.object({
    type: z.literal('photoOnly'),
    linkedinPublicId: publicId,
    photoUrl: z.string().nullable(),
    photoUrlHd: z.string().nullish(),
  }),
  z.object({ type: z.literal('enriched'), contactId: uuid, profile: freeObject }),
  z.object({ type: z.literal('failed'), contactId: uuid, error: boundedText(1, 500) }),
])
export type EnrichmentDiff = z.infer<typeof EnrichmentDiff>

export const EnrichmentNextRequest = z.object({
  diff: EnrichmentDiff.optional(),
  /** A contact that the device wants next. */
  priorityContactId: uuid.optional(),
  /** Version of the profile hash that the device computes, such as "v3:". */
  hashValue: z.string().optional(),
})
export type EnrichmentNextRequest = z.infer<typeof EnrichmentNextRequest>

export const EnrichmentNext = z.object({
  /** The contact. */
  id: uuid,
  linkedinPublicId: z.string(),
  fullName: z.string(),
  profileHash: z.string().nullish(),
  /** The stored facts, from which the device computes the hash of a partial read. */
  profileHashBaseline: z
    .object({
      headline: z.string(),
      currentTitle: z.string(),
      currentCompany: z.string(),
      locationName: z.string(),
      bio: z.string(),
      experience: z.array(z.unknown()),
      education: z.array(z.unknown()),
      skills: z.array(z.string()),
      languages: z.array(z.string()),
      certifications: z.array(z.unknown()),
      volunteer: z.array(z.unknown()),
    })
    .optional(),
  currentPhotoUrl: z.string().nullish(),
  /** Someone else's recent read covers this contact: read nothing, answer "unchanged". */
  action: z.literal('skip').optional(),
})
export type EnrichmentNext = z.infer<typeof EnrichmentNext>

export const EnrichmentNextResponse = z.object({ next: EnrichmentNext.nullable() })
