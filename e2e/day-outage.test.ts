/*
 * Cuts the application off from its server in several ways and checks what survives on the screen,
 * on disk and in the server's tables. Each test starts its own server process and an application
 * with a new data folder. The server's handle can freeze and thaw the process, set faults and
 * query its database; the application's handle joins the page controls, the error watch and a hard
 * kill. The tests act through the page, and compare what it shows with the rows the server holds.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../tools/application.mjs'
import { createFolder } from './folder.ts'
import { openForTest, signIn } from './open.ts'
import { openSecondWindow } from './second-window.ts'
import { sendJson } from './send-json.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'
import { visit } from './visit.ts'
import { watchPage } from './watch-page.ts'

/** Longer than a first pass pauses between two reads. */
const CAPTURE_PAUSE_MS = 5000
const SCREENS = ['inbox', 'home', 'feed', 'network', 'groups', 'reminders', 'files', 'settings/account', 'home?map=1']
/**
 * Many of these reads are requests to the server, hence a pause of a quarter of a second between
 * attempts.
 */
const soon = <Value>(read: () => Value) => expect.poll(read, { timeout: TIMEOUT_MS, interval: 250 })

/**
 * Registers its own cleanup with onTestFinished, so it has to be called from within a running
 * test.
 */
async function startServer() {
  const { origin, child, stop } = await startStandIn()
  onTestFinished(async () => {
    // A test that fails between freeze and thaw leaves the process stopped, and a stopped process
    // cannot act on an ordinary request to end. Continuing one that already runs does no harm.
    child.kill('SIGCONT')
    await stop()
  })
  return {
    origin,
    /** It takes connections and answers nothing, as behind a network that is gone. */
    freeze: () => void child.kill('SIGSTOP'),
    thaw: () => void child.kill('SIGCONT'),
    get: async (path: string) => (await fetch(`${origin}/stand-in/${path}`)).json(),
    // Sends the whole list at once. Called without arguments it sends an empty one, which is how
    // the tests end a fault.
    setFaults: (...faults: object[]) => sendJson('PUT', `${origin}/stand-in/faults`, faults),
    read: async (sql: string, ...params: unknown[]): Promise<Record<string, unknown>[]> =>
      (await sendJson('POST', `${origin}/stand-in/write`, { sql, params })).json(),
  }
}

/**
 * Joins three sets of members into one object; where names coincide, the later set wins. Starting
 * again with the same options reopens the same data folder.
 */
async function start(options: { server: string; userDataDirectory: string }) {
  const application = await openForTest(options)
  const { page, child, ended } = application
  return {
    ...application,
    ...watchPage(page, options.server),
    ...controlsOf(page),
    /** The host and all its windows, without a moment to save anything. */
    async kill() {
      // A negative number addresses the process group, so the child must lead its own. SIGKILL
      // cannot be caught, and waiting for the end keeps the next start from meeting a process that
      // still uses the folder.
      process.kill(-child.pid!, 'SIGKILL')
      await ended
    },
  }
}

/**
 * Takes the page as an argument so that a second window gets the same controls. Locators are
 * resolved at use, so they outlast a reload.
 */
function controlsOf(page: Page) {
  const composer = page.locator('[data-compose-layout]:visible')
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const link = (name: string) => page.getByRole('link', { name, exact: true })
  const rows = page.locator('[data-inbox-row-id]:visible')
  return {
    composer,
    button,
    link,
    question: page.getByRole('textbox', { name: /^(Ask anything|Reply to Qiro)/ }),
    reminder: page.getByRole('textbox', { name: 'New reminder' }),
    mailText: composer.getByRole('textbox', { name: 'Message' }),
    // The text is typed key by key, as a person would. It returns without waiting for a save, so a
    // caller can interrupt one.
    async write(subject: string, text: string) {
      await page.keyboard.press('ControlOrMeta+n')
      await composer.getByRole('combobox', { name: 'To' }).fill('ada@engines.example')
      await composer.getByRole('textbox', { name: 'Subject' }).fill(subject)
      await composer.getByRole('textbox', { name: 'Message' }).pressSequentially(text)
    },
    async openImportant() {
      await link('Inbox').click()
      await page.getByRole('tab', { name: 'Important' }).click()
      await rows.first().waitFor()
    },
    /** Archives the first conversation, and returns its id once it has left the list. */
    async archiveFirst() {
      // The id is read first because `rows.first()` means the next conversation as soon as this
      // one is gone. Leaving the list says nothing about the server, which may be frozen at that
      // moment.
      const id = await rows.first().getAttribute('data-inbox-row-id')
      const row = page.locator(`[data-inbox-row-id="${id}"]:visible`)
      await row.hover()
      await row.getByRole('button', { name: 'Archive' }).click()
      await row.waitFor({ state: 'detached' })
      return id
    },
  }
}

