import type { VoyagerProfile } from '../parsing/records.ts'

const MAX_SNAPSHOT_BYTES = 65_536

/** The form in which every profile goes to the server. */
export const normalizedProfileSnapshot = (profile: VoyagerProfile) => ({
  entityUrn: profile.entityUrn,
  publicIdentifier: profile.publicIdentifier,
  firstName: profile.firstName,
  lastName: profile.lastName,
  headline: profile.headline,
  summary: profile.summary,
  locationName: profile.locationName,
  currentTitle: profile.currentTitle,
  currentCompanyName: profile.currentCompany,
  currentCompanyUrn: profile.currentCompanyUrn,
  photoUrl: profile.photoUrl,
  positions: profile.experience,
  educations: profile.education,
  skills: profile.skills,
  languages: profile.languages,
  certifications: profile.certifications,
  volunteer: profile.volunteer,
  sectionCoverage: profile.sectionCoverage,
})

/** Null when it is too large: the server would refuse the whole batch for it. */
export function boundedProfileSnapshot(profile: VoyagerProfile) {
  const snapshot = normalizedProfileSnapshot(profile)
  return Buffer.byteLength(JSON.stringify(snapshot)) <= MAX_SNAPSHOT_BYTES ? snapshot : null
}
