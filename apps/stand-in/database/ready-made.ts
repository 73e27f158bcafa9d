import { PGlite } from '@electric-sql/pglite'
import { createHash, randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'

const FOLDER = join(import.meta.dirname, '../../../.cache/stand-in')
const ENGINE = join(dirname(createRequire(import.meta.url).resolve('@electric-sql/pglite')), '../package.json')

/**
 * A database of one's own that is already made. Only the first start takes the time that `make` needs, and the next one
 * after `source` has changed: whatever the database is made from.
 */
export async function openReadyMade(
  name: string,
  source: string,
  make: (database: PGlite) => Promise<void>,
): Promise<PGlite> {
  const hash = createHash('sha256').update(source).update(readFileSync(ENGINE)).digest('hex')
  const [kept, stamp] = [join(FOLDER, `${name}.tar`), join(FOLDER, `${name}.sha256`)]
  if (read(stamp) !== hash) {
    await mkdir(FOLDER, { recursive: true })
    const staging = `${kept}.${randomUUID()}`
    await writeFile(staging, (await makeDump(make)).stream())
    await rename(staging, kept)
    await writeFile(stamp, hash)
  }
  // Read at once: another process may put a new file in its place at any moment.
  return PGlite.create({ loadDataDir: new Blob([await readFile(kept)]) })
}

async function makeDump(make: (database: PGlite) => Promise<void>) {
  const database = await PGlite.create({
    initDbStartParams: ['--wal-segsize=1', '--no-data-checksums'],
    // The backend clears this much memory at every start, and the files are in memory anyway.
    postgresqlconf: ['shared_buffers=16MB'],
  })
  await make(database)
  // Two thirds of a new database are templates for further ones.
  await database.exec("UPDATE pg_database SET datistemplate = false WHERE datname LIKE 'template%'")
  await database.exec('DROP DATABASE template0')
  await database.exec('DROP DATABASE template1')
  await database.exec('VACUUM ANALYZE')
  await database.exec('CHECKPOINT')
  const dump = await database.dumpDataDir('none')
  await database.close()
  return dump
}

function read(path: string) {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    return null
  }
}
