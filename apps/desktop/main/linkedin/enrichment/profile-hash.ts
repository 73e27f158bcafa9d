import { HASH_V3_TAG, hashVersionFromValue } from '@zenqo/contracts/linkedin/change-hash.ts'
import type { EnrichmentNext } from '@zenqo/contracts/linkedin/profile-enrichment.ts'
import { isRecord } from '../parsing/json-values.ts'
import type { DateParts, VoyagerEducation, VoyagerPosition, VoyagerProfile } from '../parsing/records.ts'
import { shortDigest } from '../sha256.ts'

export type ProfileHashFacts = NonNullable<EnrichmentNext['profileHashBaseline']>

/** The server's stored texts fill in what a partial read lacks, but never the current job: it may have ended. */
export function profileHashFacts(profile: VoyagerProfile, persisted?: ProfileHashFacts): ProfileHashFacts {
  const active = profile.experience.find(({ isCurrent, dateRange }) => isCurrent || !dateRange?.end?.year)
  return {
    headline: profile.headline || persisted?.headline || '',
    currentTitle: profile.currentTitle ?? active?.title ?? '',
    currentCompany: profile.currentCompany ?? active?.companyName ?? '',
    locationName: profile.locationName || persisted?.locationName || '',
    bio: profile.summary || persisted?.bio || '',
    experience: profile.experience.map(canonicalPosition),
    education: profile.education.map(canonicalEducation),
    skills: profile.skills,
    languages: profile.languages,
    certifications: profile.certifications,
    volunteer: profile.volunteer,
  }
}

const canonicalPosition = (position: VoyagerPosition) => ({
  companyName: position.companyName,
  title: position.title,
  isCurrent: position.isCurrent,
  companyLinkedinId: position.companyUrn,
  companyUrn: position.companyUrn,
  location: position.location,
  startDate: formatDatePart(position.dateRange?.start),
  endDate: formatDatePart(position.dateRange?.end),
  description: position.description,
})

const canonicalEducation = ({ schoolName, degree, fieldOfStudy, activities, dateRange }: VoyagerEducation) => ({
  schoolName,
  degree,
  fieldOfStudy,
  startYear: dateRange?.start?.year,
  endYear: dateRange?.end?.year,
  activities,
})

function formatDatePart(part: DateParts | undefined): string | null {
  if (!part || part.year <= 0) return null
  return part.month && part.month > 0 ? `${part.year}-${String(part.month).padStart(2, '0')}` : String(part.year)
}

/** Compact JSON whose records hold only the members that have a value, ordered by name. */
function canonicalJson(facts: ProfileHashFacts): string {
  return JSON.stringify(facts, (_name, value: unknown) => {
    if (!isRecord(value)) return value
    const members = Object.entries(value).filter(([, member]) => member !== null)
    return Object.fromEntries(members.sort(([a], [b]) => a.localeCompare(b)))
  })
}

export const computeProfileHashV3 = (facts: ProfileHashFacts) => HASH_V3_TAG + shortDigest(canonicalJson(facts))

export function computeProfileHashV2(facts: ProfileHashFacts): string {
  const { headline, currentTitle, currentCompany, locationName, experience, education } = facts
  return shortDigest(
    [headline, currentTitle, currentCompany, locationName, experience.length, education.length].join('|'),
  )
}

/** In the version of the server's stored digest, so that the two can be compared. */
export const computeProfileHashForValue = (facts: ProfileHashFacts, stored: string | null) =>
  hashVersionFromValue(stored) === 'v3' ? computeProfileHashV3(facts) : computeProfileHashV2(facts)
