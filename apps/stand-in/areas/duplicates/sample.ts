import { contacts } from '@zenqo/local-db/schema/tables/people/contacts.ts'
import { identityReviewItems } from '@zenqo/local-db/schema/tables/people/identity-review-items.ts'
import { rowsOf } from '../../sample/table-rows.ts'
import { asText, DAY_MS } from '../../sample/world/moments.ts'
import { createRandom } from '../../sample/world/random.ts'
import { defineSample } from '../../sample/world/world.ts'

const ARCHIVED_PEOPLE = [
  { full_name: 'Barnaby Quillfeather', primary_email: 'barnaby@quillfeather.example' },
  { full_name: 'Odile Vantongeren', linkedin_public_id: 'odile-vantongeren-5f21c0' },
]

/** Archived people, and a WhatsApp number to review. The addresses to review come with their mail, in `handles`. */
export default defineSample(function* ({ seed, owner, now, close }) {
  const random = createRandom(`${seed} duplicates`)
  const ownership = { user_id: owner.userId, workspace_id: owner.workspaceId }
  const daysAgo = (days: number) => asText(now - days * DAY_MS)
  yield rowsOf(
    contacts,
    ARCHIVED_PEOPLE.map((person, index) => ({
      primary_email: null,
      linkedin_public_id: null,
      ...person,
      ...ownership,
      id: random.uuid(),
      relationship_type: 'connection',
      data_source: 'manual',
      is_archived: true,
      archived_at: daysAgo(5 + index * 9),
      created_at: daysAgo(150),
      updated_at: daysAgo(5 + index * 9),
    })),
  )
  const person = close[10 % close.length]!
  yield rowsOf(identityReviewItems, [
    {
      ...ownership,
      id: random.uuid(),
      channel: 'whatsapp',
      identifier: '+447700900901',
      display: '+44 7700 900901',
      presented_names: [`${person.firstName} (harbour)`],
      candidate_ids: [person.id],
      kind: 'match',
      revision: '0',
      status: 'open',
      last_seen_at: daysAgo(1),
      updated_at: daysAgo(1),
    },
  ])
})
