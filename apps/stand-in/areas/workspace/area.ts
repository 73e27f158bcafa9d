/*
 * Reads and renames the workspace of the signed-in account. Both routes go through
 * `readWorkspace`, which joins the workspace with its members, a revision and whether this user
 * may rename it. A rename checks that permission, then the revision, and answers with a second
 * read in the same transaction, which gives the caller the revision for its next rename.
 */
import {
  workspaceRenameSchema,
  type WorkspaceMember,
  type WorkspaceSettings,
} from '@zenqo/contracts/settings/workspace.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { queryRows, type Queryable } from '../../database/query.ts'
import { readBody } from '../../http/read-body.ts'
import { HttpError } from '../../http/responses.ts'
import { defineArea } from '../area.ts'

export default defineArea(({ signedIn, database }) => ({
  'GET /api/workspace': signedIn(async ({ account }) =>
    Response.json(await database.read(on => readWorkspace(on, account))),
  ),
  'PATCH /api/workspace': signedIn(async ({ request, account }) => {
    const { name, revision } = await readBody(request, workspaceRenameSchema)
    return database.write(async on => {
      const workspace = await readWorkspace(on, account)
      if (!workspace.canRename) throw new HttpError(403, { error: 'forbidden' })
      // If two clients both hold revision A and one renames, the row moves on to B; the other,
      // still sending A, gets 409 and doesn't overwrite the new name.
      if (workspace.revision !== revision) throw new HttpError(409, { error: 'stale_revision' })
      // Writing the time changes the revision even when the name stays the same, because the hash
      // covers both.
      await queryRows(
        on,
        sql`UPDATE workspaces SET name = ${name}, updated_at = clock_timestamp() WHERE id = ${workspace.id}`,
      )
      return Response.json(await readWorkspace(on, account))
    })
  }),
}))

async function readWorkspace(on: Queryable, { userId, workspaceId }: AccountScope): Promise<WorkspaceSettings> {
  // `canRename` compares the owner's id with the user's; the role in the member list plays no
  // part.
  const [workspace] = await queryRows(
    on,
    sql<Omit<WorkspaceSettings, 'members'>>`
      SELECT id, name, is_personal AS "isPersonal", to_json(created_at) AS "createdAt",
        md5(updated_at::text || name) AS revision, owner_id = ${userId} AS "canRename"
      FROM workspaces WHERE id = ${workspaceId}`,
  )
  if (!workspace) throw new HttpError(404, { error: 'not_found' })
  // The inner join leaves out a member who has no profile.
  const members = await queryRows(
    on,
    sql<WorkspaceMember>`
      SELECT m.user_id AS "userId", p.name, m.role, to_json(m.joined_at) AS "joinedAt",
        m.user_id = ${userId} AS "isCurrent"
      FROM workspace_members m JOIN profiles p ON p.id = m.user_id
      WHERE m.workspace_id = ${workspaceId} ORDER BY m.created_at`,
  )
  return { ...workspace, members }
}
