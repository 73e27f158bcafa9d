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
  await transaction.query(
    `UPDATE contact_identities SET contact_id = NULL, resolution = 'different', revision = revision + 1
     WHERE contact_id = $1 AND id = ANY ($2::uuid[])`,
    [id, removedIdentityIds],
  )
}
