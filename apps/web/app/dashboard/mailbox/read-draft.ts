import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import { compileSql, type Sql } from '@zenqo/local-db/schema/sql.ts'
import { type DraftByIdRecord, rowToDraftById } from './draft-record.ts'
import { draftByIdSql, draftSyncStateSql, sentComposeDraftSql } from './drafts/draft-queries.ts'

async function readOne<Row>(db: LocalDb, query: Sql<Row>): Promise<Row | undefined> {
  const { sql, params } = compileSql(query)
  return (await db.query<Row>(sql, params)).rows[0]
}

/** Reads the draft as it is stored now. A live query may still report what stood there before the last save. */
export async function readDraft(db: LocalDb, scope: AccountScope, draftId: string): Promise<DraftByIdRecord | null> {
  const row = await readOne(db, draftByIdSql(draftId, scope))
  return row ? rowToDraftById(row) : null
}

export const isDraftSent = async (db: LocalDb, scope: AccountScope, draftId: string) =>
  (await readOne(db, sentComposeDraftSql(draftId, scope))) !== undefined

/** Whether the server lacks what was saved here: the draft was deleted elsewhere, or its last save was refused. */
export async function isMissingOnServer(db: LocalDb, scope: AccountScope, draftId: string): Promise<boolean> {
  if (await isDraftSent(db, scope, draftId)) return false
  const sync = await readOne(db, draftSyncStateSql(scope.workspaceId, draftId))
  return sync?.rejected_at != null || (await readDraft(db, scope, draftId)) === null
}
