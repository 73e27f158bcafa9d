import type { Transaction } from '@electric-sql/pglite'
import { z } from 'zod'
import { places } from '../../sample/world/places.ts'

// A profile is due from its `refresh_due_at` until a device has read it.

export const optionalText = z.string().nullable().catch(null)

const datePart = z.object({ year: z.number(), month: z.number().optional() }).optional()
const dateRange = z.object({ start: datePart, end: datePart }).optional()
const Snapshot = z.object({
  headline: optionalText,
  summary: optionalText,
  locationName: optionalText,
  currentTitle: optionalText,
  currentCompanyName: optionalText,
  currentCompanyUrn: optionalText,
  photoUrl: optionalText,
  positions: z
    .array(
      z.object({
        title: z.string(),
        companyName: z.string(),
        isCurrent: z.boolean(),
        description: optionalText,
        dateRange,
      }),
    )
    .default([]),
  educations: z
    .array(z.object({ schoolName: z.string(), degree: optionalText, fieldOfStudy: optionalText, dateRange }))
    .default([]),
  skills: z.array(z.string()).default([]),
  languages: z.array(z.string()).default([]),
})

export interface ProfileToRead {
  contactId: string
  profileUrn: string | null
  address: string | null
}

/** The priority contact first, due or not. */
export async function findProfilesToRead(transaction: Transaction, limit: number, priorityContactId?: string) {
  const { rows } = await transaction.query<ProfileToRead>(
    `SELECT c.id AS "contactId", p.linkedin_fsd_urn AS "profileUrn", c.linkedin_public_id AS address
     FROM contacts c LEFT JOIN global_profiles p ON p.id = c.global_profile_id
     WHERE p.refresh_due_at <= now() OR (c.id = $2 AND c.linkedin_public_id IS NOT NULL)
     ORDER BY c.id = $2 DESC, p.refresh_due_at, c.id LIMIT $1`,
    [limit, priorityContactId ?? null],
  )
  return rows
}

/** After a read that failed: again in a while, or not at all. */
export async function postponeProfile(transaction: Transaction, urn: string | null, { isFinal }: { isFinal: boolean }) {
  await transaction.query(
    `UPDATE global_profiles SET refresh_due_at = CASE WHEN NOT $2 THEN now() + interval '10 minutes' END
     WHERE linkedin_fsd_urn = $1`,
    [urn, isFinal],
  )
}

const yearAndMonth = (part: z.infer<typeof datePart>) =>
  part && `${part.year}-${String(part.month ?? 1).padStart(2, '0')}`

/** Writes a snapshot to the catalog and to the contacts that it describes. */
export async function saveProfile(
  transaction: Transaction,
  { profileUrn, contactId }: { profileUrn: string | null; contactId?: string | null },
  snapshot: unknown,
) {
  const profile = Snapshot.parse(snapshot)
  const roles = profile.positions.map(({ dateRange, ...role }) => ({
    ...role,
    startDate: yearAndMonth(dateRange?.start),
    endDate: yearAndMonth(dateRange?.end),
  }))
  const schools = profile.educations.map(({ dateRange, ...school }) => ({
    ...school,
    startYear: dateRange?.start?.year,
    endYear: dateRange?.end?.year,
  }))
  const { headline, summary, currentTitle, currentCompanyName, currentCompanyUrn, photoUrl, locationName } = profile
  const facts = [profileUrn, headline, summary, currentTitle, currentCompanyName, currentCompanyUrn, photoUrl]
  const setFacts = `headline = $2, bio = $3, current_title = $4, current_company_name = $5, photo_url = $7,
    current_company_gid = (SELECT id FROM global_companies WHERE linkedin_urn = $6), updated_at = clock_timestamp()`

  await transaction.query(
    `UPDATE global_profiles SET ${setFacts}, location = $8, past_experience = $9, education = $10, skills = $11,
       languages = $12, enrichment_source = 'device', enriched_at = now(), refresh_due_at = NULL
     WHERE linkedin_fsd_urn = $1`,
    [...facts, locationName, ...[roles, schools, profile.skills, profile.languages].map(list => JSON.stringify(list))],
  )
  const { rows } = await transaction.query<{ id: string }>(
    `UPDATE contacts SET ${setFacts}, linkedin_last_synced_at = now()
     WHERE id = $8 OR global_profile_id = (SELECT id FROM global_profiles WHERE linkedin_fsd_urn = $1) RETURNING id`,
    [...facts, contactId ?? null],
  )
  for (const { id } of rows) await locate(transaction, id, locationName)
}

/** Geocodes among the sample's places. */
export async function locate(transaction: Transaction, contactId: string, locationName: string | null) {
  if (!locationName) return
  const place = places.find(({ city, country }) => `${city}, ${country}` === locationName)
  await transaction.query(
    `UPDATE contacts SET location_name = $2, location_city = $3, location_country = $4, latitude = $5, longitude = $6,
       geocoded_at = now(), updated_at = clock_timestamp()
     WHERE id = $1 AND location_name IS DISTINCT FROM $2`,
    [
      contactId,
      locationName,
      place?.city ?? null,
      place?.country ?? null,
      place?.latitude ?? null,
      place?.longitude ?? null,
    ],
  )
}
