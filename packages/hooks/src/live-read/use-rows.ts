import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { compileSql, type Sql } from '@zenqo/local-db/schema/sql.ts'
import { useDashboardScope } from '../dashboard-scope.ts'
import { useMirrorQuery, type MirrorQueryOptions, type MirrorQueryResult } from './use-mirror-query.ts'

/** Builds a query for the dashboard's user and workspace. Null reads nothing. */
export type ScopedQuery<Row> = (scope: AccountScope) => Sql<Row> | null

/** A list that is read a page at a time. `from` holds FROM and WHERE, and also counts; `page` is LIMIT and OFFSET. */
export interface ListQuery<Row> {
  from: (scope: AccountScope) => Sql
  rows: (from: Sql, page: Sql) => Sql<Row>
}

const NO_QUERY = { sql: '', params: [] }

/** The typed rows of a live query on the mirror. */
export function useRows<Row, Item = Row>(
  build: ScopedQuery<Row>,
  options: Omit<MirrorQueryOptions<Row, Item>, 'sql' | 'params' | 'enabled'> = {},
): MirrorQueryResult<Item> {
  const scope = useDashboardScope()
  const query = scope && build(scope)
  return useMirrorQuery<Row, Item>({ ...options, ...(query ? compileSql(query) : NO_QUERY), enabled: query !== null })
}
