import type { EngineTransaction } from '../engine.ts'
import { quoteIdentifier } from '../statements/quote-identifier.ts'

// Each table tells of its changes on a channel of its own, through a trigger that bears the oids of schema and table.
// A store rebuilt from a dump keeps the triggers' names while its tables get new oids.

export interface TableRecord {
  tableName: string
  schemaName: string
  tableOid: number
  schemaOid: number
}

/** `key`: the schema's and the table's oid, as the trigger's name has them. */
type KeyedTable = TableRecord & { key: string }

export const tableKey = (table: TableRecord) => `${table.schemaOid}_${table.tableOid}`
export const changeChannel = (key: string) => `table_change__${key.replace('_', '__')}`

const triggerName = (key: string) => `_notify_trigger_${key}`
const functionName = (key: string) => `_notify_${key}`
const functionBody = (key: string) => `BEGIN PERFORM pg_notify('${changeChannel(key)}', ''); RETURN NULL; END;`
const identity = ({ tableOid, key }: KeyedTable) => `${tableOid}:${key}`
const qualifiedName = ({ schemaName, tableName }: TableRecord) =>
  `${quoteIdentifier(schemaName)}.${quoteIdentifier(tableName)}`

/** The identities of those tables whose trigger under their key is exactly as this module makes it. */
async function validTriggers(tx: EngineTransaction, tables: readonly KeyedTable[]): Promise<Set<string>> {
  if (tables.length === 0) return new Set()
  const expected = tables.map(({ key, tableOid }) => ({ key, table_oid: tableOid, body: functionBody(key) }))
  const { rows } = await tx.query<{ identity: string }>(
    `SELECT expected.table_oid || ':' || expected.key AS identity
     FROM jsonb_to_recordset($1::jsonb) AS expected (key text, table_oid oid, body text)
     JOIN pg_trigger ON tgrelid = expected.table_oid AND tgname = '_notify_trigger_' || expected.key
     JOIN pg_proc ON pg_proc.oid = tgfoid AND proname = '_notify_' || expected.key
     JOIN pg_language ON pg_language.oid = prolang
     WHERE tgtype = 28 -- after INSERT, UPDATE or DELETE, once a statement
       AND tgenabled = 'O' AND NOT tgisinternal AND tgparentid = 0
       AND tgconstraint = 0 AND NOT tgdeferrable AND NOT tginitdeferred
       AND tgnargs = 0 AND cardinality(tgattr::int2[]) = 0 AND tgqual IS NULL
       AND tgoldtable IS NULL AND tgnewtable IS NULL
       AND pronamespace = 'public'::regnamespace AND proowner = current_user::regrole
       AND prokind = 'f' AND pronargs = 0 AND prorettype = 'trigger'::regtype AND NOT proretset
       AND NOT prosecdef AND NOT proleakproof AND NOT proisstrict AND provolatile = 'v' AND proparallel = 'u'
       AND proconfig IS NULL AND lanname = 'plpgsql'
       AND btrim(regexp_replace(prosrc, '\\s+', ' ', 'g')) = expected.body`,
    [JSON.stringify(expected)],
  )
  return new Set(rows.map(row => row.identity))
}

/**
 * Sees to it that these tables tell of their changes, and answers their keys. They join `seen`, whose tables are known
 * to do so, once the transaction has committed. With `strict` it creates nothing, and fails where it would have to.
 */
export async function ensure(
  tx: EngineTransaction,
  tables: readonly TableRecord[],
  seen: ReadonlySet<string>,
  strict = false,
): Promise<string[]> {
  const unseen = tables.map(table => ({ ...table, key: tableKey(table) })).filter(({ key }) => !seen.has(key))
  const valid = await validTriggers(tx, unseen)
  const missing = unseen.filter(table => !valid.has(identity(table)))
  if (missing.length > 0) {
    if (strict) throw new Error('Live notification schema requires preparation')
    tx._zenqoRequireDurableCommit()
    await tx.exec(missing.map(createTrigger).join('\n'))
  }
  return unseen.map(({ key }) => key)
}

function createTrigger(table: KeyedTable) {
  const trigger = quoteIdentifier(triggerName(table.key))
  const notify = `public.${quoteIdentifier(functionName(table.key))}()`
  return `
    DROP TRIGGER IF EXISTS ${trigger} ON ${qualifiedName(table)};
    DROP FUNCTION IF EXISTS ${notify};
    CREATE FUNCTION ${notify} RETURNS TRIGGER
      LANGUAGE plpgsql VOLATILE CALLED ON NULL INPUT SECURITY INVOKER PARALLEL UNSAFE
      AS $zenqo$${functionBody(table.key)}$zenqo$;
    ALTER FUNCTION ${notify} RESET ALL;
    CREATE TRIGGER ${trigger} AFTER INSERT OR UPDATE OR DELETE ON ${qualifiedName(table)}
      FOR EACH STATEMENT EXECUTE FUNCTION ${notify};`
}

/** Removes the triggers of earlier oids, and has every table of `public` tell of its changes. Answers as `ensure`. */
export async function prepare(tx: EngineTransaction, seen: ReadonlySet<string>): Promise<string[]> {
  const { rows: stale } = await tx.query<KeyedTable>(
    `SELECT relname AS "tableName", nspname AS "schemaName", pg_class.oid AS "tableOid", relnamespace AS "schemaOid",
       substr(tgname, length('_notify_trigger_') + 1) AS key
     FROM pg_class
     JOIN pg_namespace ON pg_namespace.oid = relnamespace
     JOIN pg_trigger ON tgrelid = pg_class.oid
     WHERE nspname = 'public' AND relkind = 'r'
       AND tgname ~ '^_notify_trigger_[0-9]+_[0-9]+$'
       AND tgname <> '_notify_trigger_' || relnamespace || '_' || pg_class.oid`,
  )
  const ours = await validTriggers(tx, stale)
  const retired = stale.filter(table => ours.has(identity(table)))
  if (retired.length > 0) {
    tx._zenqoRequireDurableCommit()
    await tx.exec(
      retired
        .map(table => `DROP TRIGGER ${quoteIdentifier(triggerName(table.key))} ON ${qualifiedName(table)};`)
        .join('\n'),
    )
  }
  const { rows: tables } = await tx.query<TableRecord>(
    `SELECT relname AS "tableName", nspname AS "schemaName", pg_class.oid AS "tableOid", relnamespace AS "schemaOid"
     FROM pg_class
     JOIN pg_namespace ON pg_namespace.oid = relnamespace
     WHERE nspname = 'public' AND relkind = 'r'
     ORDER BY pg_class.oid`,
  )
  return ensure(tx, tables, seen)
}
