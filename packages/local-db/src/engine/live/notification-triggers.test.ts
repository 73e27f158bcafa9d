/*
 * Checks against a real database that tables get a notification trigger, that an intact one is
 * left alone, and that an altered one is noticed and made again. The tests run the trigger
 * functions in a transaction and compare the returned table keys and whether a durable commit was
 * asked for. That second value tells a run that changed the catalog from one that only looked at
 * it.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { Engine, EngineTransaction } from '../engine.ts'
import { openTestEngine } from '../testing/open-test-engine.ts'
import { ensureTriggers, prepareTriggers, type TableRecord } from './notification-triggers.ts'

let engine: Engine
beforeAll(async () => {
  engine = await openTestEngine()
})
afterAll(() => engine.close())
beforeEach(async () => {
  // The quote in the name breaks generated SQL that does not escape identifiers. Making the table
  // anew also gives it a new oid, and with that a new key and channel.
  await engine.exec('DROP SCHEMA public CASCADE; CREATE SCHEMA public; CREATE TABLE "odd ""name" (id int)')
})

/**
 * No table is known to have triggers yet, as for an engine that has just started.
 */
const NONE = new Set<string>()

/** Runs in a transaction, and returns whether its commit had to wait for storage. */
async function run(work: (tx: EngineTransaction) => Promise<string[]>) {
  let durable = false
  const keys = await engine._zenqoLiveSubscriptionTransaction(tx => {
    // The hook is replaced by one that notes the call and passes it on, so the commit itself
    // behaves as usual.
    const requireDurableCommit = tx._zenqoRequireDurableCommit
    tx._zenqoRequireDurableCommit = () => {
      durable = true
      requireDurableCommit()
    }
    return work(tx)
  })
  return { keys, durable }
}

async function readTable() {
  const { rows } = await engine.query<TableRecord>(
    `SELECT relname AS "tableName", 'public' AS "schemaName", oid AS "tableOid", relnamespace AS "schemaOid"
     FROM pg_class WHERE relname = 'odd "name'`,
  )
  const table = rows[0]!
  // Both names come from the oids: schema 7 and table 8 give the key `7_8` and the channel
  // `table_change__7__8`.
  return {
    table,
    key: `${table.schemaOid}_${table.tableOid}`,
    channel: `table_change__${table.schemaOid}__${table.tableOid}`,
  }
}

const triggerNames = async () =>
  (
    await engine.query<{ tgname: string }>("SELECT tgname FROM pg_trigger WHERE tgname ~ '^_notify' ORDER BY 1")
  ).rows.map(row => row.tgname)

test('a prepared table notifies once a statement, and is left alone from then on', async () => {
  const { key, channel } = await readTable()
  expect(await run(prepareTriggers)).toEqual({ keys: [key], durable: true })
  expect(await run(prepareTriggers)).toEqual({ keys: [key], durable: false })
  const heard: string[] = []
  engine.onNotification((...notification) => heard.push(notification.join()))
  await engine.exec(`LISTEN ${channel}`)
  await engine.exec('INSERT INTO "odd ""name" VALUES (1), (2)')
  await engine.exec('DELETE FROM "odd ""name" WHERE id = 3')
  // The insert of two rows notifies once, and so does the delete that matches no row, because the
  // trigger fires for a statement and not for a row. The payload is empty, hence the trailing
  // comma.
  expect(heard).toEqual([`${channel},`, `${channel},`])
})

const ON_TABLE = 'ON "odd ""name"'

