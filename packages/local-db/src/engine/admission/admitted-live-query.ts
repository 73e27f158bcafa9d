import type { AccountScope } from './account-scope.ts'
import type { Row } from '../engine.ts'

export type AdmittedRow<R = Row> = R & { __zenqo_position: number | null; __zenqo_admitted: boolean }

/**
 * Has a live query also report whether the scope may still be read. It reads the table of revocations, so a revocation
 * calls it back.
 */
export function admittedLiveQuery(sql: string, params: readonly unknown[], { userId, workspaceId }: AccountScope) {
  const source = sql.trim().replace(/;$/, '')
  return {
    sql: `
      WITH __zenqo_result AS (
        SELECT row_number() OVER () AS __zenqo_position, source.* FROM (
          ${source}
        ) AS source
      ), __zenqo_access AS (
        SELECT NOT EXISTS (
          SELECT FROM _sync_revocations
          WHERE user_id = $${params.length + 1}::uuid AND workspace_id = $${params.length + 2}::uuid
        ) AS __zenqo_admitted
      )
      SELECT __zenqo_result.*, __zenqo_admitted
      FROM __zenqo_access LEFT JOIN __zenqo_result ON __zenqo_admitted
      ORDER BY __zenqo_position`,
    params: [...params, userId, workspaceId],
  }
}

/** The rows as the caller asked for them. An empty result came as one row that only carries the access flag. */
export const admittedLiveRows = <R>(rows: readonly AdmittedRow<R>[]): R[] =>
  rows.filter(row => row.__zenqo_position !== null).map(({ __zenqo_position, __zenqo_admitted, ...row }) => row as R)
