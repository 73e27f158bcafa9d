import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../tools/application.mjs'
import { openApplication } from '../tools/open-application.mjs'
import { createFolder } from './folder.ts'

/** A first start makes a database, on a machine that may be busy with more. */
const PATIENCE_MS = 90_000
const LONG = { timeout: 5 * PATIENCE_MS }

async function startServer() {
  const { origin, stop } = await startStandIn()
  onTestFinished(async () => void (await stop()))
  const tell = (method: string, path: string, body: unknown) =>
    fetch(origin + path, { method, headers: { 'content-type': 'application/json' }, body: JSON.stringify(body) })
  const read = async (sql: string): Promise<unknown> => (await tell('POST', '/stand-in/write', { sql })).json()
  return {
    origin,
    read,
    until: (sql: string) => expect.poll(() => read(sql), { timeout: PATIENCE_MS }),
    /** From now on it answers no request whose path begins so, and all others. */
    refuse: (...paths: string[]) =>
      tell(
        'PUT',
        '/stand-in/faults',
        paths.map(path => ({ path, status: 503 })),
      ),
  }
}

async function start(options: { server: string; userDataDirectory: string }) {
  const { page, child, ended, stop } = await openApplication(options)
  onTestFinished(async () => void (await stop()))
  page.setDefaultTimeout(PATIENCE_MS)
  const inbox = page.getByRole('link', { name: 'Inbox', exact: true })
  const signIn = page.getByRole('button', { name: 'Continue with Google' })
  // Also after a kill, when the sign-in was only seconds old: a browser takes its time to store that.
  await inbox.or(signIn).waitFor()
  if (await signIn.isVisible()) await signIn.click()
  const rows = page.getByRole('list', { name: 'Inbox' }).locator('[data-interactive-row]:visible')
  return {
    /** Snoozes the newest mail of the inbox, and answers its id once the user is told so. */
    async snoozeNewest() {
      await inbox.click()
      await rows.first().click()
      await page.getByRole('button', { name: 'Snooze' }).click()
      const id = new URL(page.url()).searchParams.get('message')
      await page.getByRole('option', { name: 'Tomorrow morning' }).click()
      await page.getByText('Snoozed.').waitFor()
      return id
    },
    /** The host and all its windows, without a moment to save anything. */
    async kill() {
      process.kill(-child.pid!, 'SIGKILL')
      await ended
    },
  }
}

const JOURNAL_SQL = 'SELECT operation, status FROM _journal'
const SNOOZED = { operation: 'mail.snooze', status: 200 }

test('a change outlives a killed application, and reaches the server exactly once', LONG, async () => {
  const server = await startServer()
  const options = { server: server.origin, userDataDirectory: createFolder() }

  // Killed before the server has heard of it.
  await server.refuse('/api/sync')
  let application = await start(options)
  const first = await application.snoozeNewest()
  await application.kill()
  expect(await server.read(JOURNAL_SQL)).toEqual([])

  // Killed when the server has made it, and the application, which can't read what became of it, still holds it.
  await server.refuse('/api/data/shapes')
  application = await start(options)
  await server.until(JOURNAL_SQL).toEqual([SNOOZED])
  await application.kill()

  // Changes keep their order: once a later one is there, the first has been sent for the last time.
  await server.refuse()
  application = await start(options)
  const second = await application.snoozeNewest()
  await server
    .until(`SELECT entity_id FROM snoozed_items WHERE entity_id IN ('${first}', '${second}') ORDER BY created_at`)
    .toEqual([{ entity_id: first }, { entity_id: second }])
  expect(second).not.toBe(first)
  expect(await server.read(JOURNAL_SQL)).toEqual([SNOOZED, SNOOZED])
})
