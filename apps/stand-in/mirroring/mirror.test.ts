import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import { createLogger } from '@zenqo/local-db/engine/logging/logger.ts'
import { sampleAdmission } from '@zenqo/local-db/engine/testing/sample-admission.ts'
import { populateDirectory } from '@zenqo/local-db/replication/asking/populate-directory.ts'
import { requestAcquisition } from '@zenqo/local-db/replication/asking/request-acquisition.ts'
import type { OutboxSending } from '@zenqo/local-db/replication/leading/outbox-sending.ts'
import { runLeaderLoop } from '@zenqo/local-db/replication/leading/run-leader-loop.ts'
import { openTestMirror, type TestMirror } from '@zenqo/local-db/replication/testing/open-test-mirror.ts'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { openServerDatabase, type ServerDatabase } from '../database/server-database.ts'
import { type ProductServer, startProductServer } from '../product-server.ts'
import { createOwner } from '../sample/world/owner.ts'
import { createRandom, type Random } from '../sample/world/random.ts'
import { compareSlices } from './compare-slices.ts'
import { changeAtRandom } from './random-changes.ts'
import { pickSlice } from './random-slices.ts'

// With more ROUNDS it tries longer; FIRST names the round to begin with, such as one that has failed.
const { ROUNDS = '2', FIRST = '0' } = process.env
const STEPS = 100
/** The server's address, wherever it is. */
const ORIGIN = 'http://product-server'

/** Pauses take a fraction of their time. */
const hurriedTime: Time = { ...systemTime, after: (delayMs, work) => systemTime.after(delayMs / 20, work) }
const nothingToSend: OutboxSending = {
  adopt: async () => {},
  replay: async () => {},
  run: async () => 'blocked',
}
const { userId, workspaceId } = createOwner('zenqo')
const account = sampleAdmission({ userId, workspaceId })

/** The sample data, and another workspace that can take rows over. */
async function openDatabase() {
  const database = await openServerDatabase()
  await database.write(transaction =>
    transaction.query('INSERT INTO workspaces (name, owner_id) VALUES ($1, $2)', ['Other', userId]),
  )
  return database
}

/** A server that can be stopped, and comes back without any memory of its clients. */
async function startStoppableServer(database: ServerDatabase) {
  const start = () => startProductServer({ database, accountOf: () => account })
  let server: ProductServer | null = await start()
  return {
    async stop() {
      const stopped = server
      server = null
      await stopped?.stop()
    },
    async start() {
      server ??= await start()
    },
    async request(url: string, init?: RequestInit) {
      if (!server) throw new TypeError('connection refused')
      return fetch(url.replace(ORIGIN, server.origin), init)
    },
    /** The next requests go wrong. */
    disturb: (random: Random) =>
      server?.faults.set([
        {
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
        },
      ]),
  }
}
type StoppableServer = Awaited<ReturnType<typeof startStoppableServer>>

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
  const windows = [mirror.db, await mirror.openWindow()]
  const wakes = new Set<() => void>()
  const logger = createLogger({ destination: () => {} })
  async function request(url: string, init: RequestInit) {
    const response = await server.request(url, init)
    if (!url.includes('subset__') && random.chance(0.6)) await sleep(random.integer(1, 200))
    return response
  }
  let ending = new AbortController()
  let loop = Promise.resolve()
  const lead = (db = windows[0]!) => {
    ending = new AbortController()
    loop = runLeaderLoop(
      {
        db,
        logger,
        shapes: { origin: ORIGIN, request, retries: { initialDelay: 2, maxDelay: 20, multiplier: 2 } },
        wake: {
          shouldRun: () => true,
          onWake(wake) {
            wakes.add(wake)
            return () => wakes.delete(wake)
          },
        },
        outbox: nothingToSend,
        time: hurriedTime,
      },
      ending.signal,
    )
  }
  const stop = () => {
    ending.abort()
    return loop
  }
  lead()
  return {
    windows,
    stop,
    wake: () => wakes.forEach(wake => wake()),
    async changeLeader(random: Random) {
      await stop()
      lead(random.pick(windows))
    },
  }
}

test.each(Array.from({ length: Number(ROUNDS) }, (_, i) => Number(FIRST) + i))(
  'round %i: whatever happens to server, connection and leader, what the mirror calls fresh is as on the server',
  async round => {
    const random = createRandom(`round ${round}`)
    const [database, mirror] = await Promise.all([openDatabase(), openTestMirror({ admission: account })])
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
          ask(requestAcquisition(random.pick(windows), table, slice, { refresh: random.chance(0.6) }))
        },
      ],
      [2, () => ask(populateDirectory(random.pick(windows), 'contacts', { refresh: random.chance(0.5) }))],
      [3, server.stop],
      [5, server.start],
      [5, () => server.disturb(random)],
      [3, () => forget(random.pick(['tasks', 'contacts', 'mailbox_messages']))],
      [3, wake],
      [3, () => changeLeader(random)],
      [10, () => sleep(random.integer(1, 30))],
    ]
    const deck = events.flatMap(([weight, happen]) => Array.from({ length: weight }, () => happen))
    for (let step = 0; step < STEPS; step++) await random.pick(deck)()

    await server.start()
    wake()
    await vi.waitFor(
      async () => {
        const { rows } = await mirror.engine.query('SELECT table_name, acquisition, error FROM _sync_requests')
        const compared = await database.read(reader => compareSlices(mirror.engine, reader, account))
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
    await Promise.all(asked)
    await stop()
    await server.stop()
    await Promise.all([database.close(), mirror.close()])
  },
  60_000,
)
