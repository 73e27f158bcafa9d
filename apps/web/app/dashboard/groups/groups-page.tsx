import type { ListQuery } from '@zenqo/hooks/live-read/use-rows.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { isRecord, list, num, str } from '@zenqo/local-db/display/read-fields.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { PersonAvatarStack, type StackedPerson } from '@zenqo/ui/people/person-avatar-stack.tsx'
import { LiveList } from '../lists/live-list.tsx'
import { Page } from '../pieces/page.tsx'
import { RecordRow } from '../pieces/record-row.tsx'
import { SearchButton } from '../pieces/search-button.tsx'

const GROUPS_QUERY: ListQuery<Row> = {
  from: ({ userId, workspaceId }) =>
    sql`FROM contact_lists AS l WHERE l.user_id = ${userId} AND l.workspace_id = ${workspaceId}`,
  rows: (from, page) => sql`
  SELECT l.id, l.name,
    (SELECT count(*)::int FROM contact_list_members AS m WHERE m.list_id = l.id) AS member_count,
    ARRAY(
      SELECT jsonb_build_object('id', c.id, 'name', c.full_name, 'src', c.photo_url)
      FROM contact_list_members AS m JOIN contacts AS c ON c.id = m.contact_id
      WHERE m.list_id = l.id ORDER BY m.added_at DESC, m.id LIMIT 3
    ) AS faces
  ${from} ORDER BY l.sort_order, l.name, l.id ${page}`,
}

const COPY = { title: 'Groups', faces: 'Group members', untitled: 'Untitled group' }
const EMPTY = {
  icon: SEMANTIC_ICONS['navigation.groups'],
  title: 'No groups yet',
  body: 'Groups of people that belong together appear here.',
}

interface Group {
  id: string
  name: string
  memberCount: number
  faces: readonly StackedPerson[]
}

const readGroup = (row: Row): Group => ({
  id: String(row['id']),
  name: str(row, 'name') ?? COPY.untitled,
  memberCount: num(row, 'member_count') ?? 0,
  faces: list(row, 'faces')
    .filter(isRecord)
    .map(face => ({ id: String(face['id']), name: str(face, 'name') ?? '', src: str(face, 'src') })),
})

const renderGroup = ({ id, name, memberCount, faces }: Group) => (
  <RecordRow
    leading={<PersonAvatarStack people={faces} label={COPY.faces} />}
    name={name}
    line={memberCount === 1 ? '1 person' : `${memberCount} people`}
    href={`/dashboard/groups/${id}`}
  />
)

const GroupsPage = () => (
  <Page title={COPY.title} trailing={<SearchButton />}>
    <LiveList
      ariaLabel={COPY.title}
      name="groups.hub"
      query={GROUPS_QUERY}
      acquisitions={tableAcquisitions('contact_lists', 'contact_list_members')}
      read={readGroup}
      renderRow={renderGroup}
      empty={EMPTY}
    />
  </Page>
)
export default GroupsPage
