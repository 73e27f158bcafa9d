import { contactIdentities } from '@zenqo/local-db/schema/tables/people/identity-resolution.ts'
import { rowsOf } from '../../sample/table-rows.ts'
import { asText, DAY_MS } from '../../sample/world/moments.ts'
import { createRandom } from '../../sample/world/random.ts'
import { defineSample } from '../../sample/world/world.ts'

/** Every third of the close people has a WhatsApp number and a second address linked to them. */
export default defineSample(function* ({ seed, owner, now, close }) {
  const random = createRandom(`${seed} linked channels`)
  const at = asText(now - 25 * DAY_MS)
  const handles = close.flatMap(({ id, handle }, index) =>
    index % 3 === 0
      ? [
          { contact_id: id, channel: 'whatsapp', identifier: `+447700900${String(index).padStart(3, '0')}` },
          { contact_id: id, channel: 'email', identifier: `${handle}@alumni.example` },
        ]
      : [],
  )
  yield rowsOf(
    contactIdentities,
    handles.map(handle => ({
      ...handle,
      id: random.uuid(),
      user_id: owner.userId,
      workspace_id: owner.workspaceId,
      resolution: 'linked',
      source: 'import',
      first_seen_at: at,
      last_seen_at: at,
      created_at: at,
      updated_at: at,
    })),
  )
})
