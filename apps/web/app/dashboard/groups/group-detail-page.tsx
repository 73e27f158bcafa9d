import type { ListedContact } from '@zenqo/local-db/display/contact.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useMirrorQuery } from '@zenqo/hooks/live-read/use-mirror-query.ts'
import { peopleList } from '@zenqo/hooks/records/people-lists.ts'
import { LiveList } from '../lists/live-list.tsx'
import { PageBack } from '../navigation/page-back.tsx'
import { expectRecord, useRecordId } from '../navigation/record-page.ts'
import { NO_PEOPLE, readPerson } from '../pieces/person-rows.tsx'
import { Page } from '../pieces/page.tsx'
import { MemberRow } from './member-row.tsx'

const GROUP_SQL = 'SELECT name FROM contact_lists WHERE user_id = $1 AND workspace_id = $2 AND id = $3'
const membersOf = (id: string) =>
  peopleList(
    ({ userId, workspaceId }) => sql`
  FROM contact_list_members AS m JOIN contacts AS c ON c.id = m.contact_id
  WHERE m.user_id = ${userId} AND m.workspace_id = ${workspaceId} AND m.list_id = ${id}`,
  )

const NO_MEMBERS = { icon: NO_PEOPLE.icon, title: 'No members yet', body: 'The people of this group appear here.' }

const renderMember = (member: ListedContact) => <MemberRow member={member} />

export default function GroupDetailPage() {
  const id = useRecordId()
  const scope = useDashboardScope()
  const {
    data: [group],
    ...reading
  } = useMirrorQuery<{ name: string }>({
    sql: GROUP_SQL,
    params: [scope?.userId ?? null, scope?.workspaceId ?? null, id],
    acquisitions: tableAcquisitions('contact_lists'),
  })
  expectRecord(group, reading)
  return (
    <Page title={group?.name ?? ''} leading={<PageBack parentHref="/dashboard/groups" parentLabel="Groups" />}>
      <LiveList
        ariaLabel="Members"
        name={`groups.members.${id}`}
        query={membersOf(id)}
        acquisitions={tableAcquisitions('contact_lists', 'contact_list_members')}
        read={readPerson}
        renderRow={renderMember}
        empty={NO_MEMBERS}
      />
    </Page>
  )
}
