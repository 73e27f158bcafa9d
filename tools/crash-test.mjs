import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { serveEnginePage, startBrowser } from './engine-page.mjs'

/** A browser is killed within this time of the page's start, or of the first row that the page has written. */
const MAX_LIFE_MS = 2000
/** The share of browsers whose time begins at the page's start. */
const SHARE_FROM_START = 0.3
/** Every so many rounds begin with a new database, so that some browsers are killed while it is created. */
const NEW_STORE_EVERY = 4

/**
 * Has a page write rows, kills the whole browser at a random moment, and looks on the next start whether every confirmed
 * row is there, and no half of an unconfirmed one. Returns what was wrong, one line a fault.
 */
export async function crashTest(/** @type {number} */ rounds, report = (/** @type {string} */ _line) => {}) {
  const page = await serveEnginePage()
  const profile = mkdtempSync(join(tmpdir(), 'zenqo-crash-'))
  /** @type {string[]} */
  const faults = []
  let store = { name: '', confirmed: 0 }
  try {
    for (let round = 0; round <= rounds; round++) {
      const isLast = round === rounds
      const browser = await startBrowser(profile)
      const tab = await browser.context.newPage()
      /** @type {() => void} */
      let reportFirstRow = () => {}
      const firstRow = new Promise(resolve => {
        reportFirstRow = () => resolve(undefined)
      })
      await tab.exposeFunction('confirm', (/** @type {number} */ id) => {
        store.confirmed = id
        reportFirstRow()
      })
      await tab.goto(page.url)
      if (store.name) {
        const found = await tab.evaluate(checkStore, store)
        for (const fault of found.faults) faults.push(`round ${round}: ${fault}`)
        report(`round ${round}: ${store.confirmed} confirmed, ${found.rows} found, ${found.faults.length} faults`)
      }
      if (isLast) {
        await browser.close()
        break
      }
      if (round % NEW_STORE_EVERY === 0) store = { name: `round-${round}`, confirmed: 0 }
      // Ends when the browser is killed, or when the page can't open its database, which the next round reports.
      const ended = tab.evaluate(write, store.name).catch(() => {})
      if (Math.random() > SHARE_FROM_START) await Promise.race([firstRow, ended])
      await new Promise(resolve => setTimeout(resolve, Math.random() * MAX_LIFE_MS))
      await browser.kill()
    }
  } finally {
    page.stop()
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
  }
  return faults
}

/** Runs in the page. Each transaction writes both halves of a row, and says in a third place which row is the last. */
async function write(/** @type {string} */ name) {
  const { trial, confirm } = /** @type {any} */ (window)
  const { engine } = await trial.open(name)
  await engine.exec(`
    CREATE TABLE IF NOT EXISTS one_half (id int PRIMARY KEY, text text);
    CREATE TABLE IF NOT EXISTS other_half (id int PRIMARY KEY, text text);
    CREATE TABLE IF NOT EXISTS newest AS SELECT 0 AS id`)
  const { rows } = await engine.query('SELECT id FROM newest')
  for (let id = rows[0].id + 1; ; id++) {
    // Now and then a large one, so that the log grows, and then a rest, in which a checkpoint is made.
    const isLarge = id % 8 === 0
    const text = Array.from({ length: isLarge ? 30_000 : 10 }, () => Math.random().toString(36)).join('')
    await engine.transaction(async (/** @type {any} */ transaction) => {
      await transaction.query('INSERT INTO one_half VALUES ($1, $2)', [id, text])
      await transaction.query('UPDATE newest SET id = $1', [id])
      await transaction.query('INSERT INTO other_half VALUES ($1, $2)', [id, text])
    })
    confirm(id)
    if (id % 40 === 0) await new Promise(resolve => setTimeout(resolve, 1500))
  }
}

/** Runs in the page. */
async function checkStore(/** @type {{ name: string, confirmed: number }} */ { name, confirmed }) {
  const { engine } = await /** @type {any} */ (window).trial.open(name)
  const { rows: tables } = await engine.query("SELECT 1 FROM pg_tables WHERE tablename = 'newest'")
  if (tables.length === 0) return { rows: 0, faults: confirmed > 0 ? ['the tables are gone'] : [] }
  const { rows } = await engine.query(`
    SELECT one_half.id AS one, other_half.id AS other, one_half.text = other_half.text AS same
    FROM one_half FULL JOIN other_half USING (id) ORDER BY id`)
  const { rows: newest } = await engine.query('SELECT id FROM newest')
  const faults = rows
    .filter((/** @type {any} */ row) => !row.same)
    .map((/** @type {any} */ row) => `half a row: ${row.one}, ${row.other}`)
  if (newest[0].id !== rows.length) faults.push(`${rows.length} rows, and the newest is ${newest[0].id}`)
  if (rows.length < confirmed) faults.push(`${confirmed} rows were confirmed, and ${rows.length} are there`)
  return { rows: rows.length, faults }
}

if (process.argv[1] === import.meta.filename) {
  const { values } = parseArgs({ options: { rounds: { type: 'string', default: '20' } } })
  const faults = await crashTest(Number(values.rounds), console.log)
  console.log(faults.length > 0 ? faults.join('\n') : `${values.rounds} rounds passed`)
  process.exit(faults.length > 0 ? 1 : 0)
}
