import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { sql, type Sql } from '@zenqo/local-db/schema/sql.ts'

/** The newest rows about one person or company. `subjectId` may be a column of an enclosing query. */
export type SubjectQuery = (scope: AccountScope, subjectId: string | Sql, limit: number) => Sql<Row>

export const contactNotesSql: SubjectQuery = ({ userId, workspaceId }, contactId, limit) => sql`
  SELECT * FROM contact_notes WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND contact_id = ${contactId}
  ORDER BY created_at DESC, id DESC LIMIT ${limit}`

export const companyNotesSql: SubjectQuery = ({ userId, workspaceId }, companyId, limit) => sql`
  SELECT * FROM company_notes WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND company_id = ${companyId}
  ORDER BY created_at DESC, id DESC LIMIT ${limit}`

/** Notes that were written on another subject and mention this one. They are filed under this one, unpinned. */
export const taggedNotesSql: SubjectQuery = ({ userId, workspaceId }, subjectId, limit) => {
  const columns = sql`n.id, n.content, n.content_plain, n.mentions, n.company_mentions, false AS pinned,
    n.is_ai_generated, n.created_at, n.updated_at, ${subjectId}::uuid AS contact_id`
  const isTagged = sql`n.user_id = ${userId} AND n.workspace_id = ${workspaceId} AND n.tagged_ids @> ARRAY[${subjectId}::uuid]`
  return sql`
    SELECT ${columns}, 'contact' AS from_kind, n.contact_id AS from_id,
      COALESCE((SELECT full_name FROM contacts WHERE id = n.contact_id AND workspace_id = n.workspace_id), 'a contact') AS from_name
    FROM contact_notes AS n WHERE ${isTagged} AND n.contact_id <> ${subjectId}
    UNION ALL
    SELECT ${columns}, 'company', n.company_id,
      COALESCE((SELECT company_name FROM user_companies
        WHERE global_company_id = n.company_id AND workspace_id = n.workspace_id LIMIT 1), 'a company')
    FROM company_notes AS n WHERE ${isTagged} AND n.company_id <> ${subjectId}
    ORDER BY created_at DESC, id DESC LIMIT ${limit}`
}

export const contactTouchesSql: SubjectQuery = ({ userId, workspaceId }, contactId, limit) => sql`
  SELECT * FROM contact_touches WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND contact_id = ${contactId}
  ORDER BY occurred_at DESC, id DESC LIMIT ${limit}`

/** A change has no user of its own: it belongs to its contact's. */
export const contactLinkedinSql: SubjectQuery = ({ userId, workspaceId }, contactId, limit) => sql`
  SELECT p.* FROM linkedin_profile_changes AS p JOIN contacts AS c ON c.id = p.contact_id AND c.workspace_id = p.workspace_id
  WHERE c.user_id = ${userId} AND p.workspace_id = ${workspaceId} AND p.contact_id = ${contactId}
  ORDER BY p.detected_at DESC, p.id DESC LIMIT ${limit}`
