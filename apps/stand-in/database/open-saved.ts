/*
 * Keeps one database in a folder from one start to the next. The process first takes a lock; if it
 * can't, it gets a sample that isn't saved. With the lock, it reopens the saved directory when the
 * stamp's schema hash and seed match, and otherwise clears the folder's database, builds the
 * sample in its place and stamps it.
 */
import { PGlite } from '@electric-sql/pglite'
import { TIME_PARSERS } from '@zenqo/local-db/engine/statements/time-parsers.ts'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { z } from 'zod'
import type { SampleOptions } from '../sample/sample-data.ts'
import { nameOf, openSample, SCHEMA_SQL } from './open-sample.ts'

/** What a saved database was made from. It is written last, so a half-made database has none. */
const Stamp = z.object({ schema: z.string(), seed: z.string(), sample: z.string() })

const pathsIn = (folder: string) => ({
  dataDir: join(folder, 'database'),
  stamp: join(folder, 'stamp.json'),
  lock: join(folder, 'lock'),
})

/** The database that earlier starts left in `folder`; the sample when there is none that fits. */
export async function openSaved(folder: string, sample: Partial<SampleOptions>): Promise<PGlite> {
  const paths = pathsIn(folder)
  mkdirSync(folder, { recursive: true })
  if (!takeLock(paths.lock)) {
    console.log('Another stand-in server has the saved data open. This one keeps nothing.')
    return openSample(sample)
  }
  const schema = createHash('sha256').update(SCHEMA_SQL).digest('hex')
  const wanted = { schema, seed: sample.seed ?? '', sample: nameOf(sample) }
  const saved = parseJsonAs(Stamp, readText(paths.stamp))
  if (saved?.schema === schema && saved.seed === wanted.seed) {
    // A different sample size alone doesn't discard the saved data; it only prints this notice.
    if (saved.sample !== wanted.sample)
      console.log(`The stand-in server keeps its data (${saved.sample}). --fresh starts over.`)
    try {
      return await PGlite.create({ dataDir: paths.dataDir, parsers: TIME_PARSERS })
    } catch {
      console.log('The stand-in server’s saved data can’t be opened. It starts over with the sample.')
    }
  } else if (saved) {
    console.log(
      'The stand-in server’s saved data no longer fits its tables or account. It starts over with the sample.',
    )
  }
  // The stamp goes first, so an interruption between the two deletions can't leave a stamp beside
  // a partly deleted database.
  for (const path of [paths.stamp, paths.dataDir]) rmSync(path, { recursive: true, force: true })
  const database = await openSample(sample, paths.dataDir)
  writeFileSync(paths.stamp, JSON.stringify(wanted))
  return database
}

/** Two processes on one data directory would corrupt it. */
function takeLock(path: string) {
  if (isHeldByOther(path)) return false
  rmSync(path, { force: true })
  try {
    // With `wx` the write fails if the file already exists, instead of replacing another process's
    // id.
    writeFileSync(path, String(process.pid), { flag: 'wx' })
  } catch (error) {
    // A file at this point means that another process created its lock after the removal above.
    // Other failures, such as a folder that can't be written, are passed on.
    if (existsSync(path)) return false
    throw error
  }
  process.once('exit', () => rmSync(path, { force: true }))
  return true
}

function isHeldByOther(lock: string) {
  const pid = Number(readText(lock))
  // A missing file gives 0 and text that isn't a number gives NaN, and both count as not held.
  if (!pid || pid === process.pid) return false
  try {
    // Signal 0 delivers nothing: the call returns true if the process can be signalled and throws
    // if it is gone.
    return process.kill(pid, 0)
  } catch {
    // It was killed before it could remove its lock.
    return false
  }
}

const readText = (path: string) => (existsSync(path) ? readFileSync(path, 'utf8') : null)
