/*
 * Puts a local mirror through rounds of random trouble and checks that it ends up agreeing with
 * the server. One generator per round chooses among server writes, requests for slices, faults,
 * stops, starts and changes of the leading window. Then the server is started, the windows are
 * woken, and the test polls until the comparison finds no difference, nothing stale and no request
 * left in the queue. Meanwhile triggers in the mirror's database note rows that went back to an
 * older version, since a comparison at the end can't show what was wrong only for a moment.
 */
import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import { populateDirectory } from '@zenqo/local-db/replication/asking/populate-directory.ts'
import { requestAcquisition } from '@zenqo/local-db/replication/asking/request-acquisition.ts'
import { openTestMirror, type TestMirror } from '@zenqo/local-db/replication/testing/open-test-mirror.ts'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { openServerDatabase } from '../database/server-database.ts'
import { createRandom, type Random } from '../sample/world/random.ts'
import { openClientWindow } from '../testing/client-window.ts'
import { account, ORIGIN, startStoppableServer, type StoppableServer } from '../testing/stoppable-server.ts'
import { compareSlices } from './compare-slices.ts'
import { changeAtRandom } from './random-changes.ts'
import { pickSlice } from './random-slices.ts'

// With more ROUNDS it tries longer; FIRST names the round to begin with, such as one that has failed.
const { ROUNDS = '2', FIRST = '0' } = process.env
const STEPS = 100

/** Pauses take a fraction of their time. */
const hurriedTime: Time = { ...systemTime, after: (delayMs, work) => systemTime.after(delayMs / 20, work) }

/** The sample data, and another workspace that can take rows over. */
async function openDatabase() {
  const database = await openServerDatabase()
  await database.write(transaction =>
    transaction.query('INSERT INTO workspaces (name, owner_id) VALUES ($1, $2)', ['Other', account.userId]),
  )
  return database
}

/** What goes wrong with the next requests. */
const pickFault = (random: Random) => ({
  path: '/api/data/shapes',
  times: random.integer(1, 10),
  ...random.pick([
    { drops: true },
    { delayMs: 20 },
    { status: 503 },
    { status: 429 },
    { status: 401 },
    { status: 410, code: 'admission_expired' },
  ]),
})

/** Has the mirror note every row that goes back to an older version, if only for a moment. */
const WATCH_VERSIONS_SQL = `
  CREATE TABLE _versions (id uuid PRIMARY KEY, newest timestamptz NOT NULL, went_back boolean NOT NULL DEFAULT false);
  CREATE FUNCTION _watch_version() RETURNS trigger LANGUAGE plpgsql AS $$ BEGIN
    INSERT INTO _versions AS known VALUES (NEW.id, NEW.updated_at) ON CONFLICT (id) DO UPDATE SET
      newest = greatest(known.newest, excluded.newest), went_back = known.went_back OR excluded.newest < known.newest;
    RETURN NULL;
  END $$;
  ${['tasks', 'contacts', 'mailbox_messages']
    .map(table => `CREATE TRIGGER w AFTER INSERT OR UPDATE ON ${table} FOR EACH ROW EXECUTE FUNCTION _watch_version();`)
    .join('\n')}`

/** Windows of one mirror, one of which leads. Now and then changes take their time to arrive. */
async function openWindows(mirror: TestMirror, server: StoppableServer, random: Random) {
  async function request(url: string, init: RequestInit) {
    const response = await server.request(url, init)
    // The wait comes after the server has answered, so the window gets data that may be out of
    // date by up to 200 ms. Requests with subset__ in their URL are passed on at once.
    if (!url.includes('subset__') && random.chance(0.6)) await sleep(random.integer(1, 200))
    return response
  }
  const clients = [mirror.db, await mirror.openWindow()].map(db =>
    openClientWindow({ db, dbName: 'mirror', request, time: hurriedTime }),
  )
  // Holds the function that ends the current lead. A change of leader awaits it before the next
  // window leads, so that two leads don't overlap. The draw may choose the same window again,
  // which then simply starts anew.
  let stopLeading = clients[0]!.lead()
  return {
    windows: clients.map(({ db }) => db),
    wake: () => clients.forEach(client => client.wake()),
    async changeLeader() {
      await stopLeading()
      stopLeading = random.pick(clients).lead()
    },
    async stop() {
      await stopLeading()
      for (const client of clients) client.close()
    },
  }
}

