import type { ContactUpdate } from '@zenqo/contracts/contact-editing.ts'
import type { Queryable } from '../../database/query.ts'
import { places } from '../../sample/world/places.ts'

const snakeCase = (name: string) => name.replace(/[A-Z]/g, letter => `_${letter.toLowerCase()}`)

/** Places the cities of the sample. Any other location stays without coordinates. */
function geocode(locationName: string | null) {
  const city = locationName?.split(',')[0]?.trim().toLowerCase()
  const place = places.find(known => known.city.toLowerCase() === city)
  return {
    locationCity: place?.city ?? null,
    locationCountry: place?.country ?? null,
    latitude: place?.latitude ?? null,
    longitude: place?.longitude ?? null,
  }
}

function splitName(fullName: string) {
  const [firstName, ...rest] = fullName.split(/\s+/)
  return { firstName, lastName: rest.join(' ') || null }
}

/** Mail that came from an address stays the contact's, also once no field holds that address. */
const KEEP_ADDRESSES_SQL = `
  INSERT INTO contact_identities (user_id, workspace_id, channel, identifier, resolution, contact_id, source)
  SELECT DISTINCT m.user_id, m.workspace_id, 'email', m.from_email, 'linked', c.id, 'correction'
  FROM mailbox_messages AS m JOIN contacts AS c ON c.id = m.from_contact_id
  WHERE c.id = $1 AND NOT m.is_outbound
    AND m.from_email <> ALL (array_remove(ARRAY[c.primary_email, c.work_email, c.personal_email]::text[], NULL))
  ON CONFLICT DO NOTHING`

/** `update` has passed its strict schema, so its keys can name columns. */
export async function updateContact(transaction: Queryable, update: Omit<ContactUpdate, 'expectedRevision'>) {
  const { id, removedIdentityIds = [], ...fields } = update
  const changes = Object.entries({
    ...(fields.fullName !== undefined && splitName(fields.fullName)),
    ...(fields.locationName !== undefined && geocode(fields.locationName)),
    // The old public id would bring the old address back.
    ...(fields.linkedinUrl !== undefined && {
      linkedinPublicId: fields.linkedinUrl?.match(/\/in\/([^/?#]+)/)?.[1] ?? null,
    }),
    ...fields,
  })
  const assignments = changes.map(([name], index) => `${snakeCase(name)} = $${index + 2}, `).join('')
  await transaction.query(`UPDATE contacts SET ${assignments} updated_at = clock_timestamp() WHERE id = $1`, [
    id,
    ...changes.map(([, value]) => value),
  ])
  await transaction.query(KEEP_ADDRESSES_SQL, [id])
  await transaction.query(
    `UPDATE contact_identities SET contact_id = NULL, resolution = 'different', revision = revision + 1
     WHERE contact_id = $1 AND id = ANY ($2::uuid[])`,
    [id, removedIdentityIds],
  )
}
