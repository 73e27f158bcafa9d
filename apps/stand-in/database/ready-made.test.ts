/*
 * Tries `findReadyMade` on a temporary folder, with `make` creating empty directories where a real
 * caller would build a database. The tests compare the names it returns with what is left in the
 * folder, once after simultaneous calls and once after entries have aged.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { findReadyMade } from './ready-made.ts'

function createShelf() {
  const folder = mkdtempSync(join(tmpdir(), 'zenqo-ready-made-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const make = async (path: string) => void (await mkdir(join(path, 'files'), { recursive: true }))
  const find = async (name: string, source: string) => basename(await findReadyMade(name, source, make, folder))
  return { folder, find }
}

test('two that make the same database at once end up with one', async () => {
  const { folder, find } = createShelf()
  const [first, second] = await Promise.all([find('large', 'a'), find('large', 'a')])
  // The folder must hold that single entry, with no leftovers from the making.
  expect([second, readdirSync(folder)]).toEqual([first, [first]])
})

test('a new database takes the place of its last one, and of all that nobody uses any more', async () => {
  const { folder, find } = createShelf()
  const used = await find('used', 'a')
  await find('forgotten', 'a')
  mkdirSync(join(folder, 'making-of-a-process-that-was-killed'))
  // Dates everything back to 1970, so that only what is found again afterwards counts as used.
  for (const entry of readdirSync(folder)) utimesSync(join(folder, entry), 0, 0)

  await find('used', 'a')
  // The same name with another source stands for an outdated database, which the next call has to
  // replace.
  await find('large', 'yesterday')
  const large = await find('large', 'today')
  expect(readdirSync(folder).toSorted()).toEqual([large, used])
})
