import { execFile } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { packDirectory } from './pack-directory.mjs'

const PACKAGE = join(import.meta.dirname, '..')

/** An empty data directory, so that nobody waits while a database is created. */
const NEW_DATABASE = join(PACKAGE, 'dist/new-database.bin')
/** The same with the mirror's tables in it: an account's first start begins with it. */
const NEW_MIRROR = join(PACKAGE, 'dist/new-mirror.bin')

/** Small pieces of log, so that a confirmed change writes little. Pages need no checksums: the store has its own. */
const INITDB = ['--wal-segsize=1', '--no-data-checksums']
const SETTINGS = [
  // The backend clears this much memory at every start, and files are in memory anyway.
  'shared_buffers=8MB',
  'max_connections=10',
  'max_wal_senders=0',
  'max_locks_per_transaction=512',
  'min_wal_size=2MB',
  'wal_recycle=off',
  'wal_init_zero=off',
  // A save writes whole pages or nothing.
  'full_page_writes=off',
  "default_text_search_config='pg_catalog.english'",
]

/** Makes both, unless what they are made from is still the same. */
export async function makeNewDatabase() {
  const engine = createRequire(import.meta.url).resolve('@electric-sql/pglite')
  const sources = [join(dirname(engine), '../package.json'), ...sourcesIn('build')]
  await make(NEW_DATABASE, sources, writeNewDatabase)
  const tables = ['tools', 'src/schema', 'src/mirror', 'src/engine/live'].flatMap(sourcesIn)
  await make(NEW_MIRROR, [...sources, ...tables], writeNewMirror)
}

const sourcesIn = (/** @type {string} */ folder) =>
  readdirSync(join(PACKAGE, folder), { recursive: true, encoding: 'utf8' })
    .filter(name => /(?<!\.test)\.(ts|mjs|json)$/.test(name))
    .sort()
    .map(name => join(PACKAGE, folder, name))

async function make(
  /** @type {string} */ target,
  /** @type {string[]} */ sources,
  /** @type {() => Promise<unknown>} */ write,
) {
  const stamp = `${target}.stamp`
  const digest = sources.reduce((hash, path) => hash.update(readFileSync(path)), createHash('sha256')).digest('hex')
  if (existsSync(target) && existsSync(stamp) && readFileSync(stamp, 'utf8') === digest) return
  await write()
  writeFileSync(stamp, digest)
}

async function writeNewDatabase() {
  const { PGlite } = await import('@electric-sql/pglite')
  const engine = await PGlite.create({ initDbStartParams: INITDB, postgresqlconf: SETTINGS })
  // Two thirds of a new database are templates for further ones, and there are none.
  await engine.exec("UPDATE pg_database SET datistemplate = false WHERE datname LIKE 'template%'")
  await engine.exec('DROP DATABASE template0')
  await engine.exec('DROP DATABASE template1')
  // Remarks on the system's own objects.
  await engine.exec('DELETE FROM pg_description')
  await engine.exec('VACUUM (FULL, FREEZE, ANALYZE)')
  // So that little of the log is left.
  await engine.exec('SELECT pg_switch_wal()')
  await engine.exec('CHECKPOINT')
  const { FS } = engine.Module
  await engine.close()
  packDirectory(FS, PGlite.paths.PGDATA, NEW_DATABASE)
}

const writeNewMirror = () =>
  promisify(execFile)(process.execPath, ['--import', 'tsx', 'tools/write-new-mirror.ts', NEW_MIRROR], { cwd: PACKAGE })

if (process.argv[1] === import.meta.filename) await makeNewDatabase()
