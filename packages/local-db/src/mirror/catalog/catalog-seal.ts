import type { SqlRunner } from '../../engine/sql-runner.ts'
import { FEED_READ_INDEX_VERSION } from '../../feed/feed-read-index.ts'
import { quoteLiteral } from '../../schema/column-sql.ts'
import { fnv1a32 } from '../../schema/schema-hash.ts'
import { INTERNAL_CATALOG_DIGEST, type MirrorRelease } from '../mirror-release.ts'

// Checking the whole catalog takes long in a backend that has just started, and every start would wait for it. But each
// row of the catalog has an `xmin`, which is new after every change of the row. So after a check that went well, a seal
// is stored as the comment on the version record's table: a fingerprint of all `xmin`, and the versions that the client
// expects. The check is made again only when the seal doesn't match any more. The seal also names the version of the
// feed's index, because checking that means reading a table as long as the feed.

const FINGERPRINT_SQL = `md5(concat(
  ARRAY(SELECT xmin FROM pg_class WHERE relnamespace = 'public'::regnamespace),
  ARRAY(
    SELECT xmin FROM pg_attribute WHERE attnum > 0 AND attrelid = ANY (ARRAY(
      SELECT oid FROM pg_class WHERE relnamespace = 'public'::regnamespace AND relkind <> 'i'
    ))
  ),
  ARRAY(SELECT xmin FROM pg_constraint WHERE connamespace = 'public'::regnamespace),
  ARRAY(SELECT xmin FROM pg_enum),
  ARRAY(SELECT format_type(enumtypid, NULL) FROM pg_enum)
))`

/** Whether the store's tables were found to be those of `release`, and nothing has changed them since. */
export async function isCatalogSealed(transaction: SqlRunner, release: MirrorRelease): Promise<boolean> {
  const { found, expected } = await readSeals(transaction, release)
  return found === expected
}

/** Only after the whole catalog was checked, in the same transaction. */
export async function sealCatalog(transaction: SqlRunner, release: MirrorRelease): Promise<void> {
  const { expected } = await readSeals(transaction, release)
  await transaction.exec(`COMMENT ON TABLE _schema_version IS ${quoteLiteral(expected)}`)
}

async function readSeals(transaction: SqlRunner, { schema, digests, version }: MirrorRelease) {
  const { rows } = await transaction.query<{ fingerprint: string; found: string | null }>(
    `SELECT ${FINGERPRINT_SQL} AS fingerprint,
       (SELECT description FROM pg_description WHERE objoid = to_regclass('_schema_version') AND objsubid = 0) AS found`,
  )
  const { fingerprint, found } = rows[0]!
  const indexes = fnv1a32(Object.keys(schema.indexManifest).join())
  const parts = [fingerprint, digests[version], INTERNAL_CATALOG_DIGEST, indexes, FEED_READ_INDEX_VERSION]
  return { found, expected: parts.join(' ') }
}
