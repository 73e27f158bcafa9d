import { LOCAL_SCHEMA_MIGRATIONS } from '../internal-tables/durable-migrations.ts'
import { SCHEMA_VERSION_TABLE_DDL } from '../internal-tables/version-record.ts'
import type { SqlRunner } from '../../engine/sql-runner.ts'
import type { MirrorSchema } from '../../schema/mirror-schema.ts'
import { digestCatalog } from './catalog-digests.ts'
import { readCatalog } from './read-catalog.ts'

/** Makes all tables in an empty database, and returns their digests. */
export async function digestNewStore(database: SqlRunner, mirrorScript: string) {
  await database.exec([SCHEMA_VERSION_TABLE_DDL, ...LOCAL_SCHEMA_MIGRATIONS.map(({ sql }) => sql)].join('\n'))
  await database.exec(mirrorScript)
  return digestCatalog(await readCatalog(database))
}

/** A store keeps the hash of the statements that made it: other words for the same tables are another version too. */
export const isMadeBy = ({ enumStatements, tableStatements }: MirrorSchema, mirrorScript: string) =>
  [...enumStatements, ...tableStatements].every(statement => mirrorScript.includes(statement.trim()))
