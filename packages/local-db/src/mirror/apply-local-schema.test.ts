/*
 * Exercises `applyLocalSchema` on a real embedded engine: new stores, restarts, upgrades between
 * small made-up releases, stores it has to refuse, and stores built from old statements. All tests
 * share one engine, and the public schema is dropped and made again before each of them, so none
 * sees another's tables. A typical test builds a store, changes it or hands over another release,
 * applies the schema again, and compares the result, the version record or the rows. The released
 * scripts are listed while the tests are being collected, and each gives one test.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { EmbeddedEngine } from '../engine/embedded-engine.ts'
import type { SqlRunner } from '../engine/sql-runner.ts'
import { openTestEngine } from '../engine/testing/open-test-engine.ts'
import { generateReplicatedSchema } from '../schema/mirror-schema.ts'
import { schemaHash } from '../schema/schema-hash.ts'
import { replicate } from '../schema/replication-policy.ts'
import { defineTable, integer, text, timestamp, uuid } from '../schema/table-declaration.ts'
import { feedEventsReplication } from '../schema/tables/home/feed-events.ts'
import { applyLocalSchema } from './apply-local-schema.ts'
import { digestNewStore, isMadeBy } from './catalog/digest-new-store.ts'
import { CURRENT_RELEASE, INTERNAL_CATALOG_DIGEST, type MirrorRelease } from './mirror-release.ts'
import type { Retirement } from './upgrade/retirements.ts'

const ownerUserId = '0190b4a0-0000-7000-8000-000000000001'
let engine: EmbeddedEngine
beforeAll(async () => {
  engine = await openTestEngine()
})
afterAll(() => engine.close())

/**
 * Takes the enum types, the indexes and the version record along with the tables, and so the seal
 * too, which is a comment on that record's table. The next `applyLocalSchema` finds a store at
 * version 0.
 */
const emptyStore = () => engine.exec('DROP SCHEMA public CASCADE; CREATE SCHEMA public')
beforeEach(emptyStore)

const readVersionRecord = async () => (await engine.query('SELECT * FROM _schema_version')).rows[0]!

/** A client whose mirror has the feed and one table more. */
async function releaseWith(
  version: number,
  columns: Parameters<typeof defineTable>[1],
  { older, retirements = [] }: { older?: MirrorRelease; retirements?: Retirement[] } = {},
): Promise<MirrorRelease> {
  const schema = generateReplicatedSchema([feedEventsReplication, replicate(defineTable('contacts', columns))])
  // The digest comes from tables that are really made, so this needs an empty store and leaves one
  // behind. Call `releaseWith` before the store under test is set up, or it wipes that store.
  const { mirror } = await digestNewStore(engine, schema.all.join('\n'))
  await emptyStore()
  // `updateMirror` looks up the digest of the version a store comes from in the release it goes
  // to. So a newer release carries the older digests along: without the one for version 1, a store
  // at 1 would be refused as incompatible instead of upgraded.
  return { version, schema, digests: { ...older?.digests, [version]: mirror }, retirements }
}

test('the pinned digests are those of the declared tables', async () => {
  const release = CURRENT_RELEASE
  const pinned = { mirror: release.digests[release.version], internal: INTERNAL_CATALOG_DIGEST }
  expect(await digestNewStore(engine, release.schema.all.join('\n')), 'npm run pin-mirror renews them').toEqual(pinned)
  // Equal digests aren't enough: `updateMirror` refuses a store whose mirror version is the same
  // but whose recorded schema hash is another.
  expect(isMadeBy(release.schema, readReleased(release.version)), 'npm run pin-mirror makes a new version').toBe(true)
})

test('a new store gets every table and its owner; the next start changes only the time of it', async () => {
  expect(await applyLocalSchema(engine, { ownerUserId })).toEqual({
    replicatedTables: 34,
    fromVersion: 0,
    toVersion: 13,
    fromMirrorVersion: 0,
    toMirrorVersion: CURRENT_RELEASE.version,
    mirrorMigrated: true,
  })
  const first = await readVersionRecord()
  expect(first).toMatchObject({ owner_user_id: ownerUserId, version: 13 })

  // The first call left a seal that still matches and a record that is current, so this one skips
  // the migrations, the catalog check and the feed index.
  expect(await applyLocalSchema(engine, { ownerUserId })).toMatchObject({ fromVersion: 13, mirrorMigrated: false })
  expect(await readVersionRecord()).toEqual({ ...first, applied_at: expect.any(Number) })
})

