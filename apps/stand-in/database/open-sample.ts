import { PGlite } from '@electric-sql/pglite'
import { generateServerSchema } from '@zenqo/local-db/schema/server-schema.ts'
import { constants, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { cp, readFile, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { JOURNAL_SQL } from '../operations/journal.ts'
import { insertRows } from '../sample/insert-rows.ts'
import { createSampleData, type SampleOptions } from '../sample/sample-data.ts'
import { DAY_MS } from '../sample/world/moments.ts'
import { CAPTURE_SQL } from './captured-changes.ts'
import { loadInBulk } from './load-in-bulk.ts'
import { findReadyMade } from './ready-made.ts'

const SCHEMA_SQL = [...generateServerSchema(), CAPTURE_SQL, JOURNAL_SQL].join('\n')
const SETTINGS = [
  // The backend clears this much memory at every start, and the system keeps the files in memory anyway.
  'shared_buffers=16MB',
  // Nothing here has to outlast a crash.
  'wal_level=minimal',
  'max_wal_senders=0',
  'full_page_writes=off',
]

export const isLarge = ({ people = 200, threads = 150 }: Partial<SampleOptions>) => people + threads > 2000

/**
 * A database of one's own with the sample in it. A small one is filled in again, in memory, so that its times lie around
 * now. A large one takes a minute and most of a gigabyte: it lies on the disk and is kept for a day.
 */
export async function openSample(sample: SampleOptions): Promise<PGlite> {
  if (isLarge(sample)) return openCopy(await findLarge(sample))
  const database = await PGlite.create({ loadDataDir: await readEmpty() })
  await fill(database, sample)
  return database
}

async function fill(database: PGlite, sample: SampleOptions) {
  // Neither triggers nor references are looked at: the sample's own test does that.
  await database.exec('SET session_replication_role = replica')
  for (const rows of createSampleData(sample)) {
    await insertRows(database, rows)
    // The database's own promises let nothing else happen, not even the end of the process.
    await setImmediate()
  }
  await database.exec('RESET session_replication_role')
}

async function readEmpty() {
  const kept = await findReadyMade('empty', SCHEMA_SQL + SETTINGS, async path => {
    await using database = await PGlite.create({
      initDbStartParams: ['--wal-segsize=1', '--no-data-checksums'],
      postgresqlconf: SETTINGS,
    })
    await database.exec(SCHEMA_SQL)
    // Two thirds of a new database are templates for further ones.
    await database.exec("UPDATE pg_database SET datistemplate = false WHERE datname LIKE 'template%'")
    await database.exec('DROP DATABASE template0')
    await database.exec('DROP DATABASE template1')
    await database.exec('VACUUM ANALYZE')
    await database.exec('CHECKPOINT')
    await writeFile(path, (await database.dumpDataDir('none')).stream())
  })
  return new Blob([await readFile(kept)])
}

function findLarge(sample: SampleOptions) {
  const { people = 200, threads = 150, seed, now } = sample
  const source = [SCHEMA_SQL, readSampleCode(), JSON.stringify({ ...sample, now: Math.floor(now / DAY_MS) })]
  // Servers of two accounts can run side by side: neither's sample takes the place of the other's.
  const name = `${people}-people-${threads}-threads${seed ? `-of-${encodeURIComponent(seed)}` : ''}`
  return findReadyMade(name, source.join('\n'), async dataDir => {
    console.log(`Making sample data with ${people} people and ${threads} conversations. It is kept for today.`)
    await using database = await PGlite.create({ dataDir, loadDataDir: await readEmpty() })
    await loadInBulk(database, () => fill(database, sample))
  })
}

async function openCopy(folder: string) {
  const dataDir = mkdtempSync(join(tmpdir(), 'zenqo-stand-in-'))
  process.once('exit', () => rmSync(dataDir, { recursive: true, force: true }))
  await cp(folder, dataDir, { recursive: true, mode: constants.COPYFILE_FICLONE })
  return PGlite.create({ dataDir })
}

function readSampleCode() {
  const folder = join(import.meta.dirname, '../sample')
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter(file => file.endsWith('.ts'))
  return files.sort().map(file => readFileSync(join(folder, file), 'utf8'))
}
