import { createHash, randomUUID } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, rmSync, statSync, utimesSync } from 'node:fs'
import { mkdir, rename } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { DAY_MS } from '../sample/world/moments.ts'

const FOLDER = join(import.meta.dirname, '../../../.cache/stand-in')
const ENGINE = join(dirname(createRequire(import.meta.url).resolve('@electric-sql/pglite')), '../package.json')

/**
 * The path of a database's file or folder, which nobody may change. Only the first start takes the time that `make`
 * needs, and the next one after `source` has changed: whatever the database is made from.
 */
export async function findReadyMade(
  name: string,
  source: string,
  make: (path: string) => Promise<void>,
  folder = FOLDER,
) {
  const hash = createHash('sha256').update(source).update(readFileSync(ENGINE)).digest('hex')
  const kept = join(folder, `${name}.${hash.slice(0, 16)}`)
  if (existsSync(kept)) {
    utimesSync(kept, new Date(), new Date())
    return kept
  }

  await mkdir(folder, { recursive: true })
  const staging = join(folder, `making-${randomUUID()}`)
  process.once('exit', () => remove(staging))
  try {
    await make(staging)
    await rename(staging, kept)
  } catch (error) {
    remove(staging)
    // Another process may have been quicker.
    if (!existsSync(kept)) throw error
  }
  for (const entry of readdirSync(folder)) {
    const path = join(folder, entry)
    if (path !== kept && (entry.startsWith(`${name}.`) || isUnused(path))) remove(path)
  }
  return kept
}

/** For a day. It can take most of a gigabyte, and so can the half that a killed process has left. */
const isUnused = (path: string) => (statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0) < Date.now() - DAY_MS

const remove = (path: string) => rmSync(path, { recursive: true, force: true })
