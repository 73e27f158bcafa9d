import { createHash } from 'node:crypto'
import type { ContactChannel } from '@zenqo/contracts/contact-channel.ts'
import type { ContactEditorRecord } from '@zenqo/contracts/contact-editing.ts'
import { isUuid } from '@zenqo/contracts/fields.ts'
import type { HandleChannel } from '@zenqo/contracts/identity-handles.ts'
import { LINKEDIN_ORIGIN } from '@zenqo/contracts/linkedin/addresses.ts'
import { HttpError } from '../../http/responses.ts'
import type { Reader } from '../handles/resolve-handle.ts'

const CHANNELS: Record<HandleChannel, { label: string; href: (value: string) => string }> = {
  email: { label: 'Email', href: value => `mailto:${value}` },
  phone: { label: 'Phone', href: value => `tel:${value}` },
  whatsapp: { label: 'WhatsApp', href: value => `https://wa.me/${value.replace(/\D/g, '')}` },
  linkedin: { label: 'LinkedIn', href: value => `${LINKEDIN_ORIGIN}/in/${encodeURIComponent(value)}` },
}

const RECORD_SQL = `
  SELECT id, full_name AS "fullName", current_company_name AS "currentCompanyName",
    current_company_gid AS "currentCompanyGid", current_title AS "currentTitle", primary_email AS "primaryEmail",
    work_email AS "workEmail", personal_email AS "personalEmail", phone_number AS "phoneNumber",
    location_name AS "locationName", linkedin_url AS "linkedinUrl", photo_url AS "photoUrl",
    COALESCE(relationship_type, 'lead') AS "relationshipType", latitude, longitude, location_city AS "locationCity",
    location_country AS "locationCountry", to_json(updated_at) AS "updatedAt"
  FROM contacts WHERE id = $1 AND user_id = $2`

async function linkedChannelsOf(reader: Reader, contactId: string): Promise<ContactChannel[]> {
  const { rows } = await reader.query<Pick<ContactChannel, 'identityId' | 'channel' | 'value'>>(
    `SELECT id AS "identityId", channel, identifier AS value FROM contact_identities
     WHERE contact_id = $1 ORDER BY channel, identifier`,
    [contactId],
  )
  return rows.map(row => ({ ...row, label: CHANNELS[row.channel].label, href: CHANNELS[row.channel].href(row.value) }))
}

/** Throws a 404 for an unknown contact. The revision digests the content, so that a new touch is no conflict. */
export async function readContactRecord(reader: Reader, userId: string, id: unknown): Promise<ContactEditorRecord> {
  const found = isUuid(id) ? await reader.query<Omit<ContactEditorRecord, 'revision'>>(RECORD_SQL, [id, userId]) : null
  if (!found?.rows[0]) throw new HttpError(404, { error: 'not_found' })
  const { updatedAt, ...fields } = found.rows[0]
  const content = { ...fields, linkedChannels: await linkedChannelsOf(reader, fields.id) }
  return { ...content, updatedAt, revision: createHash('md5').update(JSON.stringify(content)).digest('hex') }
}
