import { z } from 'zod'
import { timestamp, uuid } from '../fields.ts'

export const PanelCompany = z.object({
  id: uuid,
  name: z.string(),
  logoUrl: z.string().nullable(),
  website: z.string().nullable(),
  linkedinUrl: z.string().nullable(),
  universalName: z.string().nullable(),
  linkedinId: z.number().nullable(),
  industry: z.string().nullable(),
  description: z.string().nullable(),
  hqCity: z.string().nullable(),
  hqCountry: z.string().nullable(),
  foundedYear: z.number().nullable(),
  staffCount: z.number().nullable(),
  staffCountRange: z.string().nullable(),
  fundingLastAmount: z.number().nullable(),
  fundingLastCurrency: z.string().nullable(),
  fundingLastDate: z.string().nullable(),
  fundingLastType: z.string().nullable(),
  contactCount: z.int().min(0),
  isWatchlisted: z.boolean(),
})

export const PanelCompanyPerson = z.object({
  id: uuid,
  fullName: z.string(),
  photoUrl: z.string().nullable(),
  currentTitle: z.string().nullable(),
  lastTouchAt: timestamp.nullable(),
})

export const PanelCompanyDetail = z.object({ company: PanelCompany, people: z.array(PanelCompanyPerson) })
