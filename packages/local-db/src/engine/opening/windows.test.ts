/*
 * Drives several tabs of one browser profile against the same database and compares the lists that
 * their live queries report. Windows close in between, first one that does not own the database
 * and then the owner in the middle of its work. The remaining windows must go on writing and being
 * told of changes. All steps build on the rows of the earlier ones, so their order matters.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { serveEnginePage, startBrowser } from '../../../../../tools/engine-page.mjs'
import type { LocalDb } from '../local-db.ts'
import type { Trial } from '../testing/page/page.ts'

/** What the page keeps for the test. */
declare const window: { trial: Trial; db: LocalDb; told: string[] }

const WITHIN = { timeout: 30_000 }
let page: Awaited<ReturnType<typeof serveEnginePage>>
let browser: Awaited<ReturnType<typeof startBrowser>>
const profile = mkdtempSync(join(tmpdir(), 'zenqo-windows-'))
beforeAll(async () => {
  page = await serveEnginePage()
  browser = await startBrowser(profile)
}, 60_000)
afterAll(async () => {
  // Either may be unset if the setup failed halfway, and the profile's directory should still be
  // removed.
  await browser?.close()
  page?.stop()
  rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
})

/** A window that shows the names of all workspaces. */
async function openWindow(dbName: string) {
  const tab = await browser.context.newPage()
  await tab.goto(page.url)
  // This function runs inside the page and cannot see the test's variables, so the name is passed
  // as an argument. Results and error messages go to the same list, so an error as the latest
  // entry makes the comparison fail.
  await tab.evaluate(async dbName => {
    window.db = await window.trial.openWindow(dbName)
    window.told = []
    await window.db.live.query<{ name: string }>(
      'SELECT name FROM workspaces ORDER BY name',
      [],
      rows => window.told.push(rows.map(row => row.name).join()),
      error => window.told.push(error.message),
    )
  }, dbName)
  return tab
}

const add = (tab: Page, name: string) =>
  tab.evaluate(
    name => window.db.exec('INSERT INTO workspaces (name, owner_id) VALUES ($1, gen_random_uuid())', [name]),
    name,
  )
/**
 * Only the latest entry counts, as a window may report states in between.
 */
const shown = (tabs: Page[]) => Promise.all(tabs.map(tab => tab.evaluate(() => window.told.at(-1))))

test('a list in two windows follows a change in either, whichever other windows have closed', async () => {
  const tabs = [await openWindow('lists'), await openWindow('lists'), await openWindow('lists')] as const
  const [owner, second, third] = tabs
  await add(second, 'a')
  await vi.waitFor(async () => expect(await shown([...tabs])).toEqual(['a', 'a', 'a']), WITHIN)

  await third.evaluate(() => window.db.close())
  await add(owner, 'b')
  await vi.waitFor(async () => expect(await shown([owner, second])).toEqual(['a,b', 'a,b']), WITHIN)

  // The window that owns the database goes while it saves.
  const fourth = await openWindow('lists')
  // Deliberately not awaited: the tab closes under it, and the rejection that follows is ignored.
  // The script deletes its own rows again, so 'half' must not be in the lists compared below.
  owner
    .evaluate(() =>
      window.db.exec(`
        INSERT INTO workspaces (name, owner_id) SELECT 'half', gen_random_uuid() FROM generate_series(1, 20000);
        DELETE FROM workspaces WHERE name = 'half'`),
    )
    .catch(() => {})
  // Gives the script time to begin before its window goes.
  await new Promise(resolve => setTimeout(resolve, 200))
  await owner.close()
  // What meets the change of owners fails, since nobody can tell whether it was still done.
  await vi.waitFor(() => fourth.evaluate(() => window.db.query('SELECT 1')), WITHIN)
  await add(fourth, 'c')
  await vi.waitFor(async () => expect(await shown([second, fourth])).toEqual(['a,b,c', 'a,b,c']), WITHIN)
  await add(second, 'd')
  await vi.waitFor(async () => expect(await shown([second, fourth])).toEqual(['a,b,c,d', 'a,b,c,d']), WITHIN)
}, 120_000)
