import type { Transaction } from '@electric-sql/pglite'
import type { ExportContact } from '@zenqo/contracts/linkedin/contact-export.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { z } from 'zod'
import { recountCompanies } from './companies.ts'
import { locate, optionalText } from './profiles.ts'

const Attributes = z.object({
  publicIdentifier: optionalText,
  linkedinFsdUrn: optionalText,
  firstName: optionalText,
  lastName: optionalText,
  headline: optionalText,
  company: optionalText,
  companyUrn: optionalText,
  location: optionalText,
})
type Person = ExportContact & z.infer<typeof Attributes>

interface KnownContact {
  id: string
  urn: string | null
  publicId: string | null
  headline: string | null
  relationship: string
  isSelf: boolean
}

/** Upserts by URN or public id. The profiles of new and changed people fall due; their URNs are returned. */
export async function importContacts(transaction: Transaction, account: AccountScope, contacts: ExportContact[]) {
  const people = contacts.map(contact => ({ ...contact, ...Attributes.parse(contact.attributes ?? {}) }))
  const known = await findKnown(transaction, account, people)
  const counts = { created: 0, updated: 0, duplicates: 0, total: people.length }
  const dueUrns: string[] = []

  for (const person of people) {
    const contact = match(known, person)
    const staysLead = contact?.relationship === 'lead' && person.relationshipType !== 'connection'
    if (contact?.headline === person.headline && (contact.relationship === 'connection' || staysLead)) {
      counts.duplicates++
      continue
    }
    counts[contact ? 'updated' : 'created']++
    await savePerson(transaction, contact?.id ?? (await addContact(transaction, account, person)), person)
    if (person.linkedinFsdUrn && !person.isSelf) dueUrns.push(person.linkedinFsdUrn)
  }
  if (counts.duplicates < counts.total) await recountCompanies(transaction, account)
  return { counts, dueUrns }
}

async function findKnown(transaction: Transaction, { userId }: AccountScope, people: Person[]) {
  const { rows } = await transaction.query<KnownContact>(
    `SELECT c.id, p.linkedin_fsd_urn AS urn, c.linkedin_public_id AS "publicId", c.headline,
       c.relationship_type AS relationship, c.is_self AS "isSelf"
     FROM contacts c LEFT JOIN global_profiles p ON p.id = c.global_profile_id
     WHERE c.user_id = $1 AND (p.linkedin_fsd_urn = ANY($2) OR c.linkedin_public_id = ANY($3) OR c.is_self)`,
    [userId, people.flatMap(one => one.linkedinFsdUrn ?? []), people.flatMap(one => one.publicIdentifier ?? [])],
  )
  return rows
}

function match(known: KnownContact[], { isSelf, linkedinFsdUrn, publicIdentifier }: Person) {
  if (isSelf) return known.find(contact => contact.isSelf)
  return (
    known.find(({ urn }) => urn !== null && urn === linkedinFsdUrn) ??
    known.find(({ publicId }) => publicId !== null && publicId === publicIdentifier)
  )
}

async function addContact(transaction: Transaction, { userId, workspaceId }: AccountScope, person: Person) {
  const { name, firstName, lastName, isSelf = false } = person
  const { rows } = await transaction.query<{ id: string }>(
    `INSERT INTO contacts (user_id, workspace_id, full_name, first_name, last_name, is_self, data_source)
     VALUES ($1, $2, $3, $4, $5, $6, 'linkedin_import') RETURNING id`,
    [userId, workspaceId, name, firstName, lastName, isSelf],
  )
  return rows[0]!.id
}

async function savePerson(transaction: Transaction, contactId: string, person: Person) {
  const { publicIdentifier, linkedinFsdUrn, isSelf = false } = person
  const { rows: profiles } = await transaction.query<{ id: string }>(
    `INSERT INTO global_profiles (linkedin_public_id, linkedin_fsd_urn, full_name, refresh_due_at)
     SELECT $1::text, $2::text, $3, CASE WHEN NOT $4 THEN now() END WHERE $1 IS NOT NULL AND $2 IS NOT NULL
     ON CONFLICT (linkedin_fsd_urn) DO UPDATE
       SET linkedin_public_id = excluded.linkedin_public_id, refresh_due_at = excluded.refresh_due_at
     RETURNING id`,
    [publicIdentifier, linkedinFsdUrn, person.name, isSelf],
  )
  await transaction.query(
    `UPDATE contacts SET
       global_profile_id = coalesce($2, global_profile_id), linkedin_public_id = $3, linkedin_url = $4,
       photo_url = coalesce(photo_url, $5), headline = $6, current_title = $7, current_company_name = $8,
       current_company_gid = (SELECT id FROM global_companies WHERE linkedin_urn = $9),
       relationship_type = CASE WHEN $10 THEN 'connection' ELSE relationship_type END,
       linkedin_last_synced_at = now(), updated_at = clock_timestamp()
     WHERE id = $1`,
    [
      contactId,
      profiles[0]?.id ?? null,
      publicIdentifier,
      person.linkedinUrl ?? null,
      person.photoUrl || null,
      person.headline,
      person.title ?? null,
      person.company,
      person.companyUrn,
      person.relationshipType === 'connection',
    ],
  )
  await locate(transaction, contactId, person.location)
}
