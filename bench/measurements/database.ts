/*
 * Times two ways of opening a database in a browser page, `open` and `openPlain`, and gives each
 * figure as the first divided by the second. `fill` first stores the people once for each way.
 * Then every round runs `start` on a new database and `use` on the filled one, each in a freshly
 * started browser, and `keepBest` holds on to the lowest times. The three measurements share a
 * single run through `taken`, so whichever is asked first pays for it all.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { serveEnginePage, startBrowser } from '../../tools/engine-page.mjs'
import type { Measurement } from '../measurement.ts'

const PEOPLE = 100_000
/** Each figure is the best of these, so that what else the machine does counts little. */
const ROUNDS = 5

/** The application's way, and the plain engine over its own page storage: only what one run gives can be compared. */
const WAYS = ['open', 'openPlain'] as const
type Way = (typeof WAYS)[number]
const STEPS = ['firstStart', 'warmStart', 'write'] as const
type Times = Record<(typeof STEPS)[number], number>

interface Database {
  query(sql: string, params?: unknown[]): Promise<Record<string, unknown>[]>
  exec(sql: string): Promise<void>
}
declare const trial: Record<Way, (name: string) => Promise<Database>>

/** In the page, over an empty store. */
async function start({ way, name }: { way: Way; name: string }): Promise<Pick<Times, 'firstStart'>> {
  const startedAt = performance.now()
  const database = await trial[way](name)
  await database.query('SELECT 1')
  return { firstStart: performance.now() - startedAt }
}

/** In the page. */
async function fill({ way, people }: { way: Way; people: number }): Promise<void> {
  const database = await trial[way](way)
  await database.exec(`
    CREATE TABLE people (
      id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
      name text, email text, company text, title text, notes text, updated_at timestamptz DEFAULT now()
    );
    CREATE INDEX ON people (name);
    CREATE INDEX ON people (email);`)
  // With 100,000 people, `first` takes the values 1, 5001 and so on up to 95001: 20 batches of
  // 5000. A number that isn't a multiple of 5000 is rounded up to the next full batch.
  for (let first = 1; first < people; first += 5000) {
    await database.query(
      `INSERT INTO people (name, email, company, title, notes)
       SELECT 'Person ' || i, 'person' || i || '@example.com', 'Company ' || i % 999, 'Title ' || i % 50, repeat('note ', 30)
       FROM generate_series($1::int, $1::int + 4999) AS i`,
      [first],
    )
  }
  // Time for what the database does by itself once nobody writes.
  await new Promise(resolve => setTimeout(resolve, 5000))
}

/** In the page, with the people there. */
async function use(way: Way): Promise<Omit<Times, 'firstStart'>> {
  const startedAt = performance.now()
  // The same name that `fill` used, so this opens the filled database. The clock also covers the
  // first indexed lookup, not just the opening.
  const database = await trial[way](way)
  await database.query('SELECT * FROM people WHERE name = $1', ['Person 77777'])
  const warmStart = performance.now() - startedAt
  const writes: number[] = []
  for (let i = 1; i <= 20; i++) {
    const startedAt = performance.now()
    // The names run from 'Person 4000' to 'Person 80000', so every update finds exactly one row,
    // and each time another one.
    await database.query('UPDATE people SET company = $1 WHERE name = $2', [`New company ${i}`, `Person ${i * 4000}`])
    writes.push(performance.now() - startedAt)
  }
  // Of 20 sorted times this is the one at index 10, the upper of the two in the middle. An odd
  // number of writes would give a fractional index and no value.
  const write = writes.sort((a, b) => a - b)[writes.length / 2]!
  return { warmStart, write }
}

async function takeTimes(): Promise<Record<Way, Times>> {
  const page = await serveEnginePage()
  // One profile and one server outlive all the browsers: storage belongs to a profile and an
  // origin, and what `fill` wrote must still be there for `use`.
  const profile = mkdtempSync(join(tmpdir(), 'zenqo-bench-'))
  const inNewBrowser = async <Argument, T>(work: (argument: Argument) => Promise<T>, argument: Argument) => {
    const browser = await startBrowser(profile)
    const tab = await browser.context.newPage()
    await tab.goto(page.url)
    // Only the function's source reaches the page, so `start`, `fill` and `use` may use nothing of
    // this module but what comes in through their argument.
    const result = await tab.evaluate(work as (argument: unknown) => Promise<T>, argument)
    await browser.close()
    return result
  }
  const best: Record<Way, Times> = { open: never(), openPlain: never() }
  const keepBest = (way: Way, times: Partial<Times>) => {
    // Each run reports only some of the steps. A missing one counts as Infinity and leaves the
    // best so far as it was.
    for (const step of STEPS) best[way][step] = Math.min(best[way][step], times[step] ?? Infinity)
  }
  try {
    for (const way of WAYS) await inNewBrowser(fill, { way, people: PEOPLE })
    for (let round = 0; round < ROUNDS; round++) {
      for (const way of WAYS) {
        // The round is part of the name, so that no first start finds a database from an earlier
        // round.
        keepBest(way, await inNewBrowser(start, { way, name: `${way}-${round}` }))
        keepBest(way, await inNewBrowser(use, way))
      }
    }
  } finally {
    page.stop()
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
  }
  return best
}

const never = (): Times => ({ firstStart: Infinity, warmStart: Infinity, write: Infinity })

let taken: Promise<Record<Way, Times>> | null = null

const ratio = (name: string, limit: number, step: keyof Times): Measurement => ({
  name,
  unit: 'of plain',
  limit,
  async measure() {
    // The promise is kept rather than its result, so that measurements asked for at the same time
    // also share the run. If the run fails, all of them fail with it.
    const { open, openPlain } = await (taken ??= takeTimes())
    return open[step] / openPlain[step]
  },
})

const measurements: Measurement[] = [
  ratio('database-first-start', 0.25, 'firstStart'),
  ratio('database-warm-start', 0.55, 'warmStart'),
  ratio('database-small-write', 0.08, 'write'),
]
export default measurements