test('an index that is missing comes back, and one that a newer client declares is made', async () => {
  const release = CURRENT_RELEASE
  // An empty manifest gives `createMissingIndexes` nothing to make. Version and digests stay the
  // same, as plain indexes of mirror tables aren't part of the digest. What differs is the hash of
  // the index names in the seal, and so the second call looks at the catalog again.
  const older = { ...release, schema: { ...release.schema, indexManifest: {} } }
  await applyLocalSchema(engine, { ownerUserId, release: older })
  await applyLocalSchema(engine, { ownerUserId })
  const countIndexes = async () => (await engine.query('SELECT count(*) FROM pg_indexes')).rows
  const before = await countIndexes()
  // The index's row in `pg_class` goes with it, which changes the fingerprint, so the seal no
  // longer matches.
  await engine.exec(`DROP INDEX ${Object.keys(CURRENT_RELEASE.schema.indexManifest)[0]}`)
  await applyLocalSchema(engine, { ownerUserId })
  expect(await countIndexes()).toEqual(before)
})

const id = uuid({ primaryKey: true })
const updated_at = timestamp({ notNull: true })

test('when a declaration changes, its rows stay, without what was retired', async () => {
  const older = await releaseWith(1, { id, name: text(), mood: text(), updated_at })
  // `lives` stands before `name`, and the digest counts the order of columns. The upgraded table
  // must come out as id, lives, name, updated_at, or `assertTarget` throws; the comparison of row
  // objects below wouldn't notice another order.
  const newer = await releaseWith(
    2,
    { id, lives: integer({ notNull: true, default: 9 }), name: text(), updated_at },
    {
      older,
      retirements: [{ version: 2, columns: { contacts: ['mood'] } }],
    },
  )
  await applyLocalSchema(engine, { ownerUserId, release: older })
  await engine.exec(`INSERT INTO contacts VALUES ('${ownerUserId}', 'Tom', 'calm', '2026-01-02T03:04Z')`)

  // The store is at mirror version 1, so the retirement of version 2 passes the filter in
  // `updateMirror`, and `mood` may go. `lives` is required, but the existing row can take its
  // default of 9.
  expect(await applyLocalSchema(engine, { ownerUserId, release: newer })).toMatchObject({
    fromMirrorVersion: 1,
    mirrorMigrated: true,
  })
  const { rows } = await engine.query('SELECT * FROM contacts')
  expect(rows).toEqual([{ id: ownerUserId, lives: 9, name: 'Tom', updated_at: new Date('2026-01-02T03:04Z') }])
})

test.each<[string, Parameters<typeof defineTable>[1], string]>([
  ['a column that is not retired', { id }, 'columns require an explicit retirement migration (name, updated_at)'],
  ['another type', { id, name: integer(), updated_at }, 'column name requires an explicit lossless migration'],
  [
    'a new required column',
    { id, name: text(), updated_at, age: integer({ notNull: true }) },
    'column age requires an explicit lossless migration',
  ],
])('%s stops the upgrade, and the store stays as it was', async (_, columns, message) => {
  const older = await releaseWith(1, { id, name: text(), updated_at })
  // Without retirements nothing permits a column to go, so `{ id }` fails over both `name` and
  // `updated_at`.
  const newer = await releaseWith(2, columns, { older })
  await applyLocalSchema(engine, { ownerUserId, release: older })
  const record = await readVersionRecord()

  // An error that isn't a `LocalSchemaError` gets this code from `applyLocalSchema`, with its
  // message kept.
  await expect(applyLocalSchema(engine, { ownerUserId, release: newer })).rejects.toMatchObject({
    code: 'LOCAL_SCHEMA_MIGRATION_FAILED',
    message: `mirror table contacts ${message}`,
  })
  // Compares the whole row, so even `applied_at` is still that of the first start.
  expect(await readVersionRecord()).toEqual(record)
})

