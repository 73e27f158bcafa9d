import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import { compileSql, type Sql } from '@zenqo/local-db/schema/sql.ts'
import { type DraftByIdRecord, rowToDraftById } from './draft-record.ts'
import { draftByIdSql, sentComposeDraftSql } from './drafts/draft-queries.ts'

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

/** Whether a draft that was saved here has been deleted elsewhere. */
export const isDraftGone = async (db: LocalDb, scope: AccountScope, draftId: string) =>
  (await readDraft(db, scope, draftId)) === null && !(await isDraftSent(db, scope, draftId))
