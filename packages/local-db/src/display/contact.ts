import { decodeHtmlEntities } from '@zenqo/contracts/html-entities.ts'
import { decodeIdentityText } from '@zenqo/contracts/identity-text.ts'
import type { Row } from '../engine/engine.ts'
import { bool, str, ts } from './read-fields.ts'

export type Contact = ReturnType<typeof contactDisplay>

export const contactDisplay = (row: Row) =>
  decodeIdentityText({
    id: String(row['id']),
    fullName: str(row, 'full_name') ?? '',
    firstName: str(row, 'first_name'),
    lastName: str(row, 'last_name'),
    photoUrl: str(row, 'photo_url'),
    primaryEmail: str(row, 'primary_email'),
    workEmail: str(row, 'work_email'),
    personalEmail: str(row, 'personal_email'),
    currentTitle: str(row, 'current_title'),
    headline: str(row, 'headline'),
    bio: str(row, 'bio'),
    ...contactCompanyIdentity(row),
    locationCity: str(row, 'location_city'),
    locationCountry: str(row, 'location_country'),
    locationName: str(row, 'location_name'),
    linkedinUrl: str(row, 'linkedin_url'),
    linkedinPublicId: str(row, 'linkedin_public_id'),
    relationshipType: str(row, 'relationship_type'),
    outreachStatus: str(row, 'outreach_status'),
    lastTouchAt: ts(row, 'last_touch_at'),
    lastTouchChannel: str(row, 'last_touch_channel'),
    aiSummary: str(row, 'ai_summary'),
    phoneNumber: str(row, 'phone_number'),
    phoneType: str(row, 'phone_type'),
    isArchived: bool(row, 'is_archived'),
    isSelf: bool(row, 'is_self'),
    dataSource: str(row, 'data_source'),
    createdAt: ts(row, 'created_at'),
  })

/** A person's company. When the linked company record has another name, the person's own word counts and the link goes. */
export function contactCompanyIdentity(row: Row) {
  const name = str(row, 'current_company_name')
  const recordName = str(row, 'current_company_record_name')
  const isOther = Boolean(name && recordName && normalizeName(name) !== normalizeName(recordName))
  return {
    currentCompanyName: name,
    currentCompanyGid: isOther ? null : str(row, 'current_company_gid'),
    currentCompanyWebsite: isOther ? null : str(row, 'current_company_website'),
    currentCompanyLogoUrl: isOther ? null : str(row, 'current_company_logo_url'),
  }
}

const normalizeName = (name: string) =>
  decodeHtmlEntities(name).normalize('NFKC').trim().replace(/\s+/g, ' ').toLowerCase()

/** The address to write to. */
export function getPreferredContactEmail({
  primaryEmail,
  workEmail,
  personalEmail,
}: Pick<Contact, 'primaryEmail' | 'workEmail' | 'personalEmail'>): string | null {
  return [primaryEmail, workEmail, personalEmail].map(email => email?.trim()).find(Boolean) ?? null
}
