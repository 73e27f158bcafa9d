// npm run pin-mirror
//
// Run it after a table's declaration has changed: it pins the digests by which a client knows its own tables. When the
// last version is committed, stores of it are out there. The change then becomes a new version, and the older digest
// stays, with what such a store has to give up, so that it opens and is upgraded.
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { EmbeddedEngine } from '../src/engine/embedded-engine.ts'
import { digestNewStore, isMadeBy } from '../src/mirror/catalog/digest-new-store.ts'
import { type Catalog, isMirrorTable, readCatalog } from '../src/mirror/catalog/read-catalog.ts'
import { LOCAL_SCHEMA_VERSION } from '../src/mirror/internal-tables/durable-migrations.ts'
import type { Retirement } from '../src/mirror/upgrade/retirements.ts'
import { generateReplicatedSchema } from '../src/schema/mirror-schema.ts'

interface Pinned {
  internal: { version: number; digest: string }
  mirror: (Retirement & { digest: string })[]
}

const MIRROR = new URL('../src/mirror/', import.meta.url)
const PINNED = new URL('pinned-catalogs.json', MIRROR)
const scriptOf = (version: number) => new URL(`released/${version}.sql`, MIRROR)

const committed = readCommitted()
const last = committed.mirror.at(-1)!
const lastScript = readFileSync(scriptOf(last.version), 'utf8')
const schema = generateReplicatedSchema()
const now = await measure(schema.all.join('\n\n'))
const pinned: Pinned = { ...committed, internal: { version: LOCAL_SCHEMA_VERSION, digest: now.digests.internal } }

if (pinned.internal.version === committed.internal.version && pinned.internal.digest !== committed.internal.digest) {
  throw new Error('The internal tables have changed. Stores that are out there need a new migration for that.')
}
if (last.digest !== now.digests.mirror || !isMadeBy(schema, lastScript)) {
  const version = last.version + 1
  const retired = compare((await measure(lastScript)).catalog, now.catalog)
  pinned.mirror = [...committed.mirror, { version, digest: now.digests.mirror, ...retired }]
  writeFileSync(scriptOf(version), `${schema.all.map(statement => statement.trim()).join('\n\n')}\n`)
  console.log(`Mirror version ${version}. A store that is upgraded to it gives up: ${JSON.stringify(retired)}`)
}
writeFileSync(PINNED, `${JSON.stringify(pinned, null, 2)}\n`)

function readCommitted(): Pinned {
  const path = 'packages/local-db/src/mirror/pinned-catalogs.json'
  return JSON.parse(execFileSync('git', ['show', `HEAD:${path}`], { encoding: 'utf8' })) as Pinned
}

async function measure(script: string) {
  const engine = await EmbeddedEngine.create()
  const digests = await digestNewStore(engine, script)
  const catalog = await readCatalog(engine)
  await engine.close()
  return { digests, catalog }
}

/** What the older tables have and the newer ones lack. */
function compare(older: Catalog, newer: Catalog): Omit<Retirement, 'version'> {
  const tables = Object.keys(older.tables).filter(table => isMirrorTable(table) && !(table in newer.tables))
  const columns = Object.entries(older.tables)
    .filter(([table]) => isMirrorTable(table) && table in newer.tables)
    .map(([table, before]) => {
      const kept = new Set(newer.tables[table]!.map(column => column.name))
      return [table, before.map(column => column.name).filter(name => !kept.has(name))] as const
    })
    .filter(([, names]) => names.length > 0)
  return {
    ...(tables.length > 0 && { tables }),
    ...(columns.length > 0 && { columns: Object.fromEntries(columns) }),
  }
}