test('an outage and a killed application lose nothing that was saved, and send nothing twice', LONG, async () => {
  const server = await startServer()
  const options = { server: server.origin, userDataDirectory: createFolder() }
  // Returns a row for each stored message with the subject, so a mail sent twice shows up as two
  // rows.
  const mails = (subject: string) =>
    server.read('SELECT folder, body_text AS text FROM mailbox_messages WHERE subject = $1', subject)
  const foldersOf = async (conversation: string | null) =>
    (await server.read('SELECT folder FROM mailbox_messages WHERE conversation_id = $1', conversation)).map(
      ({ folder }) => folder,
    )

  const first = await start(options)
  const { page } = first
  await signIn(page)
  await first.openImportant()
  await first.link('Home').click()
  await first.question.fill('show prose')
  await first.question.press('Enter')
  await page.locator('[data-role=assistant]').waitFor()
  // Typed but not sent. The same words must still stand in the field after the outage.
  await first.question.fill('And who do I know in Paris?')
  await first.write('Shore power', 'Hello')
  // The draft is on record as "Hello" before the freeze, so what is typed later is the part at
  // risk.
  await first.composer.getByText('Saved', { exact: true }).waitFor()
  await first.link('Reminders').click()
  await first.reminder.fill('Renew the berth')
  await first.link('Inbox').click()

  server.freeze()
  const archived = await first.archiveFirst()
  // The caret goes to the end first: "Hello" and " from the quay" must give "Hello from the quay".
  await first.mailText.press('End')
  await page.keyboard.type(' from the quay')
  // Thawing before this notice could end the outage before the page had noticed it.
  await page.getByText('Reconnecting…').waitFor()
  server.thaw()
  await page.getByText('Reconnecting…').waitFor({ state: 'hidden' })
  // Exactly one row may come back: the draft was changed, not stored a second time.
  await soon(() => mails('Shore power')).toEqual([{ folder: 'drafts', text: 'Hello from the quay' }])
  await soon(() => foldersOf(archived)).not.toContain('inbox')
  await first.link('Reminders').click()
  await soon(() => first.reminder.textContent()).toBe('Renew the berth')

  // The mail goes out, and its answer is lost.
  await server.setFaults({ path: '/api/effects/mail.send', losesResponse: true, times: 1 })
  await first.composer.getByRole('button', { name: 'Send', exact: true }).click()
  await page.locator('[data-compose-layout]').waitFor({ state: 'detached' })
  // Read once, without polling: by the time the composer closes, the sent mail must be in the
  // table.
  expect(await mails('Shore power')).toEqual([{ folder: 'sent', text: 'Hello from the quay' }])

  // Home begins with its overview, where the conversation is the latest one.
  await first.link('Home').click()
  await page.getByText('show prose').filter({ visible: true }).first().click()
  await page.getByText('It costs $5').filter({ visible: true }).waitFor()
  expect(await first.question.inputValue()).toBe('And who do I know in Paris?')
  expect(await server.read("SELECT role FROM chat_messages WHERE content = 'show prose'")).toHaveLength(1)

  // The next edit is saved only by the page that follows.
  await first.write('Night ferry', 'Typed in a hurry')
  // Reloads right after the last key, without waiting for "Saved".
  await page.reload()
  await first.openImportant()
  await soon(() => mails('Night ferry')).toEqual([{ folder: 'drafts', text: 'Typed in a hurry' }])
  expect(await first.takeErrors()).toEqual([])

  // Sync is refused, so the archiving stays with the application when it is killed.
  await server.setFaults({ path: '/api/sync', status: 503 })
  const killed = await first.archiveFirst()
  await first.kill()
  await server.setFaults()
  // The same data folder is opened again, now without faults. The archiving done before the kill
  // has to reach the server from there.
  const second = await start(options)
  await soon(() => foldersOf(killed)).not.toContain('inbox')
  // The path is passed as the message too, so that a failure names its screen.
  for (const path of SCREENS) expect(await visit(second.page, path), path).not.toBe('error')
  expect(await mails('Shore power')).toHaveLength(1)
  // Lists the journal keys that occur in more than one row; there must be none.
  expect(await server.read('SELECT key FROM _journal GROUP BY key HAVING count(*) > 1')).toEqual([])
  expect(await second.takeErrors()).toEqual([])
})