// The first two changes touch a row and not the catalog, so the seal still matches; they are
// caught because `refuseNewerStore` runs whether or not there is a seal. The other two break it:
// the extra column changes the mirror digest, and the dropped index the internal one, which counts
// the indexes of tables that begin with `_`.
test.each([
  ['of a newer client', 'UPDATE _schema_version SET version = 14', 'LOCAL_SCHEMA_UPGRADE_REQUIRED', 1],
  ['with a newer mirror', 'UPDATE _schema_version SET mirror_version = 999', 'LOCAL_SCHEMA_UPGRADE_REQUIRED', 1],
  ['that somebody changed', 'ALTER TABLE tasks ADD COLUMN extra text', 'LOCAL_SCHEMA_INCOMPATIBLE', undefined],
  ['whose outbox somebody changed', 'DROP INDEX _outbox_status_idx', 'LOCAL_SCHEMA_INCOMPATIBLE', undefined],
])('a store %s is refused; only its owner may give up a newer one', async (_, change, code, unsentCount) => {
  await applyLocalSchema(engine, { ownerUserId })
  // One failed and one synced change: the synced one has nothing left to send, so `unsentCount` is
  // 1.
  await engine.exec(`
    INSERT INTO _outbox (id, idempotency_key, op, payload, workspace_id, next_retry_at, status, created_at, updated_at)
    VALUES ('a', 'a', 'task.create', '{}', 'w', 0, 'failed', 0, 0), ('b', 'b', 'task.create', '{}', 'w', 0, 'synced', 0, 0);
    ${change}`)
  // An unexpected success would end up here as an `AppliedSchema`, which has no `code`, and fail
  // the next line.
  const refusal = await applyLocalSchema(engine, { ownerUserId }).catch((error: unknown) => error)
  expect(refusal).toMatchObject({ code, ...(unsentCount && { reset: { unsentCount } }) })
  const stranger = await applyLocalSchema(engine, { ownerUserId: 'stranger' }).catch((error: unknown) => error)
  expect(stranger).toMatchObject({ name: 'LocalSchemaError', reset: undefined })
})

// Each statement changes the catalog in another way that the fingerprint has to cover. Renaming a
// type is the subtle one: the rows of `pg_enum` keep their `xmin`, and the seal breaks because the
// fingerprint also holds the names of the enum types.
test('whatever changes a table that was checked has it checked again', async () => {
  await applyLocalSchema(engine, { ownerUserId })
  for (const change of [
    'CREATE TABLE extra (id int)',
    'DROP TABLE tasks',
    'ALTER TABLE tasks RENAME TO chores',
    'ALTER TABLE tasks RENAME title TO name',
    'ALTER TABLE tasks ALTER description TYPE varchar(9)',
    'ALTER TABLE tasks ALTER title DROP NOT NULL',
    'ALTER TABLE tasks ALTER completed SET DEFAULT true',
    'ALTER TABLE tasks ADD FOREIGN KEY (user_id) REFERENCES contacts',
    'CREATE UNIQUE INDEX ON tasks (title)',
    'ALTER TABLE _outbox DROP CONSTRAINT _outbox_status_check',
    "ALTER TYPE folder_kind RENAME VALUE 'sent' TO 'gone'",
    'ALTER TYPE folder_kind RENAME TO place',
  ]) {
    // The refusal takes the change back.
    const changed = {
      // The statement runs ahead of the check in the same transaction. Both are rolled back
      // together, so the next turn starts from the sealed store and the changes don't pile up.
      transaction: <T>(work: (transaction: SqlRunner) => Promise<T>) =>
        engine.transaction(transaction => transaction.exec(change).then(() => work(transaction))),
    }
    await expect(applyLocalSchema(changed, { ownerUserId }), change).rejects.toMatchObject({
      code: 'LOCAL_SCHEMA_INCOMPATIBLE',
    })
  }
})

