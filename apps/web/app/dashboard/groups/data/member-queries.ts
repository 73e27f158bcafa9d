import { decodeHtmlEntities } from '@zenqo/contracts/html-entities.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'

type MemberType = 'contact' | 'company' | 'email' | 'domain'

export interface GroupMember {
  memberId: string
  contactId: string | null
  companyId: string | null
  memberType: MemberType
  /** "unavailable_contact": the mirror doesn't have the person. */
  memberStatus: MemberType | 'unavailable_contact'
  memberEmail: string | null
  memberDomain: string | null
  fullName: string | null
  primaryEmail: string | null
  photoUrl: string | null
  currentTitle: string | null
  currentCompanyName: string | null
}

/** Newest first, without archived people. */
export const listGroupMembers = (listId: string, { userId, workspaceId }: AccountScope) => sql<GroupMember>`
  SELECT m.id AS "memberId", m.contact_id AS "contactId", m.company_id AS "companyId", m.member_type AS "memberType",
    CASE WHEN m.member_type = 'contact' AND c.id IS NULL THEN 'unavailable_contact' ELSE m.member_type END
      AS "memberStatus",
    m.email AS "memberEmail", m.domain AS "memberDomain", c.full_name AS "fullName", c.primary_email AS "primaryEmail",
    c.photo_url AS "photoUrl", c.current_title AS "currentTitle", c.current_company_name AS "currentCompanyName"
  FROM contact_list_members AS m
  JOIN contact_lists AS l ON l.id = m.list_id AND l.user_id = m.user_id AND l.workspace_id = m.workspace_id
  LEFT JOIN contacts AS c ON c.id = m.contact_id AND m.member_type = 'contact'
    AND c.user_id = m.user_id AND c.workspace_id = m.workspace_id
  WHERE m.list_id = ${listId} AND m.user_id = ${userId} AND m.workspace_id = ${workspaceId}
    AND c.is_archived IS NOT TRUE
  ORDER BY m.added_at DESC NULLS LAST, m.id`

const decode = (text: string | null) => text && decodeHtmlEntities(text)

export const decodeMember = (member: GroupMember): GroupMember => ({
  ...member,
  fullName: decode(member.fullName),
  currentTitle: decode(member.currentTitle),
  currentCompanyName: decode(member.currentCompanyName),
})
