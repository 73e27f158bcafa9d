import { z } from 'zod'

// GET /api/profile/:id/about. The shared catalog of profiles isn't replicated, so these details come on demand.

const text = z.string().nullish()
const year = z.number().nullish()
/** A missing list reads as empty. */
const listOf = <Item extends z.ZodType>(item: Item) =>
  z
    .array(item)
    .nullish()
    .transform(list => list ?? [])

export type ExperienceRole = z.infer<typeof experienceRole>
const experienceRole = z.object({
  title: text,
  companyName: text,
  isCurrent: z.boolean().nullish(),
  /** "2021-03", or free text. */
  startDate: text,
  endDate: text,
  description: text,
})

export type ProfileAbout = z.infer<typeof profileAbout>
const profileAbout = z.object({
  pastExperience: listOf(experienceRole),
  linkedChannels: listOf(z.object({ channel: z.string(), label: z.string(), value: z.string(), href: text })),
  languages: listOf(z.string()),
  bio: text,
  education: listOf(z.object({ schoolName: text, degree: text, fieldOfStudy: text, startYear: year, endYear: year })),
  skills: listOf(z.string()),
})

export const ProfileAboutResponseSchema = z.object({ about: profileAbout.nullable() })
