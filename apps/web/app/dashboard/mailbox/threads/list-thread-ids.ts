/*
 * Pages through a thread's message ids, each query starting after the last id collected so far.
 */
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import { compileSql } from '@zenqo/local-db/schema/sql.ts'
import { THREAD_IDS_PAGE_SIZE, threadMessageIdsSql } from './thread-queries.ts'

/** The ids of all the thread's messages in the mirror, ascending, without drafts. */
export async function listThreadIds(db: AdmittedDb, scope: AccountScope, seedId: string): Promise<string[]> {
  const ids: string[] = []
  for (;;) {
    // Null asks for the first page. The cursor works only because ids arrive in ascending order.
    const { sql, params } = compileSql(threadMessageIdsSql(scope, seedId, ids.at(-1) ?? null))
    const { rows } = await db.query<{ id: string }>(sql, params)
    ids.push(...rows.map(({ id }) => id))
    // A short page is the last; a full one costs another query, possibly empty.
    if (rows.length < THREAD_IDS_PAGE_SIZE) return ids
  }
}
