import type { ExportContact } from '@zenqo/contracts/linkedin/contact-export.ts'
import type { VoyagerConnection, VoyagerProfile } from '../parsing/records.ts'

export function mapConnectionToExport(connection: VoyagerConnection, capturedFrom: string, now: number): ExportContact {
  return toExportContact(connection, { currentTitle: connection.currentTitle }, capturedFrom, now)
}

export function mapProfileToExport(profile: VoyagerProfile, now: number): ExportContact {
  const { summary, experience, education, skills, languages, certifications, volunteer } = profile
  const sections = { summary, experience, education, skills, languages, certifications, volunteer }
  return toExportContact(profile, sections, 'profile_save', now)
}

function toExportContact(
  person: VoyagerConnection | VoyagerProfile,
  details: Record<string, unknown>,
  capturedFrom: string,
  capturedAt: number,
): ExportContact {
  const { firstName, lastName, publicIdentifier, currentTitle, linkedinUrl, connectionDegree } = person
  return {
    name: `${firstName} ${lastName}`.trim() || publicIdentifier,
    email: null,
    ...(currentTitle && { title: currentTitle }),
    ...(linkedinUrl && { linkedinUrl }),
    photoUrl: person.photoUrl ?? '',
    relationshipType: connectionDegree === '1st' ? 'connection' : 'lead',
    attributes: {
      firstName,
      lastName,
      company: person.currentCompany,
      companyUrn: person.currentCompanyUrn,
      location: person.locationName,
      headline: person.headline,
      ...details,
      connectionDegree,
      publicIdentifier,
      linkedinFsdUrn: person.entityUrn,
      capturedFrom,
      capturedVia: 'voyager_api',
      capturedAt,
    },
  }
}
