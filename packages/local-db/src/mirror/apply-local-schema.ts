/*
 * Opens a store in one transaction and reports what was upgraded. The seal is read first: if it
 * matches and the version record is current, the migrations and the catalog check are skipped.
 * Otherwise the internal steps run, the mirror is compared and migrated, the record is rewritten,
 * the feed's index is rebuilt if need be, and a new seal is set, in that order. Newer stores are
 * turned away, and ownership is claimed, before any migration.
 */
import { z } from 'zod'
import { FEED_READ_INDEX_VERSION, rebuildFeedReadIndex } from '../feed/feed-read-index.ts'
import type { MirrorSchema } from '../schema/mirror-schema.ts'
import { schemaHash } from '../schema/schema-hash.ts'
import { type CatalogDigests, digestCatalog } from './catalog/catalog-digests.ts'
import { isCatalogSealed, sealCatalog } from './catalog/catalog-seal.ts'
import { type Catalog, readCatalog } from './catalog/read-catalog.ts'
import { LOCAL_SCHEMA_MIGRATIONS, LOCAL_SCHEMA_VERSION } from './internal-tables/durable-migrations.ts'
import { SCHEMA_VERSION_TABLE_DDL } from './internal-tables/version-record.ts'
import { isLocalSchemaError, LocalSchemaError } from './local-schema-error.ts'
import { CURRENT_RELEASE, INTERNAL_CATALOG_DIGEST, type MirrorRelease } from './mirror-release.ts'
import { claimMirrorOwnership } from './mirror-ownership.ts'
import type { SqlRunner } from '../engine/sql-runner.ts'
import { migrateMirror } from './upgrade/migrate-mirror.ts'

export interface AppliedSchema {
  /** How many tables the mirror has. */
  replicatedTables: number
  /** 0 for a store without tables. */
  fromVersion: number
  toVersion: number
  /**
   * Also 0 for a store from before mirrors had versions, even if it has tables.
   */
  fromMirrorVersion: number
  toMirrorVersion: number
  /**
   * True for a new store as well, whose tables are all made; false if just indexes or internal
   * tables changed.
   */
  mirrorMigrated: boolean
}

/**
 * Read before the upgrade and not refreshed afterwards, so `fromVersion` and `fromMirrorVersion`
 * still hold the old numbers once `recordSchema` has written the new ones.
 */
interface VersionRecord {
  version: number
  mirror_version: number
  /** Null until the store has a mirror that a version of this client made. */
  mirror_hash: string | null
  /**
   * A newer store with null here gets no offer of a reset, like one that belongs to somebody else.
   */
  owner_user_id: string | null
}

/**
 * Brings a store to this client's tables before anybody reads it, or refuses it and changes nothing. Three accounts of
 * the store have to agree: what this client declares, what the store says it has, and what the database finds in it.
 */
export async function applyLocalSchema(
  engine: { transaction<T>(work: (transaction: SqlRunner) => Promise<T>): Promise<T> },
  { ownerUserId, release = CURRENT_RELEASE }: { ownerUserId: string; release?: MirrorRelease },
): Promise<AppliedSchema> {
  return engine.transaction(async transaction => {
    try {
      // Without `await`, a rejection would bypass the `catch` and reach the caller unwrapped.
      return await applyInTransaction(transaction, ownerUserId, release)
    } catch (cause) {
      // Refusals keep their code and their `reset`; other errors become a failed migration. Both
      // are thrown inside the callback, so that the transaction is rolled back.
      if (isLocalSchemaError(cause)) throw cause
      const message = cause instanceof Error ? cause.message : String(cause)
      throw new LocalSchemaError('LOCAL_SCHEMA_MIGRATION_FAILED', message, { cause })
    }
  })
}

