/*
 * Times how long a page's database takes to read the first 50 rows of four screens, once their
 * tables hold 100,000 rows each. One served tab does it all: for each screen in turn it fills the
 * table, checks the query plan and then times the read. The exported measurements share that
 * single run, which starts when the first of them is measured, and each picks its own screen's
 * time from the result.
 */
import { serveEnginePage } from '../../tools/engine-page.mjs'
import type { Measurement } from '../measurement.ts'
import { withServedPage } from '../served-page.ts'

/**
 * Also the modulus in the made-up names. 7919 shares no factor with 100,000, so the names are all
 * different and out of insertion order: 1 gives 7919, 2 gives 15838, 13 gives 2947.
 */
const ROWS = 100_000
const BATCH = 5000
const ROUNDS = 40

interface Database {
  admission: { admission: { userId: string; workspaceId: string } }
  query(sql: string, params: unknown[]): Promise<{ rows: Record<string, unknown>[] }>
  exec(sql: string, params?: unknown[]): Promise<void>
}
declare const window: { trial: { openWindow(name: string): Promise<Database> }; db: Database }

/** What each screen shows first. The user and the workspace are $1 and $2, and a batch of new rows begins at $3. */
const PAGES = {
  people: {
    fill: `INSERT INTO contacts (user_id, workspace_id, full_name, headline, last_touch_at)
      SELECT $1, $2, 'Person ' || i * 7919 % ${ROWS}, repeat('word ', 20), now() - i % 5000 * interval '1 hour'`,
    read: `SELECT * FROM contacts
      WHERE user_id = $1 AND workspace_id = $2 AND is_archived = false AND is_self = false
        AND NOT ((relationship_type = 'lead' AND data_source IN ('linkedin_import', 'discovery')) IS TRUE)
      ORDER BY last_touch_at DESC NULLS LAST, full_name, id LIMIT 50`,
  },
  companies: {
    fill: `INSERT INTO user_companies (user_id, workspace_id, global_company_id, company_name, contact_count)
      SELECT $1, $2, gen_random_uuid(), 'Company ' || i * 7919 % ${ROWS}, i % 100`,
    read: `SELECT * FROM user_companies WHERE user_id = $1 AND workspace_id = $2
      ORDER BY is_watchlisted DESC, contact_count DESC, company_name NULLS LAST, id LIMIT 50`,
  },
  conversations: {
    fill: `INSERT INTO mail_threads (user_id, workspace_id, thread_id, snippet, eligible, first_message_at, last_message_at)
      SELECT $1, $2, i, repeat('word ', 20), true, now(), now() - i * interval '1 minute'`,
    read: `SELECT * FROM mail_threads
      WHERE user_id = $1 AND workspace_id = $2 AND eligible = true AND superseded_by IS NULL
      ORDER BY last_message_at DESC, id DESC LIMIT 50`,
  },
  mails: {
    fill: `INSERT INTO mailbox_messages (user_id, workspace_id, message_id, folder, snippet, delivery_sort_at)
      SELECT $1, $2, i, 'inbox', repeat('word ', 20), now() - i * interval '1 minute'`,
    read: `SELECT * FROM mailbox_messages
      WHERE user_id = $1 AND workspace_id = $2 AND folder = 'inbox' AND is_deleted = false
      ORDER BY delivery_sort_at DESC NULLS LAST, id DESC LIMIT 50`,
  },
}
type Screen = keyof typeof PAGES

async function takeTimes(): Promise<Record<Screen, number>> {
  return withServedPage(serveEnginePage, async openTab => {
    const tab = await openTab()
    await tab.evaluate(async () => {
      // Kept on the page's window because the calls below run separately in the page, and an
      // object with methods can't be handed back to Node.
      window.db = await window.trial.openWindow('rows')
    })
    const times: [string, number][] = []
    for (const [screen, { fill, read }] of Object.entries(PAGES)) {
      await tab.evaluate(fillTable, { fill, rows: ROWS, batch: BATCH })
      times.push([screen, await tab.evaluate(readPage, { read, rounds: ROUNDS })])
    }
    return Object.fromEntries(times) as Record<Screen, number>
  })
}

/**
 * Runs in the page, as readPage does, so it can't see this module's constants and gets them as
 * arguments.
 */
async function fillTable({ fill, rows, batch }: { fill: string; rows: number; batch: number }) {
  const { userId, workspaceId } = window.db.admission.admission
  // Both ends of generate_series count, hence the batch less one: 1 to 5000, then 5001 to 10000,
  // up to 95001 to 100000. The rows must be a multiple of the batch, or the last one overshoots.
  for (let first = 1; first < rows; first += batch) {
    await window.db.exec(`${fill} FROM generate_series($3::int, $3::int + ${batch - 1}) AS i`, [
      userId,
      workspaceId,
      first,
    ])
  }
  // Gives the planner statistics of the filled table before readPage asks for its plan.
  await window.db.exec('ANALYZE')
}

/** The best round, since the machine may have other work. A page that is sorted after the reading is none. */
async function readPage({ read, rounds }: { read: string; rounds: number }): Promise<number> {
  const { userId, workspaceId } = window.db.admission.admission
  // EXPLAIN only plans the query, so this doesn't count as a round.
  const plan = JSON.stringify((await window.db.query(`EXPLAIN ${read}`, [userId, workspaceId])).rows)
  if (/Sort|Seq Scan/.test(plan)) throw new Error(`Not read by its index: ${plan}`)
  let best = Infinity
  for (let round = 0; round < rounds; round++) {
    const startedAt = performance.now()
    await window.db.query(read, [userId, workspaceId])
    best = Math.min(best, performance.now() - startedAt)
  }
  return best
}

/**
 * Holds the promise, not the result, so a failed run fails all four measurements without another
 * try.
 */
let taken: Promise<Record<Screen, number>> | null = null
const firstPage = (screen: Screen): Measurement => ({
  name: `page-of-50-${screen}`,
  unit: 'ms',
  limit: 10,
  measure: async () => (await (taken ??= takeTimes()))[screen],
})

export default (Object.keys(PAGES) as Screen[]).map(firstPage)
