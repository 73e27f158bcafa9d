import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { gzipSync } from 'node:zlib'

/** The data directory with which every first start begins, so that nobody waits while a database is created. */
export const NEW_DATABASE = join(import.meta.dirname, '../dist/new-database.bin')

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

/** Makes it, unless what it is made from is still the same. */
export async function makeNewDatabase() {
  const engine = createRequire(import.meta.url).resolve('@electric-sql/pglite')
  const source = createHash('sha256')
    .update(readFileSync(import.meta.filename))
    .update(readFileSync(join(dirname(engine), '../package.json')))
    .digest('hex')
  if (readStamp() === source) return
  mkdirSync(dirname(NEW_DATABASE), { recursive: true })
  const staging = `${NEW_DATABASE}.${process.pid}`
  writeFileSync(staging, gzipSync(pack(await createDatabase()), { level: 9 }))
  renameSync(staging, NEW_DATABASE)
  writeFileSync(`${NEW_DATABASE}.stamp`, source)
}

function readStamp() {
  try {
    readFileSync(NEW_DATABASE)
    return readFileSync(`${NEW_DATABASE}.stamp`, 'utf8')
  } catch {
    return null
  }
}

/** @typedef {{ path: string, mode: number, contents?: Uint8Array }} Entry */

/** @returns {Promise<Entry[]>} */
async function createDatabase() {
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
  return entriesUnder('')

  /** @returns {Entry[]} */
  function entriesUnder(/** @type {string} */ folder) {
    const names = FS.readdir(PGlite.paths.PGDATA + folder).filter(
      (/** @type {string} */ name) => name !== '.' && name !== '..',
    )
    return names.sort().flatMap((/** @type {string} */ name) => {
      const path = `${folder}/${name}`
      const { mode } = FS.stat(PGlite.paths.PGDATA + path)
      if (FS.isDir(mode)) return [{ path, mode }, ...entriesUnder(path)]
      return [{ path, mode, contents: FS.readFile(PGlite.paths.PGDATA + path) }]
    })
  }
}

/** As `storage/new-database.ts` of the engine unpacks it. Zeros at the end of a file are left out. */
function pack(/** @type {Entry[]} */ entries) {
  const files = entries.map(({ path, mode, contents }) => {
    const length = (contents?.findLastIndex(byte => byte !== 0) ?? -1) + 1
    return { listed: [path, mode, contents?.length, contents && length], bytes: contents?.subarray(0, length) }
  })
  const list = Buffer.from(JSON.stringify(files.map(({ listed }) => listed)))
  const listLength = Buffer.alloc(4)
  listLength.writeUInt32BE(list.length)
  return Buffer.concat([listLength, list, ...files.flatMap(({ bytes }) => bytes ?? [])])
}

if (process.argv[1] === import.meta.filename) await makeNewDatabase()