test('an outage leaves a page as it was whatever is typed, and a revocation leaves nothing', LONG, async () => {
  const server = await startServer()
  const application = await start({ server: server.origin, userDataDirectory: createFolder() })
  const { page, button } = application
  const reconnecting = page.getByText('Reconnecting…')
  // Counts the sent and archived mails by folder. Taken before and after the outage, it shows
  // whether a shortcut got through to a mail.
  const countMoved = () =>
    server.read(
      "SELECT folder, count(*)::int FROM mailbox_messages WHERE folder IN ('sent', 'archive') GROUP BY folder",
    )
  await signIn(page)
  await application.openImportant()
  await page.locator('[data-inbox-row-id]:visible').first().click()
  await button('Archive').waitFor()
  await page.keyboard.press('r')
  const reply = page.getByRole('textbox', { name: 'Message' })
  await reply.pressSequentially('Until then')
  // Four steps to the left put the caret before "then". Typing "even " there later gives "Until
  // even then", which shows that the caret was kept as well as the text.
  for (let letter = 0; letter < 'then'.length; letter++) await page.keyboard.press('ArrowLeft')
  await page.getByText('Saved', { exact: true }).waitFor()
  const moved = await countMoved()

  server.freeze()
  await reconnecting.waitFor()
  expect(await reply.isVisible()).toBe(false)
  // Shortcuts: to the inbox, archive, send, close.
  await page.keyboard.type('n i e')
  for (const key of ['ControlOrMeta+Enter', 'Escape']) await page.keyboard.press(key)
  server.thaw()
  await reconnecting.waitFor({ state: 'hidden' })
  // Nothing is clicked first, so the focus must have come back to the reply by itself.
  await page.keyboard.type('even ')
  expect(await reply.textContent()).toBe('Until even then')
  await page.getByText('Saved', { exact: true }).waitFor()
  expect(await countMoved()).toEqual(moved)

  await server.setFaults({ drops: true })
  await reconnecting.waitFor()
  // The refusal is set while requests are still dropped. In the other order the page could
  // reconnect with its access intact.
  await sendJson('PUT', `${server.origin}/stand-in/refusal`, 'membership_revoked')
  await server.setFaults()
  await page.getByText('You no longer have access to this workspace').waitFor()
  expect(await page.locator('main, [data-rail-class], [data-base-ui-portal]').count()).toBe(0)
})

test('after a sign-out nothing of the user is left in the page, and the host captures no more', LONG, async () => {
  const server = await startServer()
  const application = await start({ server: server.origin, userDataDirectory: createFolder() })
  const { page, button } = application
  await signIn(page)
  await application.openImportant()
  const other = await openSecondWindow(page, '/dashboard/inbox')
  const otherWatch = watchPage(other, server.origin)
  await other.locator('[data-inbox-row-id]:visible').first().waitFor()
  await page.bringToFront()

  // Not awaited yet: the call needs the sign-in of the next line, which the test would otherwise
  // not reach.
  const connected = page.evaluate(() => zenqoDesktop!.connectLinkedIn())
  await (await application.linkedInPage()).getByRole('button', { name: 'Sign in' }).click({ timeout: TIMEOUT_MS })
  expect(await connected).toMatchObject({ ok: true })
  // In the middle of the first pass over the network.
  await soon(async () => (await server.get('capture')).pass?.coverage.rich).toBeGreaterThan(0)
  await application.link('Reminders').click()
  await application.reminder.fill('Never saved')
  await application.write('Unsent', 'Typed as they left')

  await page.getByRole('button', { name: /^Account/ }).click()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  // Backing out of the sign-out must leave the unsaved reminder as it was.
  await button('Keep editing').click()
  expect(await application.reminder.textContent()).toBe('Never saved')
  await page.getByRole('button', { name: /^Account/ }).click()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  await button('Discard').click()
  // One sign-out has to bring both windows to the sign-in page.
  await Promise.all([
    button('Continue with Google').waitFor(),
    controlsOf(other).button('Continue with Google').waitFor(),
  ])
  const left = await page.evaluate(async () => ({
    storage: Object.keys(localStorage),
    session: Object.keys(sessionStorage),
    databases: await indexedDB.databases(),
    credential: await zenqoDesktop!.getDeviceCredentialState(),
  }))
  // The comparison is exact: one storage key may remain, and any further key, database or
  // credential fails it.
  expect(left).toEqual({
    storage: ['zenqo.local-shell.rejected-session.v1'],
    session: [],
    databases: [],
    credential: { kind: 'absent' },
  })
  const countReads = async () => (await server.get('linkedin')).requests.length
  const reads = await countReads()
  // The pause is longer than the gap between two reads, so a capture still running would raise the
  // count.
  await wait(CAPTURE_PAUSE_MS)
  expect(await countReads()).toBe(reads)
  // Discarding drops the reminder, but the mail text written just before must have reached the
  // server.
  expect(await server.read("SELECT body_text AS text FROM mailbox_messages WHERE subject = 'Unsent'")).toEqual([
    { text: 'Typed as they left' },
  ])
  expect([await application.takeErrors(), await otherWatch.takeErrors()]).toEqual([[], []])
})
