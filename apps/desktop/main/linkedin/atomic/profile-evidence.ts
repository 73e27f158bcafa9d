import {
  HYDRATE_PROFILE_EVIDENCE_FIELDS,
  HYDRATE_PROFILE_EVIDENCE_VERSION,
  type HydrateProfileResult,
} from '@zenqo/contracts/linkedin/atomic-read/profile.ts'
import { toStorableText } from '@zenqo/contracts/storable-text.ts'
import type { DateParts, VoyagerEducation, VoyagerPosition, VoyagerProfile } from '../parsing/records.ts'
import { PROFILE_URN_PREFIX } from '../parsing/urn-map.ts'

const MAX_LABEL_LENGTH = 255
const MAX_LANGUAGE_LENGTH = 100

export function hydrateResultFromProfile(profile: VoyagerProfile, capturedAt: string): HydrateProfileResult {
  return withoutAbsent({
    fullName: optionalText(`${profile.firstName} ${profile.lastName}`),
    fsdUrn: profile.entityUrn?.startsWith(PROFILE_URN_PREFIX) ? profile.entityUrn : undefined,
    headline: optionalText(profile.headline, 2000) ?? null,
    currentCompanyName: optionalText(profile.currentCompany) ?? null,
    currentTitle: optionalText(profile.currentTitle) ?? null,
    location: optionalText(profile.locationName) ?? null,
    bio: optionalText(profile.summary, 5000) ?? null,
    photoUrl: profile.photoUrl,
    pastExperience: mapEntries(profile.experience, mapPosition),
    education: mapEntries(profile.education, mapEducation),
    skills: mapNames(profile.skills, MAX_LABEL_LENGTH),
    languages: mapNames(profile.languages, MAX_LANGUAGE_LENGTH),
    certifications: mapEntries(profile.certifications, certification => {
      const name = optionalText(certification.name)
      return name ? { name, authority: optionalText(certification.authority) } : null
    }),
    volunteer: mapEntries(profile.volunteer, entry => {
      const role = optionalText(entry.role)
      const organization = optionalText(entry.organization)
      return role && organization ? { role, organization, cause: optionalText(entry.cause) } : null
    }),
    selfIdentification: mapEntries(profile.pronouns ?? [], pronoun => {
      const value = optionalText(pronoun)
      return value ? { kind: 'pronoun' as const, value } : null
    }),
    evidenceCapability: {
      version: HYDRATE_PROFILE_EVIDENCE_VERSION,
      fields: HYDRATE_PROFILE_EVIDENCE_FIELDS,
      source: 'linkedin_profile',
    },
    capturedAt,
  })
}

function mapPosition(position: VoyagerPosition) {
  const companyName = optionalText(position.companyName, Infinity)
  const title = optionalText(position.title, Infinity)
  if (!companyName || !title) return null
  return {
    companyName,
    title,
    companyUrn: optionalText(position.companyUrn, 200),
    location: optionalText(position.location),
    startDate: yearMonth(position.dateRange?.start),
    endDate: yearMonth(position.dateRange?.end),
    isCurrent: position.isCurrent,
    description: optionalText(position.description, Infinity),
  }
}

function mapEducation(education: VoyagerEducation) {
  const schoolName = optionalText(education.schoolName, Infinity)
  if (!schoolName) return null
  return {
    schoolName,
    degree: optionalText(education.degree),
    fieldOfStudy: optionalText(education.fieldOfStudy),
    startYear: fourDigitYear(education.dateRange?.start),
    endYear: fourDigitYear(education.dateRange?.end),
    activities: optionalText(education.activities, Infinity),
  }
}

/** Of names that differ only in case, the first stays. */
function mapNames(texts: readonly string[], maxLength: number): string[] | undefined {
  const names = new Map<string, string>()
  for (const name of texts.flatMap(text => optionalText(text, maxLength) ?? [])) {
    if (!names.has(name.toLowerCase())) names.set(name.toLowerCase(), name)
  }
  return names.size > 0 ? [...names.values()] : undefined
}

/** Drops the entries that map to null; undefined when none is left. */
function mapEntries<Source, Entry extends object>(sources: readonly Source[], map: (source: Source) => Entry | null) {
  const mapped = sources.map(map).filter(entry => entry !== null)
  return mapped.length > 0 ? mapped.map(withoutAbsent) : undefined
}

function withoutAbsent<Value extends object>(value: Value): Value {
  return Object.fromEntries(Object.entries(value).filter(([, member]) => member !== undefined)) as Value
}

/** The cut keeps surrogate pairs whole, since the server's database refuses half of one. */
const optionalText = (text: string | null | undefined, maxLength = MAX_LABEL_LENGTH) =>
  toStorableText(text?.trim() ?? '', maxLength).trim() || undefined

const isIntegerWithin = (value: number | undefined, min: number, max: number): value is number =>
  value !== undefined && Number.isInteger(value) && value >= min && value <= max

const fourDigitYear = (date: DateParts | undefined) => (isIntegerWithin(date?.year, 1000, 9999) ? date.year : undefined)

function yearMonth(date: DateParts | undefined): string | undefined {
  const year = fourDigitYear(date)?.toString()
  return year && isIntegerWithin(date?.month, 1, 12) ? `${year}-${String(date.month).padStart(2, '0')}` : year
}
