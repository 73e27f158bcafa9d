import { z } from 'zod'
import { timestamp, trimmedText } from '../../fields.ts'
import { boundedUrl } from './fields.ts'

export const HYDRATE_PROFILE_EVIDENCE_VERSION = 'linkedin-profile-evidence-v3'
export const HYDRATE_PROFILE_EVIDENCE_FIELDS = [
  'pronouns',
  'summary',
  'experience_descriptions',
  'education',
  'skills',
  'languages',
  'certifications',
  'volunteer',
  'location',
  'role',
] as const

const yearMonth = z.string().regex(/^\d{4}(?:-(?:0[1-9]|1[0-2]))?$/)
const year = z.int().min(1000).max(9999)
const photoUrl = boundedUrl(2048).regex(/^https:\/\//i, 'photo url must be https')

interface ProfileBounds {
  /** Makes the profile and its entries: tolerant of unknown keys, or strict. */
  record: <Shape extends z.ZodRawShape>(shape: Shape) => z.ZodObject<Shape, z.core.$strip>
  /** Names, places and degrees. */
  label: number
  /** The company, title or school of an entry. */
  heading: number
  /** Descriptions and activities. */
  prose: number
  listLength: number
  evidenceFields: number
}

function profileSchema(bounds: ProfileBounds) {
  const { record } = bounds
  const label = trimmedText(1, bounds.label)
  const heading = trimmedText(1, bounds.heading)
  const prose = trimmedText(1, bounds.prose).optional()
  const id = trimmedText(1, 200).optional()
  const dateRange = trimmedText(1, 100).optional()
  const list = <Item extends z.ZodType>(item: Item) => z.array(item).max(bounds.listLength).optional()
  return record({
    fullName: label.optional(),
    fsdUrn: trimmedText(1, 200).startsWith('urn:li:fsd_profile:').optional(),
    headline: trimmedText(1, 2000).nullable(),
    currentCompanyName: label.nullable(),
    currentTitle: label.nullable(),
    location: label.nullable(),
    bio: trimmedText(1, 5000).nullish(),
    photoUrl: photoUrl.nullish(),
    photoUrlHd: photoUrl.nullish(),
    languages: list(trimmedText(1, 100)),
    certifications: list(record({ name: label, authority: label.optional(), dateRange })),
    volunteer: list(record({ role: label, organization: label, cause: label.optional(), dateRange })),
    pastExperience: list(
      record({
        companyName: heading,
        title: heading,
        companyLinkedinId: id,
        companyUrn: id,
        location: label.optional(),
        startDate: yearMonth.optional(),
        endDate: yearMonth.optional(),
        isCurrent: z.boolean().optional(),
        description: prose,
      }),
    ),
    education: list(
      record({
        schoolName: heading,
        schoolLinkedinId: id,
        degree: label.optional(),
        fieldOfStudy: label.optional(),
        startYear: year.optional(),
        endYear: year.optional(),
        activities: prose,
      }),
    ),
    skills: list(trimmedText(1, 255)),
    selfIdentification: list(
      z.strictObject({ kind: z.enum(['pronoun', 'self_description']), value: trimmedText(1, 255) }),
    ),
    /** The fields that this version of the read covers, whether or not the profile has values for them. */
    evidenceCapability: z
      .strictObject({
        version: z.literal(HYDRATE_PROFILE_EVIDENCE_VERSION),
        fields: z.array(z.enum(HYDRATE_PROFILE_EVIDENCE_FIELDS)).max(bounds.evidenceFields).readonly(),
        source: z.literal('linkedin_profile'),
      })
      .optional(),
    capturedAt: trimmedText(1, 64).pipe(timestamp).optional(),
  })
}

/** A profile as the host reads it. */
export type HydrateProfileResult = z.infer<typeof hydrateProfileResultSchema>
export const hydrateProfileResultSchema = profileSchema({
  record: z.object,
  label: 255,
  heading: Infinity,
  prose: Infinity,
  listLength: Infinity,
  evidenceFields: Infinity,
})

/** The same profile as a receipt may carry it: strict, and bounded throughout. */
export const boundedHydrateProfileResultSchema = profileSchema({
  record: z.strictObject,
  label: 500,
  heading: 500,
  prose: 5000,
  listLength: 250,
  evidenceFields: 32,
})