test.each(Array.from({ length: Number(ROUNDS) }, (_, i) => Number(FIRST) + i))(
  'round %i: whatever happens to server, connection and leader, what the mirror calls fresh is as on the server',
  async round => {
    // The round's number fixes the sequence of draws. Delayed answers draw from it too, so timing
    // still decides which draw goes to whom.
    const random = createRandom(`round ${round}`)
    const [database, mirror] = await Promise.all([openDatabase(), openTestMirror({ admission: account })])
    // The triggers must exist before a window can fill the tables, or the first versions would go
    // unnoted. Deleting a row keeps its note, so a row that returns in an older version is caught
    // as well.
    await mirror.engine.exec(WATCH_VERSIONS_SQL)
    const server = await startStoppableServer(database)
    const { windows, wake, changeLeader, stop } = await openWindows(mirror, server, random)
    const asked = new Set<Promise<unknown>>()
    /** Screens can do without: what counts is what the mirror says in the end. */
    const ask = (outcome: Promise<unknown>) => asked.add(outcome.catch(() => {}))
    const forget = (table: string) =>
      server.request(`${ORIGIN}/stand-in/forget/${table}`, { method: 'POST' }).catch(() => {})
    const events: [weight: number, happen: () => unknown][] = [
      [50, () => database.write(transaction => changeAtRandom(transaction, account, random))],
      [
        30,
        async () => {
          const [table, slice] = await pickSlice(database, random)
          // Not awaited: the request runs on while later steps stop the server, change rows or
          // replace the leader.
          ask(requestAcquisition(random.pick(windows), table, slice, { refresh: random.chance(0.6) }))
        },
      ],
      [2, () => ask(populateDirectory(random.pick(windows), 'contacts', { refresh: random.chance(0.5) }))],
      [3, server.stop],
      [5, server.start],
      [5, () => server.disturb(pickFault(random))],
      [3, () => forget(random.pick(['tasks', 'contacts', 'mailbox_messages']))],
      [3, wake],
      [3, changeLeader],
      [10, () => sleep(random.integer(1, 30))],
    ]
    // Each event is in the deck as often as its weight says. The weights add up to 114, so about
    // 44 of 100 steps write to the server.
    const deck = events.flatMap(([weight, happen]) => Array.from({ length: weight }, () => happen))
    for (let step = 0; step < STEPS; step++) await random.pick(deck)()

    // The random steps may have left the server stopped, and the mirror can't catch up without it.
    await server.start()
    wake()
    await vi.waitFor(
      async () => {
        const { rows } = await mirror.engine.query('SELECT table_name, acquisition, error FROM _sync_requests')
        const compared = await database.read(reader => compareSlices(mirror.engine, reader, account))
        // The count of fresh slices varies by round, so only its being above zero is compared.
        // Without that, a mirror with nothing fresh could pass for having no differences.
        expect({ ...compared, fresh: compared.fresh > 0, queue: rows }).toEqual({
          differences: [],
          fresh: true,
          stale: 0,
          queue: [],
        })
      },
      { timeout: 20_000, interval: 50 },
    )
    expect((await mirror.engine.query('SELECT id FROM _versions WHERE went_back')).rows).toEqual([])
    // Requests from the steps may still be running, and they need the windows and databases that
    // are closed next.
    await Promise.all(asked)
    await stop()
    await server.stop()
    await Promise.all([database.close(), mirror.close()])
  },
  60_000,
)
