import type { PGlite, Transaction } from '@electric-sql/pglite'
import { createExclusiveSection } from '@zenqo/local-db/engine/exclusive-section.ts'
import { generateServerSchema } from '@zenqo/local-db/schema/server-schema.ts'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { JOURNAL_SQL } from '../operations/journal.ts'
import { insertRows } from '../sample/insert-rows.ts'
import { createSampleData, type SampleOptions } from '../sample/sample-data.ts'
import { CAPTURE_SQL, takeChanges } from './captured-changes.ts'
import { type ChangeLog, createChangeLog } from './change-log.ts'
import { openReadyMade } from './ready-made.ts'

export interface ServerDatabase {
  /** Runs a change. Once it resolves, whoever reads sees it, and the clients hear of it. */
  write<T>(work: (transaction: Transaction) => Promise<T>): Promise<T>
  /** Runs `work` while nothing changes. */
  read<T>(work: (database: Pick<PGlite, 'query'>) => Promise<T>): Promise<T>
  log: ChangeLog
  close(): Promise<void>
}

/** The server's tables with the sample data in them, in memory. */
export async function openServerDatabase(sample: Partial<SampleOptions> = {}): Promise<ServerDatabase> {
  const database = await openFilled({ now: Date.now(), ...sample })
  const section = createExclusiveSection()
  const log = createChangeLog()
  return {
    log,
    write: work =>
      section.run(async () => {
        const { result, changes } = await database.transaction(async transaction => {
          const result = await work(transaction)
          return { result, changes: await takeChanges(transaction) }
        })
        if (changes.length > 0) log.append(changes)
        return result
      }),
    read: work => section.run(() => work(database)),
    close: () => section.run(() => database.close()),
  }
}

const SCHEMA_SQL = [...generateServerSchema(), CAPTURE_SQL, JOURNAL_SQL].join('\n')
const DAY_MS = 86_400_000

/** A small sample is filled in anew, so that its times lie around now. A large one takes minutes and is kept for a day. */
async function openFilled(sample: SampleOptions): Promise<PGlite> {
  const { people = 200, threads = 150 } = sample
  if (people + threads <= 2000) {
    const database = await openReadyMade('empty', SCHEMA_SQL, async database => void (await database.exec(SCHEMA_SQL)))
    await fill(database, sample)
    return database
  }
  const day = Math.floor(sample.now / DAY_MS)
  const source = [SCHEMA_SQL, readSampleCode(), JSON.stringify({ ...sample, now: day })].join('\n')
  return openReadyMade(`${people}-people-${threads}-threads`, source, async database => {
    await database.exec(SCHEMA_SQL)
    await fill(database, sample)
  })
}

async function fill(database: PGlite, sample: SampleOptions) {
  // Neither triggers nor references are looked at: the sample's own test does that.
  await database.exec('SET session_replication_role = replica')
  for (const rows of createSampleData(sample)) await insertRows(database, rows)
  await database.exec('RESET session_replication_role')
}

function readSampleCode() {
  const folder = join(import.meta.dirname, '../sample')
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter(file => file.endsWith('.ts'))
  return files.sort().map(file => readFileSync(join(folder, file), 'utf8'))
}