async function applyInTransaction(
  transaction: SqlRunner,
  ownerUserId: string,
  release: MirrorRelease,
): Promise<AppliedSchema> {
  // The seal is a comment on `_schema_version`, so a match proves that the table exists. Without a
  // match it may be missing, and a plain SELECT would fail and abort the transaction;
  // `createVersionRecord` therefore runs the table's DDL first.
  const isSealed = await isCatalogSealed(transaction, release)
  const existingRecord = isSealed ? await readVersionRecord(transaction) : undefined
  const record = existingRecord ?? (await createVersionRecord(transaction))
  // Stays outside the condition below, since a higher number in the version record leaves the seal
  // intact.
  await refuseNewerStore(transaction, record, release, ownerUserId)
  await claimMirrorOwnership(transaction, record.owner_user_id, ownerUserId)

  let mirrorMigrated = false
  // The seal speaks for the catalog and `isCurrent` for the record's row; neither notices a change
  // in the other.
  if (!isSealed || !isCurrent(record, release)) {
    // From version 11 of 13, `slice(11)` leaves the steps v12 and v13; from 0 it leaves them all.
    for (const { sql } of LOCAL_SCHEMA_MIGRATIONS.slice(record.version)) await transaction.exec(sql)
    // Has to come before `recordSchema`, which overwrites the manifest that the migration needs to
    // know the old tables.
    mirrorMigrated = await updateMirror(transaction, record, release)
    if (!isCurrent(record, release)) await recordSchema(transaction, release)
    if (mirrorMigrated || !(await isFeedIndexCurrent(transaction))) await rebuildFeedReadIndex(transaction)
    // Comes after the changes to tables, which would break it. The seal itself is stored in
    // `pg_description`, outside the fingerprint, so writing it doesn't.
    await sealCatalog(transaction, release)
  }
  await noteTime(transaction)
  return {
    replicatedTables: release.schema.tableNames.length,
    fromVersion: record.version,
    toVersion: LOCAL_SCHEMA_VERSION,
    fromMirrorVersion: record.mirror_version,
    toMirrorVersion: release.version,
    mirrorMigrated,
  }
}

/**
 * The hash catches a schema that changed while its version stayed the same, which `updateMirror`
 * then refuses.
 */
const isCurrent = (record: VersionRecord, { version, schema }: MirrorRelease) =>
  record.version === LOCAL_SCHEMA_VERSION &&
  record.mirror_version === version &&
  record.mirror_hash === schemaHash(schema)

async function recordSchema(transaction: SqlRunner, { version, schema }: MirrorRelease) {
  await transaction.query(
    `UPDATE _schema_version
     SET version = $1, mirror_version = $2, mirror_hash = $3, mirror_manifest = $4, mirror_enums = $5`,
    [
      LOCAL_SCHEMA_VERSION,
      version,
      schemaHash(schema),
      JSON.stringify(schema.tableManifest),
      JSON.stringify(schema.enums),
    ],
  )
}

/**
 * `clock_timestamp()` moves on during a transaction, while `now()` would give the time when it
 * began.
 */
const NOW_MS = '(extract(epoch FROM clock_timestamp()) * 1000)::bigint'

/**
 * The last statement of the transaction, and without triggers: no live query needs to run again, and the first rows
 * needn't wait until the backend has loaded the triggers' language.
 */
const noteTime = (transaction: SqlRunner) =>
  transaction.exec(`SET LOCAL session_replication_role = replica; UPDATE _schema_version SET applied_at = ${NOW_MS}`)

/** Returns the store's version record, which it makes only where there is none. */
async function createVersionRecord(transaction: SqlRunner): Promise<VersionRecord> {
  // A new row starts at version 0, so all internal steps follow. A row that is there already keeps
  // its version.
  await transaction.exec(`${SCHEMA_VERSION_TABLE_DDL}
    INSERT INTO _schema_version (id, version, applied_at) VALUES (1, 0, ${NOW_MS}) ON CONFLICT DO NOTHING;`)
  return (await readVersionRecord(transaction))!
}

async function readVersionRecord(transaction: SqlRunner): Promise<VersionRecord | undefined> {
  const { rows } = await transaction.query<VersionRecord>(
    'SELECT version, mirror_version, mirror_hash, owner_user_id FROM _schema_version',
  )
  return rows[0]
}

async function refuseNewerStore(
  transaction: SqlRunner,
  record: VersionRecord,
  release: MirrorRelease,
  ownerUserId: string,
) {
  const newer =
    record.version > LOCAL_SCHEMA_VERSION
      ? `local schema ${record.version} requires a newer client (supported ${LOCAL_SCHEMA_VERSION})`
      : record.mirror_version > release.version
        ? `local mirror ${record.mirror_version} requires a newer client (supported ${release.version})`
        : null
  if (newer === null) return
  // Nobody is offered to discard another user's data.
  if (record.owner_user_id !== ownerUserId) throw new LocalSchemaError('LOCAL_SCHEMA_UPGRADE_REQUIRED', newer)
  const reset = {
    storeSchemaVersion: record.version,
    storeMirrorVersion: record.mirror_version,
    unsentCount: await countUnsent(transaction),
  }
  throw new LocalSchemaError('LOCAL_SCHEMA_UPGRADE_REQUIRED', newer, { reset })
}

