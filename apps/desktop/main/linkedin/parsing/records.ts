import { LINKEDIN_ORIGIN } from '@zenqo/contracts/linkedin/addresses.ts'
import { toStorableText } from '@zenqo/contracts/storable-text.ts'

// The engine's own records of people.

/** What a list of connections and a full profile both say of a member. */
interface VoyagerPerson {
  publicIdentifier: string
  firstName: string
  lastName: string
  headline: string | null
  photoUrl: string | null
  linkedinUrl: string
  currentTitle: string | null
  currentCompany: string | null
  currentCompanyUrn: string | null
  locationName: string | null
  entityUrn: string | null
}

export interface VoyagerConnection extends VoyagerPerson {
  connectionDegree: '1st'
}

export interface ConnectionsPage {
  connections: VoyagerConnection[]
  paging: { start: number; count: number; total?: number }
  /** Elements that yielded no usable connection. */
  dropped: number
}

export interface VoyagerProfile extends VoyagerPerson {
  /** A profile read does not report it. */
  connectionDegree: null
  summary: string | null
  pronouns?: string[]
  /** Current positions first, then the latest. */
  experience: VoyagerPosition[]
  education: VoyagerEducation[]
  skills: string[]
  languages: string[]
  certifications: VoyagerCertification[]
  volunteer: VoyagerVolunteer[]
  sectionCoverage: Record<ProfileSection, SectionCoverage>
}

export interface DateParts {
  year: number
  month?: number
}
export interface DateRange {
  start?: DateParts
  end?: DateParts
}
export interface VoyagerPosition {
  entityUrn: string
  title: string
  companyName: string
  location: string | null
  description: string | null
  isCurrent: boolean
  companyUrn?: string
  dateRange?: DateRange
}
export interface VoyagerEducation {
  entityUrn: string
  schoolName: string
  degree: string | null
  fieldOfStudy: string | null
  activities: string | null
  dateRange?: DateRange
}
export interface VoyagerCertification {
  name: string
  authority: string | null
}
export interface VoyagerVolunteer {
  role: string
  organization: string
  cause: string | null
}

export type ProfileSection = 'experience' | 'education' | 'skills' | 'languages' | 'certifications' | 'volunteer'

/** How much of a section the answer held. "unknown" means that it contradicted itself or could not be followed. */
export interface SectionCoverage {
  state: 'unknown' | 'partial' | 'complete' | 'empty'
  /** For experience, position groups. */
  received: number
  total: number | null
  cursors: SectionCursor[]
}
/** Where unread elements of a collection begin. */
export interface SectionCursor {
  section: ProfileSection
  collectionUrn: string
  parentUrn: string
  start: number
  total: number
  count: number
}

export interface SelfRealtimeContext {
  /** Decimal digits. */
  memberId: string
  publicIdentifier: string
  fsdProfileUrn: string
  mailboxUrn: string
}

export function profileUrlOf(publicIdentifier: string): string {
  // `encodeURIComponent` throws on a lone surrogate.
  const wellFormed = toStorableText(publicIdentifier, publicIdentifier.length)
  return wellFormed && `${LINKEDIN_ORIGIN}/in/${encodeURIComponent(wellFormed)}/`
}
