import { PGlite } from '@electric-sql/pglite'
import { TIME_PARSERS } from '@zenqo/local-db/engine/statements/time-parsers.ts'
import { generateServerSchema } from '@zenqo/local-db/schema/server-schema.ts'
import { constants, mkdtempSync, rmSync } from 'node:fs'
import { cp, readFile, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { importFromAreas, readDerivingCode } from '../areas/find-areas.ts'
import { JOURNAL_SQL } from '../operations/journal.ts'
import { RECORDS_SQL } from '../records/records.ts'
import { insertRows } from '../sample/insert-rows.ts'
import { createSampleData, type SampleOptions } from '../sample/sample-data.ts'
import { HOUR_MS, startOfDay } from '../sample/world/moments.ts'
import type { DerivedSample } from '../sample/world/world.ts'
import { CAPTURE_SQL } from './captured-changes.ts'
import { loadInBulk } from './load-in-bulk.ts'
import { findReadyMade } from './ready-made.ts'

export const SCHEMA_SQL = [...generateServerSchema(), CAPTURE_SQL, JOURNAL_SQL, RECORDS_SQL].join('\n')
const SETTINGS = [
  // The backend clears this much memory at every start, and the system keeps the files in memory anyway.
  'shared_buffers=16MB',
  // Nothing here has to outlast a crash of the system.
  'wal_level=minimal',
  'max_wal_senders=0',
  'full_page_writes=off',
]

const isLarge = ({ people = 200, threads = 150 }: Partial<SampleOptions>) => people + threads > 2000

/**
 * A private copy of the cached sample, in `dataDir` or else a throwaway one. A small sample is cached for the hour, so
 * that its times lie around now. A large one takes a minute and most of a gigabyte, and is cached for the day.
 */
export async function openSample(options: Partial<SampleOptions>, dataDir?: string): Promise<PGlite> {
  if (isLarge(options)) return openCopy(await findLarge({ now: Date.now(), ...options }), dataDir ?? createTemporary())
  const archive = await findSmall({ now: Math.floor(Date.now() / HOUR_MS) * HOUR_MS, ...options })
  return PGlite.create({
    ...(dataDir && { dataDir }),
    loadDataDir: await readBlob(archive),
    parsers: TIME_PARSERS,
  })
}

async function findSmall(sample: SampleOptions) {
  return findReadyMade(nameOf(sample), await fingerprint(sample), async path => {
    await using database = await PGlite.create({ loadDataDir: await readBlob(await findEmpty()) })
    await fill(database, sample)
    await dump(database, path)
  })
}

async function findLarge(sample: SampleOptions) {
  const source = await fingerprint({ ...sample, people: 400, threads: 300, now: startOfDay(sample.now) })
  return findReadyMade(nameOf(sample), source, async dataDir => {
    console.log(`Making sample data (${nameOf(sample)}). It is kept for today.`)
    await using database = await PGlite.create({ dataDir, loadDataDir: await readBlob(await findEmpty()) })
    await loadInBulk(database, () => fill(database, sample))
  })
}

const findEmpty = () =>
  findReadyMade('empty', SCHEMA_SQL + SETTINGS, async path => {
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
    await dump(database, path)
  })

/** Servers of two accounts can run side by side: neither's sample takes the place of the other's. */
export const nameOf = ({ people = 200, threads = 150, seed }: Partial<SampleOptions>) =>
  `${people}-people-${threads}-threads${seed ? `-of-${encodeURIComponent(seed)}` : ''}`

/** The rows themselves are quick to make, and follow every change of the code behind them. */
async function fingerprint(sample: SampleOptions) {
  return SCHEMA_SQL + SETTINGS + JSON.stringify([...(await createSampleData(sample))]) + readDerivingCode()
}

async function fill(database: PGlite, sample: SampleOptions) {
  // Neither triggers nor references are looked at: the sample's own test does that.
  await database.exec('SET session_replication_role = replica')
  for (const rows of await createSampleData(sample)) {
    await insertRows(database, rows)
    // The database's own promises let nothing else happen, not even the end of the process.
    await setImmediate()
  }
  for (const derive of await importFromAreas<DerivedSample>('derived-sample.ts')) await derive(database, sample)
  await database.exec('RESET session_replication_role')
}

async function dump(database: PGlite, path: string) {
  await database.exec('CHECKPOINT')
  await writeFile(path, (await database.dumpDataDir('none')).stream())
}

const readBlob = async (path: string) => new Blob([await readFile(path)])

function createTemporary() {
  const folder = mkdtempSync(join(tmpdir(), 'zenqo-stand-in-'))
  process.once('exit', () => rmSync(folder, { recursive: true, force: true }))
  return folder
}

async function openCopy(folder: string, dataDir: string) {
  await cp(folder, dataDir, { recursive: true, mode: constants.COPYFILE_FICLONE })
  return PGlite.create({ dataDir, parsers: TIME_PARSERS })
}
