import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { SqlRunner } from '@zenqo/local-db/engine/sql-runner.ts'
import { compileSql, sql, type Sql, sqlText } from '@zenqo/local-db/schema/sql.ts'
import type { ServerDatabase } from './server-database.ts'

/** A database or a transaction. */
export type Queryable = Pick<SqlRunner, 'query'>

export async function queryRows<Row>(on: Queryable, query: Sql<Row>): Promise<Row[]> {
  const { sql: text, params } = compileSql(query)
  return (await on.query<Row>(text, params)).rows
}

/** One query that changes nothing. */
export const readRows = <Row>(database: ServerDatabase, query: Sql<Row>) =>
  database.read(reader => queryRows(reader, query))

/** One statement in a transaction of its own. */
export const writeRows = <Row>(database: ServerDatabase, query: Sql<Row>) =>
  database.write(transaction => queryRows(transaction, query))

/** The condition that a row of the table with this alias belongs to the account. */
export const ownedBy = ({ userId, workspaceId }: AccountScope, alias: string) =>
  sql`${sqlText(alias)}.user_id = ${userId} AND ${sqlText(alias)}.workspace_id = ${workspaceId}`

/** Ignores case, and gives no character of `text` a special meaning. */
export const contains = (column: Sql, text: string | Sql) => sql`strpos(lower(${column}), lower(${text}::text)) > 0`
