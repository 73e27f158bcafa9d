import { setTimeout as sleep } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../tools/application.mjs'
import { connectToServer, serveEnginePage, startBrowser } from '../tools/engine-page.mjs'
import { createFolder } from './folder.ts'
import { sendJson } from './send-json.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'

const ROUNDS = Number(process.env['ROUNDS'] ?? 4)
/** A delivered change is stored about half a second after its commit. */
const MAX_CLOSE_DELAY_MS = 400

interface FilledWindow {
  db: { query(sql: string): Promise<{ rows: unknown[] }> }
  fill(): unknown
  ask(table: string, slice: { kind: string }): Promise<unknown>
}
declare const window: { trial: { openFilledWindow(name: string): Promise<FilledWindow> }; mirror: FilledWindow }

test("no change is lost when the database's owner closes while another window leads", LONG, async () => {
  const [server, files, browser] = await Promise.all([startStandIn(), serveEnginePage(), startBrowser(createFolder())])
  onTestFinished(async () => {
    await browser.close()
    files.stop()
    await server.stop()
  })

  async function openWindow() {
    const page = await browser.context.newPage()
    await connectToServer(page, server.origin)
    await page.goto(files.url)
    await page.evaluate(async () => void (window.mirror = await window.trial.openFilledWindow('mirror')))
    return page
  }

  for (let round = 0; round < ROUNDS; round++) {
    const owner = await openWindow()
    const leader = await openWindow()
    await leader.evaluate(async () => {
      window.mirror.fill()
      await window.mirror.ask('tasks', { kind: 'current' })
    })
    const title = `Round ${round}`
    const readChanged = () =>
      leader.evaluate(sql => window.mirror.db.query(sql), `SELECT FROM tasks WHERE title = '${title}'`)
    // Until the first page is stored, losing the owner would lose that too, and have everything read again.
    await sleep(1500)

    await sendJson('POST', `${server.origin}/stand-in/write`, {
      sql: 'UPDATE tasks SET title = $1 WHERE id = (SELECT id FROM tasks WHERE NOT completed ORDER BY id LIMIT 1)',
      params: [title],
    })
    await sleep(Math.random() * MAX_CLOSE_DELAY_MS)
    await owner.close()
    await expect.poll(readChanged, { timeout: TIMEOUT_MS }).toMatchObject({ rowCount: 1 })
    await leader.close()
  }
})
