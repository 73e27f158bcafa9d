import { contactListMembers, contactLists } from '@zenqo/local-db/schema/tables/groups/contact-lists.ts'
import { contacts } from '@zenqo/local-db/schema/tables/people/contacts.ts'
import { rowsOf, type TableRows } from '../../sample/table-rows.ts'
import { asText, DAY_MS } from '../../sample/world/moments.ts'
import type { Owner } from '../../sample/world/owner.ts'
import type { Person } from '../../sample/world/people.ts'
import { createRandom } from '../../sample/world/random.ts'
import type { Touch } from '../../sample/world/touches.ts'
import { defineSample } from '../../sample/world/world.ts'

interface Group {
  name: string
  colour: string
  /** Marks a group that the system keeps itself. */
  tag?: 'top_20' | 'nurture' | 'saved'
  size: number
  suits: (person: Person) => boolean
}

const GROUPS: Group[] = [
  { name: 'Top 20', colour: '#c9a227', tag: 'top_20', size: 17, suits: () => true },
  { name: 'Nurture', colour: '#4f8a5b', tag: 'nurture', size: 25, suits: () => true },
  { name: 'Saved', colour: '#5b6c8a', tag: 'saved', size: 9, suits: () => true },
  { name: 'Investors', colour: '#7a4fa3', size: 20, suits: ({ company }) => company.industry === 'Investment' },
  { name: 'Port operators', colour: '#2b6777', size: 20, suits: ({ company }) => company.industry === 'Logistics' },
  { name: 'Press', colour: '#b5533c', size: 12, suits: ({ company }) => company.industry === 'Media' },
  { name: 'Friends in London', colour: '#d08c60', size: 12, suits: ({ place }) => place.city === 'London' },
  {
    name: 'Speakers for the autumn',
    colour: '#3d5a80',
    size: 8,
    suits: ({ career }) => career.skills.includes('Public speaking'),
  },
]

/** The system's own groups hold the people with the most contact. */
function* groupRows(
  seed: string,
  owner: Owner,
  now: number,
  people: readonly Person[],
  touches: readonly Touch[],
): Generator<TableRows> {
  const random = createRandom(`${seed} groups`)
  const ownership = { user_id: owner.userId, workspace_id: owner.workspaceId }
  const createdAt = asText(now - 180 * DAY_MS)
  const groups = GROUPS.map(group => ({ ...group, id: random.uuid() }))
  yield rowsOf(
    contactLists,
    groups.map((group, index) => ({
      ...ownership,
      id: group.id,
      name: group.name,
      color: group.colour,
      smart_rules: group.tag ? { computedGroupTags: [group.tag] } : null,
      sort_order: index,
      created_at: createdAt,
      updated_at: createdAt,
    })),
  )

  const counts = new Map<string, number>()
  for (const { contactId } of touches) counts.set(contactId, (counts.get(contactId) ?? 0) + 1)
  const closestFirst = [...people].sort((a, b) => (counts.get(b.id) ?? 0) - (counts.get(a.id) ?? 0))
  yield rowsOf(
    contactListMembers,
    groups.flatMap(group =>
      closestFirst
        .filter(group.suits)
        .slice(0, group.size)
        .map(person => ({
          ...ownership,
          id: random.uuid(),
          list_id: group.id,
          contact_id: person.id,
          added_at: asText(now - random.integer(1, 170) * DAY_MS),
        })),
    ),
  )

  // Members that are not people.
  const press = groups.find(({ name }) => name === 'Press')!
  const member = () => ({ ...ownership, id: random.uuid(), list_id: press.id, added_at: createdAt })
  yield rowsOf(contactListMembers, [{ ...member(), member_type: 'email', email: 'desk@harbour-news.example' }])
  yield rowsOf(contactListMembers, [{ ...member(), member_type: 'domain', domain: 'quay-weekly.example' }])
  yield rowsOf(contactListMembers, [{ ...member(), member_type: 'company', company_id: people[0]!.company.id }])

  // An archived member counts, but has no row.
  const archivedId = random.uuid()
  const archivedAt = asText(now - 23 * DAY_MS)
  yield rowsOf(contacts, [
    {
      ...ownership,
      id: archivedId,
      full_name: 'Teodor Halvardsen',
      primary_email: 'teodor@postbox.example',
      linkedin_public_id: 'teodor-halvardsen',
      relationship_type: 'connection',
      data_source: 'manual',
      is_archived: true,
      archived_at: archivedAt,
      created_at: createdAt,
      updated_at: archivedAt,
    },
  ])
  yield rowsOf(contactListMembers, [{ ...member(), contact_id: archivedId }])
}

export default defineSample(({ seed, owner, now, close, touches }) => groupRows(seed, owner, now, close, touches))