test('a store from before mirrors had versions keeps its people, mails, groups and unsent changes', async () => {
  const owner = `'${ownerUserId}', '${ownerUserId}'`
  // Current tables are made first and then bent back to an older shape. There is no
  // `_schema_version`, so the store starts at version 0 without a mirror hash: the comparison with
  // a recorded digest is skipped, and all internal steps run. This `_outbox` lacks
  // `idempotency_key`, `status` and `updated_at`, which the first step adds, and has a
  // `coalesce_key`, which it drops.
  await engine.exec(`
    ${generateReplicatedSchema().all.join('\n')}
    ALTER TABLE contacts ADD warmth_score integer, ALTER workspace_id DROP NOT NULL,
      ALTER first_name TYPE varchar(100), ALTER created_at TYPE timestamp;
    ALTER TABLE contact_list_members DROP capture_source, ADD custom_fields jsonb;
    ALTER TABLE mailbox_messages DROP delivery_sort_at;
    CREATE TABLE email_reminders (id uuid);
    CREATE TABLE _outbox (
      id text PRIMARY KEY, op text NOT NULL, payload jsonb NOT NULL, workspace_id text NOT NULL,
      attempts integer NOT NULL DEFAULT 0, next_retry_at bigint NOT NULL, last_error text, created_at bigint NOT NULL,
      coalesce_key text
    );
    INSERT INTO contacts (user_id, workspace_id, full_name, first_name, created_at)
      VALUES (${owner}, 'Ann Lee', 'Ann', '2020-01-01 09:30');
    INSERT INTO contact_list_members (user_id, workspace_id, list_id, custom_fields)
      VALUES (${owner}, gen_random_uuid(), '{"captureSource": "card", "note": "x"}');
    INSERT INTO mailbox_messages (user_id, workspace_id, message_id, folder, sent_at, received_at)
      VALUES (${owner}, 'm', 'sent', '2021-01-01Z', '2022-01-01Z');
    INSERT INTO _outbox (id, op, payload, workspace_id, next_retry_at, created_at) VALUES
      ('a', 'task.create', '{}', '${ownerUserId}', 0, 5),
      ('b', 'briefing.dismiss', '{"id": 1}', '${ownerUserId}', 0, 6);`)

  expect(await applyLocalSchema(engine, { ownerUserId })).toMatchObject({ fromMirrorVersion: 0, mirrorMigrated: true })
  // A cross join of five tables gives one row only if each of them holds exactly one. Had `b`
  // stayed in `_outbox` beside `a`, there would be two.
  const { rows } = await engine.query(`
    SELECT first_name, contacts.created_at, capture_source, delivery_sort_at, _outbox.id, idempotency_key,
      _outbox.updated_at, _conflict_log.id AS dropped, dropped_payload #> '{op,payload}' AS payload
    FROM contacts, contact_list_members, mailbox_messages, _outbox, _conflict_log`)
  // `b` is a retired operation, so the last step moved it to the conflict log as `retired:b`. `a`
  // had neither key nor update time and took its own id and its `created_at` of 5. The sent mail
  // sorts by its `sent_at` of 2021, not by its `received_at` of 2022, and the 09:30 without a zone
  // is read as UTC.
  expect(rows).toEqual([
    {
      first_name: 'Ann',
      created_at: new Date('2020-01-01T09:30Z'),
      capture_source: 'card',
      delivery_sort_at: new Date('2021-01-01Z'),
      id: 'a',
      idempotency_key: 'a',
      updated_at: 5,
      dropped: 'retired:b',
      payload: { id: 1 },
    },
  ])
})

test.each([
  ['table', 'CREATE TABLE recipes (id int)', 'recipes'],
  ['enum', "CREATE TYPE mood AS ENUM ('calm')", 'mood'],
])('a store without a version that has an unknown %s is left alone', async (kind, sql, name) => {
  await engine.exec(sql)
  // With no recorded hash there is no earlier digest to compare with, so the upgrade itself has to
  // stop at a name it doesn't know.
  await expect(applyLocalSchema(engine, { ownerUserId })).rejects.toThrow(`unrecognized local ${kind} state (${name})`)
})

const readReleased = (version: number) => readFileSync(new URL(`released/${version}.sql`, import.meta.url), 'utf8')
/**
 * `parseInt` stops at the dot, so `12.sql` gives 12. The list is read while the module loads,
 * because `test.each` needs it before a test runs.
 */
const releasedVersions = readdirSync(new URL('released', import.meta.url)).map(name => Number.parseInt(name))

test.each(releasedVersions)('a store of version %i opens, and keeps its rows', async version => {
  const release = CURRENT_RELEASE
  await digestNewStore(engine, readReleased(version))
  // Writes a version record by hand and no seal, so the whole check runs. For the current version
  // the hash has to be the real one, or `updateMirror` reports a manifest mismatch. For an older
  // one any text will do: as it isn't null, the tables are compared with the pinned digest of that
  // version.
  await engine.exec(`
    INSERT INTO _schema_version (id, version, mirror_version, mirror_hash, applied_at)
      VALUES (1, 13, ${version}, '${version === release.version ? schemaHash(release.schema) : 'older'}', 0);
    INSERT INTO contacts (user_id, workspace_id, full_name) VALUES ('${ownerUserId}', '${ownerUserId}', 'Ann Lee');`)
  expect(await applyLocalSchema(engine, { ownerUserId })).toMatchObject({ mirrorMigrated: version < release.version })
  expect((await engine.query('SELECT full_name FROM contacts')).rows).toEqual([{ full_name: 'Ann Lee' }])
})
