import { z } from 'zod'
import { boundedText, timestamp, uuid } from '../fields.ts'
import { PanelGroup } from './groups.ts'

// What the panels beside a LinkedIn page show of people.

export const LINKEDIN_PUBLIC_ID = boundedText(1, 100).regex(/^[^\s/?#]+$/)
export const COMPANY_SLUG = boundedText(1, 255).regex(/^[^\s/?#]+$/)
const companyLinkedinId = z.string().regex(/^\d{1,15}$/)

/** Asks which people and companies of a page the user already has. */
export const PanelResolveRequest = z
  .object({
    publicIds: z.array(LINKEDIN_PUBLIC_ID).max(50).default([]),
    companySlugs: z.array(COMPANY_SLUG).max(10).default([]),
    companyLinkedinIds: z.array(companyLinkedinId).max(10).default([]),
  })
  .refine(
    ({ publicIds, companySlugs, companyLinkedinIds }) =>
      publicIds.length + companySlugs.length + companyLinkedinIds.length > 0,
    'publicIds, companySlugs or companyLinkedinIds is required',
  )

export const ResolvedPerson = z.object({
  publicId: z.string(),
  contactId: uuid,
  name: z.string(),
  photoUrl: z.string().nullable(),
  lastTouchAt: timestamp.nullable(),
  lastTouchChannel: z.string().nullable(),
  groups: z.array(PanelGroup),
})
export const ResolvedCompany = z.object({
  slug: z.string(),
  companyId: uuid,
  name: z.string(),
  logoUrl: z.string().nullable(),
  contactCount: z.int().min(0),
})
export const PanelResolveResponse = z.object({
  people: z.array(ResolvedPerson),
  companies: z.array(ResolvedCompany),
})

export const PanelPhotosRequest = z.object({ contactIds: z.array(uuid).min(1).max(50) })
export const PanelPhotosResponse = z.object({ photos: z.array(z.object({ contactId: uuid, photoUrl: z.url() })) })

export const PanelContact = z.object({
  id: uuid,
  fullName: z.string(),
  firstName: z.string().nullable(),
  photoUrl: z.string().nullable(),
  primaryEmail: z.string().nullable(),
  currentTitle: z.string().nullable(),
  headline: z.string().nullable(),
  currentCompanyName: z.string().nullable(),
  currentCompanyGid: uuid.nullable(),
  currentCompanyLogoUrl: z.string().nullable(),
  locationCity: z.string().nullable(),
  locationCountry: z.string().nullable(),
  locationName: z.string().nullable(),
  bio: z.string().nullable(),
  linkedinUrl: z.string().nullable(),
  linkedinPublicId: z.string().nullable(),
  relationshipType: z.enum(['connection', 'lead']).nullable(),
  lastTouchAt: timestamp.nullable(),
  lastTouchChannel: z.string().nullable(),
})

export const PanelSignal = z.object({
  id: z.string(),
  type: z.enum([
    'headline_change',
    'job_change',
    'promotion',
    'role_change',
    'bio_change',
    'location_change',
    'education_change',
    'email',
    'note',
  ]),
  timestamp: z.string(),
  label: z.string(),
})

export const PanelContactDetail = z.object({
  contact: PanelContact,
  signals: z.array(PanelSignal),
  groups: z.array(PanelGroup),
})

export const PanelAboutRole = z.object({
  companyName: z.string(),
  title: z.string(),
  startDate: z.string().optional(),
  endDate: z.string().optional(),
  isCurrent: z.boolean().optional(),
})
export const PanelAboutSchool = z.object({
  schoolName: z.string(),
  degree: z.string().optional(),
  fieldOfStudy: z.string().optional(),
  startYear: z.number().optional(),
  endYear: z.number().optional(),
})
export const PanelAboutDetail = z.object({
  about: z.object({
    bio: z.string().nullable(),
    headline: z.string().nullable(),
    currentTitle: z.string().nullable(),
    currentCompanyName: z.string().nullable(),
    location: z.string().nullable(),
    pastExperience: z.array(PanelAboutRole),
    education: z.array(PanelAboutSchool),
  }),
  groups: z.array(PanelGroup),
})
