import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../tools/application.mjs'
import { serveChangesPage, startBrowser } from '../tools/engine-page.mjs'
import { createFolder } from './folder.ts'
import { openForTest } from './open.ts'
import { sendJson } from './send-json.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'

async function startServer() {
  const { origin, stop } = await startStandIn()
  onTestFinished(async () => void (await stop()))
  const read = async (sql: string): Promise<Record<string, string>[]> =>
    (await sendJson('POST', `${origin}/stand-in/write`, { sql })).json()
  return {
    origin,
    read,
    signIn: async () => (await sendJson('POST', `${origin}/auth/v1/token`, { refresh_token: 'refresh-test' })).json(),
    until: (sql: string) => expect.poll(() => read(sql), { timeout: TIMEOUT_MS }),
    /** From now on it answers no request whose path begins so, and all others. */
    refuse: (...paths: string[]) =>
      sendJson(
        'PUT',
        `${origin}/stand-in/faults`,
        paths.map(path => ({ path, status: 503 })),
      ),
  }
}

async function start(options: { server: string; userDataDirectory: string }) {
  const { page, child, ended } = await openForTest(options)
  const inbox = page.getByRole('link', { name: 'Inbox', exact: true })
  const signIn = page.getByRole('button', { name: 'Continue with Google' })
  // Also after a kill, when the sign-in was only seconds old: a browser takes its time to store that.
  await inbox.or(signIn).waitFor()
  if (await signIn.isVisible()) await signIn.click()
  const rows = page.getByRole('list', { name: 'Messages' }).locator('[data-interactive-row]:visible')
  return {
    /** Snoozes the mail in a row of the inbox, and returns its id once the user is told so. */
    async snoozeRow(index: number) {
      await inbox.click()
      await page.getByRole('tab', { name: 'Important' }).click()
      const conversationId = await rows.nth(index).getAttribute('data-inbox-row-id')
      const sql = `SELECT representative_message_id AS id FROM mail_threads WHERE id = '${conversationId}'`
      const [{ id }] = await (await sendJson('POST', `${options.server}/stand-in/write`, { sql })).json()
      await page.locator(`[data-inbox-row-id="${conversationId}"]:visible`).click({ button: 'right' })
      await page.getByRole('menuitem', { name: 'Snooze' }).click()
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

  // Killed before the server has received it.
  await server.refuse('/api/sync')
  let application = await start(options)
  const first = await application.snoozeRow(0)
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
  // Not the first row: a snoozed conversation leaves its tab only when the server's version arrives.
  const second = await application.snoozeRow(1)
  await server
    .until(`SELECT entity_id FROM snoozed_items WHERE entity_id IN ('${first}', '${second}') ORDER BY created_at`)
    .toEqual([{ entity_id: first }, { entity_id: second }])
  expect(second).not.toBe(first)
  expect(await server.read(JOURNAL_SQL)).toEqual([SNOOZED, SNOOZED])
})

declare const window: {
  showActions(): Promise<void>
  actions?: Record<string, (...args: unknown[]) => Promise<{ ok: boolean }>>
  read(sql: string): Promise<unknown>
}

/** A page that has the screens' hooks and no screen, with the server behind it. */
async function openHooks(server: Awaited<ReturnType<typeof startServer>>) {
  const [files, browser] = await Promise.all([serveChangesPage(), startBrowser(createFolder())])
  onTestFinished(() => browser.close().then(files.stop))
  const authorization = `Bearer ${(await server.signIn()).access_token}`
  const page = await browser.context.newPage()
  await page.route('**/api/**', async route => {
    const url = route.request().url().replace(files.url, `${server.origin}/`)
    const headers = { ...route.request().headers(), authorization }
    // Streams still wait for changes when the test is over.
    await route
      .fetch({ url, headers, timeout: 0 })
      .then(response => route.fulfill({ response }))
      .catch(() => {})
  })
  await page.goto(files.url)
  await page.evaluate(() => window.showActions())
  await page.waitForFunction(() => window.actions)
  return page
}

test('what a program does with the hooks of the screens shows on the server, and the same here', LONG, async () => {
  const server = await startServer()
  const page = await openHooks(server)
  const mails = await server.read("SELECT id, connection_id FROM mailbox_messages WHERE folder = 'inbox' LIMIT 2")
  const [archived, snoozed] = mails.map(({ id }) => id)
  const [person] = await server.read('SELECT id FROM contacts LIMIT 1')
  const id = crypto.randomUUID()
  const draft = { id, connectionId: mails[0]!['connection_id'], to: [{ email: 'ann@example.com' }] }
  for (const change of [
    ['archive', archived],
    ['snooze', snoozed, '2040-01-01T09:00:00Z'],
    ['createNote', { id, subjectId: person!['id'], content: 'Likes tea' }],
    ['createTask', { id, title: 'Call Ann' }],
    ['completeTask', id],
    ['saveDraft', { ...draft, subject: 'Te' }],
    ['saveDraft', { ...draft, subject: 'Tea?' }],
  ]) {
    const result = await page.evaluate(([name, ...args]) => window.actions![String(name)]!(...args), change)
    expect(result).toMatchObject({ ok: true })
  }

  const sql = `SELECT
    (SELECT folder FROM mailbox_messages WHERE id = '${archived}') AS archived,
    (SELECT folder FROM mailbox_messages JOIN snoozed_items ON entity_id = mailbox_messages.id
     WHERE entity_id = '${snoozed}' AND snooze_until = '2040-01-01T09:00:00Z') AS snoozed,
    (SELECT content FROM contact_notes WHERE id = '${id}') AS note,
    (SELECT status FROM tasks WHERE id = '${id}') AS task,
    (SELECT subject FROM mailbox_messages WHERE id = '${id}' AND is_draft) AS draft`
  const expected = [{ archived: 'archive', snoozed: 'snoozed', note: 'Likes tea', task: 'completed', draft: 'Tea?' }]
  const readHere = (sql: string) => page.evaluate(sql => window.read(sql), sql)
  await expect.poll(() => readHere('SELECT op, last_error FROM _outbox'), { timeout: TIMEOUT_MS }).toEqual([])
  expect(await server.read(sql)).toEqual(expected)
  expect(await readHere(sql)).toEqual(expected)
})