/** The table can be another one in a newer store. */
async function countUnsent(transaction: SqlRunner): Promise<number | null> {
  // In PostgreSQL a failed statement aborts the transaction, so nothing more can be queried after
  // a null. The caller throws right away.
  try {
    const { rows } = await transaction.query<{ count: number }>(
      `SELECT count(*)::int AS count FROM _outbox WHERE status IN ('pending', 'syncing', 'failed')`,
    )
    return rows[0]!.count
  } catch {
    // Means unknown, not 0: there may still be unsent changes.
    return null
  }
}

/** The statements that made the store's tables, by table name. */
async function readManifest(transaction: SqlRunner): Promise<Record<string, string>> {
  const { rows } = await transaction.query<{ mirror_manifest: unknown }>('SELECT mirror_manifest FROM _schema_version')
  const manifest = z.record(z.string(), z.string()).safeParse(rows[0]!.mirror_manifest)
  if (!manifest.success) throw new Error('local schema manifest is malformed; refusing a destructive mirror rebuild')
  return manifest.data
}

/** Returns whether tables were made or made again. */
async function updateMirror(transaction: SqlRunner, record: VersionRecord, release: MirrorRelease): Promise<boolean> {
  const { schema, version, retirements } = release
  // Read after the internal steps, so the internal digest already shows their result.
  const before = await readCatalog(transaction)
  const found = await digestCatalog(before)
  // A version that `digests` doesn't list gives undefined and is refused too, so a release has to
  // keep the digests of the versions it can upgrade.
  if (record.mirror_hash !== null && found.mirror !== release.digests[record.mirror_version]) {
    refuse('local mirror catalog differs from its recorded manifest')
  }
  if (record.mirror_version === version && record.mirror_hash !== schemaHash(schema)) {
    refuse(`local mirror ${version} manifest mismatch; bump LOCAL_MIRROR_VERSION and add a migration`)
  }
  // Goes by the tables found and not by version numbers: a new version that just rewords its
  // statements migrates nothing.
  const isOutdated = found.mirror !== release.digests[version]
  if (isOutdated) {
    // From mirror version 1, a retirement of version 2 counts, and one of version 1 is left out as
    // already done.
    const retired = retirements.filter(retirement => retirement.version > record.mirror_version)
    await migrateMirror(transaction, before, await readManifest(transaction), schema, retired)
  }
  const catalog = isOutdated ? await readCatalog(transaction) : before
  // Runs even if nothing was migrated, because the internal tables are checked nowhere else.
  assertTarget(isOutdated ? await digestCatalog(catalog) : found, release)
  await createMissingIndexes(transaction, catalog, schema)
  return isOutdated
}

/** They come and go with the client, whatever the mirror's version. */
async function createMissingIndexes(transaction: SqlRunner, { indexNames }: Catalog, schema: MirrorSchema) {
  const present = new Set(indexNames)
  // Names alone are compared, so in tables that stay, an index gets a new definition only under a
  // new name.
  const missing = Object.entries(schema.indexManifest).filter(([name]) => !present.has(name))
  if (missing.length === 0) return
  // The functions go first, as an index may call them. They run again whenever an index is
  // missing, so their statements must bear repetition.
  await transaction.exec([...schema.functionStatements, ...missing.map(([, statement]) => statement)].join('\n'))
}

function assertTarget({ mirror, internal }: CatalogDigests, { digests, version }: MirrorRelease) {
  // A plain error, which surfaces as a failed migration, because here the upgrade's own result is
  // wrong. A different internal digest is refused as incompatible instead.
  if (mirror !== digests[version]) {
    throw new Error(
      `local mirror catalog does not match the source-pinned target version: expected ${digests[version]}, received ${mirror}`,
    )
  }
  if (internal !== INTERNAL_CATALOG_DIGEST) {
    refuse(
      `local durable catalog does not match the source-pinned target version: expected ${INTERNAL_CATALOG_DIGEST}, received ${internal}`,
    )
  }
}

function refuse(message: string): never {
  throw new LocalSchemaError('LOCAL_SCHEMA_INCOMPATIBLE', message)
}

async function isFeedIndexCurrent(transaction: SqlRunner): Promise<boolean> {
  // One row of another version is enough, hence the limit. An empty index counts as current.
  const { rows } = await transaction.query(
    `SELECT FROM _feed_read_index WHERE projection_version <> ${FEED_READ_INDEX_VERSION} LIMIT 1`,
  )
  return rows.length === 0
}
