import { isUuid } from '@zenqo/contracts/fields.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { ownedBy, readRows } from '../../database/query.ts'
import type { ServerDatabase } from '../../database/server-database.ts'
import { HttpError } from '../../http/responses.ts'

/** Of the conversation with the alias `c`: "texting" or "app". */
export const SURFACE = sql`coalesce(c.metadata ->> 'surface', 'app')`

/** Ends the request with 404 when the account has no such conversation. */
export async function readConversation(database: ServerDatabase, account: AccountScope, id: string) {
  const query = sql<{ id: string; title: string | null; updatedAt: Date; isArchived: boolean }>`
    SELECT id, title, updated_at AS "updatedAt", is_archived <> 0 AS "isArchived"
    FROM chat_conversations c WHERE id = ${id} AND ${ownedBy(account, 'c')}`
  const [conversation] = isUuid(id) ? await readRows(database, query) : []
  if (!conversation) throw new HttpError(404, { code: 'NOT_FOUND', message: 'There is no such conversation.' })
  return conversation
}
