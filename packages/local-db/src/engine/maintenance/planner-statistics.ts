import { errorMessage } from '@zenqo/contracts/error-message.ts'
import type { SqlRunner } from '../sql-runner.ts'
import { createLogger, type StructuredLogger } from '../logging/logger.ts'

/**
 * By the rules of the database's own autovacuum, which does not run here. Every start asks this, so it reads no
 * view of statistics and opens no table: the first use of either costs more than all the rest.
 */
const STALE_TABLES_SQL = `
  SELECT format('%I.%I', 'public', relname) AS name FROM pg_class
  WHERE relnamespace = 'public'::regnamespace AND relkind IN ('r', 'm') AND ($1::text[] IS NULL OR relname = ANY ($1))
    AND (
      (reltuples < 0 AND (pg_stat_file(pg_relation_filepath(oid), true)).size > 0)
      OR (reltuples = 0 AND pg_stat_get_live_tuples(oid) > 0)
      OR (greatest(reltuples, pg_stat_get_live_tuples(oid)) > 0
        AND (SELECT true FROM pg_statistic WHERE starelid = pg_class.oid LIMIT 1) IS NULL)
      OR pg_stat_get_mod_since_analyze(oid) > current_setting('autovacuum_analyze_threshold')::float8
        + current_setting('autovacuum_analyze_scale_factor')::float8 * greatest(reltuples, 0)
    )
  ORDER BY oid`

/**
 * Analyses the tables whose statistics are missing or stale, so that queries get sound plans. Without a list it looks
 * at all tables. It never fails: plans are merely worse then.
 */
export async function refreshPlannerStatistics(
  engine: Pick<SqlRunner, 'query'>,
  tables?: readonly string[],
  logger: StructuredLogger = createLogger(),
) {
  if (tables?.length === 0) return
  try {
    await engine.query('SELECT pg_stat_force_next_flush(), pg_stat_clear_snapshot()')
    const { rows } = await engine.query<{ name: string }>(STALE_TABLES_SQL, [tables ?? null])
    // One at a time: of a large table it takes about a second, and others can go in between.
    for (const { name } of rows) await engine.query(`ANALYZE ${name}`)
  } catch (error) {
    logger.warn('local-db.planner-statistics.failed', { error: errorMessage(error) })
  }
}