// `KEY` is filled in by the test, since the oids are known only once the table exists. The last
// five cases replace the trigger by one that differs in a single point: its level, its events, a
// column, an argument or a condition.
test.each([
  ['security definer', 'ALTER FUNCTION _notify_KEY() SECURITY DEFINER'],
  ['strict', 'ALTER FUNCTION _notify_KEY() STRICT'],
  ['a setting of its own', "ALTER FUNCTION _notify_KEY() SET work_mem = '1MB'"],
  [
    'another channel',
    `CREATE OR REPLACE FUNCTION _notify_KEY() RETURNS trigger LANGUAGE plpgsql AS
       $$BEGIN PERFORM pg_notify('other', ''); RETURN NULL; END;$$`,
  ],
  ['a disabled trigger', `ALTER TABLE "odd ""name" DISABLE TRIGGER _notify_trigger_KEY`],
  ...[
    `AFTER INSERT OR UPDATE OR DELETE ${ON_TABLE} FOR EACH ROW EXECUTE FUNCTION _notify_KEY()`,
    `AFTER INSERT OR UPDATE OR DELETE OR TRUNCATE ${ON_TABLE} EXECUTE FUNCTION _notify_KEY()`,
    `AFTER INSERT OR UPDATE OF id OR DELETE ${ON_TABLE} EXECUTE FUNCTION _notify_KEY()`,
    `AFTER INSERT OR UPDATE OR DELETE ${ON_TABLE} EXECUTE FUNCTION _notify_KEY('x')`,
    `AFTER INSERT OR UPDATE OR DELETE ${ON_TABLE} WHEN (current_user = 'x') EXECUTE FUNCTION _notify_KEY()`,
  ].map(text => [text, `DROP TRIGGER _notify_trigger_KEY ${ON_TABLE}; CREATE TRIGGER _notify_trigger_KEY ${text}`]),
])('an altered trigger is made again: %s', async (_what, change) => {
  const { table, key } = await readTable()
  await run(prepareTriggers)
  await engine.exec(change!.replaceAll('KEY', key))
  // In strict mode an altered trigger is an error and is not repaired. The call without it then
  // makes the repair, and a last strict call confirms that nothing is left to do.
  await expect(run(tx => ensureTriggers(tx, [table], NONE, true))).rejects.toThrow(
    'Live notification schema requires preparation',
  )
  expect(await run(tx => ensureTriggers(tx, [table], NONE))).toEqual({ keys: [key], durable: true })
  expect(await run(tx => ensureTriggers(tx, [table], NONE, true))).toEqual({ keys: [key], durable: false })
})

test('white space in the function does not matter', async () => {
  const { table, key, channel } = await readTable()
  await run(prepareTriggers)
  // The trigger stays as it is and still calls this function. Only the layout of the body differs,
  // so it has to pass the strict check.
  await engine.exec(`CREATE OR REPLACE FUNCTION _notify_${key}() RETURNS trigger LANGUAGE plpgsql AS $$
    BEGIN
      PERFORM pg_notify('${channel}', '');   RETURN NULL;
    END; $$`)
  expect(await run(tx => ensureTriggers(tx, [table], NONE, true))).toEqual({ keys: [key], durable: false })
})

test('triggers of earlier oids go, but only those of our making', async () => {
  const { key } = await readTable()
  const body = "BEGIN PERFORM pg_notify('table_change__7__8', ''); RETURN NULL; END;"
  // The first trigger fits together: its name, its function and the channel in the body share the
  // key `7_8`. The second is named for `7_9` but calls the function of `7_8`, so it does not count
  // as one of ours and stays.
  await engine.exec(`
    CREATE FUNCTION _notify_7_8() RETURNS trigger LANGUAGE plpgsql AS $$${body}$$;
    CREATE TRIGGER _notify_trigger_7_8 AFTER INSERT OR UPDATE OR DELETE ${ON_TABLE} EXECUTE FUNCTION _notify_7_8();
    CREATE TRIGGER _notify_trigger_7_9 AFTER INSERT OR UPDATE OR DELETE ${ON_TABLE} EXECUTE FUNCTION _notify_7_8();`)
  await run(prepareTriggers)
  // Which name comes first depends on the digits of the current oids, so the expected list is
  // sorted as well.
  expect(await triggerNames()).toEqual([`_notify_trigger_${key}`, '_notify_trigger_7_9'].sort())
})
