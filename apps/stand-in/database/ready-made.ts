import { createHash, randomUUID } from 'node:crypto'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { mkdir, readdir, rename } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'

const FOLDER = join(import.meta.dirname, '../../../.cache/stand-in')
const ENGINE = join(dirname(createRequire(import.meta.url).resolve('@electric-sql/pglite')), '../package.json')

/**
 * The path of a database's file or folder, which nobody may change. Only the first start takes the time that `make`
 * needs, and the next one after `source` has changed: whatever the database is made from.
 */
export async function findReadyMade(name: string, source: string, make: (path: string) => Promise<void>) {
  const hash = createHash('sha256').update(source).update(readFileSync(ENGINE)).digest('hex')
  const kept = join(FOLDER, `${name}.${hash.slice(0, 16)}`)
  if (existsSync(kept)) return kept

  await mkdir(FOLDER, { recursive: true })
  const outdated = (await readdir(FOLDER)).filter(entry => entry.startsWith(`${name}.`))
  const staging = join(FOLDER, `making-${randomUUID()}`)
  process.once('exit', () => remove(staging))
  try {
    await make(staging)
    await rename(staging, kept)
  } catch (error) {
    remove(staging)
    // Another process may have been quicker.
    if (!existsSync(kept)) throw error
  }
  for (const path of outdated.map(entry => join(FOLDER, entry))) if (path !== kept) remove(path)
  return kept
}

const remove = (path: string) => rmSync(path, { recursive: true, force: true })
