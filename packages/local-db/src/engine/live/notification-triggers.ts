import type { EngineTransaction } from '../engine.ts'
import { quoteIdentifier } from '../statements/quote-identifier.ts'

// Each table notifies its changes on a channel of its own, through a trigger that bears the oids of schema and table.
// A store rebuilt from a dump keeps the triggers' names while its tables get new oids.

export interface TableRecord {
  tableName: string
  schemaName: string
  tableOid: number
  schemaOid: number
}

/** `key`: a schema's and a table's oid, as the trigger's name has them. */
interface Trigger {
  tableOid: number
  key: string
}

export const tableKey = (table: TableRecord) => `${table.schemaOid}_${table.tableOid}`
export const changeChannel = (key: string) => `table_change__${key.replace('_', '__')}`

const triggerName = (key: string) => `_notify_trigger_${key}`
const functionName = (key: string) => `_notify_${key}`
const functionBody = (key: string) => `BEGIN PERFORM pg_notify('${changeChannel(key)}', ''); RETURN NULL; END;`
const qualifiedName = ({ schemaName, tableName }: TableRecord) =>
  `${quoteIdentifier(schemaName)}.${quoteIdentifier(tableName)}`

/** The triggers that are exactly as this module makes them. To compare names and bodies in SQL would be slower. */
async function validTriggers(tx: EngineTransaction): Promise<Trigger[]> {
  const { rows } = await tx.query<{ tableOid: number; name: string; calls: string; body: string }>(
    `SELECT tgrelid AS "tableOid", tgname AS name, proname AS calls, prosrc AS body
     FROM pg_trigger, LATERAL (SELECT * FROM pg_proc WHERE oid = tgfoid OFFSET 0) AS called
     WHERE tgtype = 28 -- after INSERT, UPDATE or DELETE, once a statement
       AND tgenabled = 'O' AND NOT tgisinternal AND tgparentid = 0
       AND tgconstraint = 0 AND NOT tgdeferrable AND NOT tginitdeferred
       AND tgnargs = 0 AND cardinality(tgattr) = 0 AND tgqual IS NULL
       AND tgoldtable IS NULL AND tgnewtable IS NULL
       AND pronamespace = 'public'::regnamespace AND proowner = current_user::regrole
       AND prokind = 'f' AND pronargs = 0 AND prorettype = 'trigger'::regtype AND NOT proretset
       AND NOT prosecdef AND NOT proleakproof AND NOT proisstrict AND provolatile = 'v' AND proparallel = 'u'
       AND proconfig IS NULL AND prolang = (SELECT oid FROM pg_language WHERE lanname = 'plpgsql')`,
  )
  return rows.flatMap(({ tableOid, name, calls, body }) => {
    const [, key] = /^_notify_trigger_(\d+_\d+)$/.exec(name) ?? []
    const isOurs = key && calls === functionName(key) && body.replaceAll(/\s+/g, ' ').trim() === functionBody(key)
    return isOurs ? [{ tableOid, key }] : []
  })
}

/**
 * Ensures that these tables have change notifications. `seen` has the keys of those that are known to have them.
 * Returns the keys of the others, which the caller adds to `seen` once the transaction has committed. With `strict` it
 * creates nothing, and fails where it would have to.
 */
export async function ensureTriggers(
  tx: EngineTransaction,
  tables: readonly TableRecord[],
  seen: ReadonlySet<string>,
  strict = false,
): Promise<string[]> {
  const unseen = tables.filter(table => !seen.has(tableKey(table)))
  if (unseen.length > 0) await createMissing(tx, unseen, await validTriggers(tx), strict)
  return unseen.map(tableKey)
}

async function createMissing(tx: EngineTransaction, tables: readonly TableRecord[], valid: Trigger[], strict: boolean) {
  const missing = tables.filter(
    table => !valid.some(({ tableOid, key }) => tableOid === table.tableOid && key === tableKey(table)),
  )
  if (missing.length === 0) return
  if (strict) throw new Error('Live notification schema requires preparation')
  tx._zenqoRequireDurableCommit()
  await tx.exec(missing.map(createTrigger).join('\n'))
}

function createTrigger(table: TableRecord) {
  const key = tableKey(table)
  const trigger = quoteIdentifier(triggerName(key))
  const notify = `public.${quoteIdentifier(functionName(key))}()`
  return `
    DROP TRIGGER IF EXISTS ${trigger} ON ${qualifiedName(table)};
    DROP FUNCTION IF EXISTS ${notify};
    CREATE FUNCTION ${notify} RETURNS TRIGGER
      LANGUAGE plpgsql VOLATILE CALLED ON NULL INPUT SECURITY INVOKER PARALLEL UNSAFE
      AS $zenqo$${functionBody(key)}$zenqo$;
    ALTER FUNCTION ${notify} RESET ALL;
    CREATE TRIGGER ${trigger} AFTER INSERT OR UPDATE OR DELETE ON ${qualifiedName(table)}
      FOR EACH STATEMENT EXECUTE FUNCTION ${notify};`
}

/** Removes triggers that bear earlier oids, and creates the missing ones in `public`. Returns all tables' keys. */
export async function prepareTriggers(tx: EngineTransaction): Promise<string[]> {
  const valid = await validTriggers(tx)
  const { rows: tables } = await tx.query<TableRecord>(
    `SELECT relname AS "tableName", 'public' AS "schemaName", oid AS "tableOid", relnamespace AS "schemaOid"
     FROM pg_class WHERE relnamespace = 'public'::regnamespace AND relkind = 'r'`,
  )
  const removals = tables.flatMap(table =>
    valid
      .filter(({ tableOid, key }) => tableOid === table.tableOid && key !== tableKey(table))
      .map(({ key }) => `DROP TRIGGER ${quoteIdentifier(triggerName(key))} ON ${qualifiedName(table)};`),
  )
  if (removals.length > 0) {
    tx._zenqoRequireDurableCommit()
    await tx.exec(removals.join('\n'))
  }
  await createMissing(tx, tables, valid, false)
  return tables.map(tableKey)
}
