import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import { createLogger } from '@zenqo/local-db/engine/logging/logger.ts'
import { sampleAdmission } from '@zenqo/local-db/engine/testing/sample-admission.ts'
import { createOutbox } from '@zenqo/local-db/outbox/create-outbox.ts'
import { createLocalMutationFactory } from '@zenqo/local-db/outbox/local-mutation.ts'
import { sendRequest } from '@zenqo/local-db/outbox/sending/request-sender.ts'
import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import { requestAcquisition } from '@zenqo/local-db/replication/asking/request-acquisition.ts'
import { openBroadcastBus } from '@zenqo/local-db/replication/broadcast-bus.ts'
import { runLeaderLoop } from '@zenqo/local-db/replication/leading/run-leader-loop.ts'
import { openTestMirror, type TestMirror } from '@zenqo/local-db/replication/testing/open-test-mirror.ts'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { openServerDatabase, type ServerDatabase } from '../database/server-database.ts'
import { compareSlices } from '../mirroring/compare-slices.ts'
import { changeAtRandom } from '../mirroring/random-changes.ts'
import { startProductServer } from '../product-server.ts'
import { createOwner } from '../sample/world/owner.ts'
import { createRandom, type Random } from '../sample/world/random.ts'
import { pickOperation } from './random-operations.ts'

// With more ROUNDS it tries longer; FIRST names the round to begin with, such as one that has failed.
const { ROUNDS = '2', FIRST = '0' } = process.env
const STEPS = 80
const HURRY = 100

/** Pauses of seconds pass in as many hundredths. */
const startedAt = Date.now()
const hurriedTime: Time = {
  ...systemTime,
  now: () => startedAt + (Date.now() - startedAt) * HURRY,
  after: (delayMs, work) => systemTime.after(delayMs / HURRY, work),
}
const { userId, workspaceId } = createOwner('zenqo')
const account = sampleAdmission({ userId, workspaceId })

/** What screens show in this test. */
const TABLES = [
  'tasks',
  'contacts',
  'contact_notes',
  'mail_threads',
  'feed_events',
  'snoozed_items',
  'provider_connections',
]

/** A server that can be stopped, and comes back at the same address. */
async function startStoppableServer(database: ServerDatabase) {
  const start = (port = 0) => startProductServer({ port, database, accountOf: () => account })
  let server = await start()
  let isUp = true
  const { origin } = server
  return {
    origin,
    async stop() {
      if (isUp) await server.stop()
      isUp = false
    },
    async start() {
      if (!isUp) server = await start(Number(new URL(origin).port))
      isUp = true
    },
    disturb: (random: Random) =>
      server.faults.set([
        {
          path: random.pick(['/api/sync', '/api/data/shapes']),
          times: random.integer(1, 10),
          ...random.pick([{ drops: true }, { delayMs: 30 }, { status: 503 }, { status: 429 }, { status: 408 }]),
        },
      ]),
  }
}

/** Notes every change that was confirmed to the user, by its key, and every commit that undid one for the moment. */
const WATCH_SQL = `
  CREATE TABLE _confirmed (id text PRIMARY KEY, key text);
  CREATE FUNCTION _note_confirmed() RETURNS trigger LANGUAGE plpgsql AS $$ BEGIN
    INSERT INTO _confirmed VALUES (NEW.id, NEW.idempotency_key);
    RETURN NULL;
  END $$;
  CREATE TRIGGER note AFTER INSERT ON _outbox FOR EACH ROW EXECUTE FUNCTION _note_confirmed();
  CREATE TABLE _intents (row_id text, at timestamptz);
  CREATE FUNCTION _note_intent() RETURNS trigger LANGUAGE plpgsql AS $$ BEGIN
    INSERT INTO _intents SELECT NEW.row_id, to_timestamp(created_at / 1000.0) FROM _outbox WHERE id = NEW.operation_id;
    RETURN NULL;
  END $$;
  CREATE TRIGGER note AFTER INSERT ON _sync_protected_rows FOR EACH ROW EXECUTE FUNCTION _note_intent();
  CREATE TABLE _flickers (row_id text, at timestamptz);
  CREATE FUNCTION _watch_intent() RETURNS trigger LANGUAGE plpgsql AS $$ BEGIN
    INSERT INTO _flickers SELECT id, updated_at FROM tasks
    WHERE id = NEW.id AND updated_at < (SELECT max(at) FROM _intents WHERE row_id = NEW.id::text);
    RETURN NULL;
  END $$;
  CREATE CONSTRAINT TRIGGER watch AFTER INSERT OR UPDATE ON tasks DEFERRABLE INITIALLY DEFERRED
    FOR EACH ROW EXECUTE FUNCTION _watch_intent();`

/** Windows of one mirror, one of which leads. Any of them can go at any moment. */
async function openWindows(mirror: TestMirror, origin: string, random: Random) {
  const dbName = crypto.randomUUID()
  const logger = createLogger({
    level: 'debug',
    destination: record => process.env['VERBOSE'] && console.log(JSON.stringify(record)),
  })
  const wakes = new Set<() => void>()
  const wake = {
    shouldRun: () => true,
    onWake(callback: () => void) {
      wakes.add(callback)
      return () => wakes.delete(callback)
    },
  }
  /** Now and then an answer gets lost on the way. */
  async function request(url: string, init: RequestInit) {
    const response = await fetch(url, init)
    if (url.includes('/api/sync/') && random.chance(0.2)) throw new Error('The answer was lost')
    if (!url.includes('subset__') && random.chance(0.4)) await sleep(random.integer(1, 60))
    return response
  }
  const open = (db: AdmittedDb) => {
    const bus = openBroadcastBus(dbName)
    const source = { fence: db.admission, origin, request }
    const send: Parameters<typeof createOutbox>[0]['send'] = (op, signal) => sendRequest(source, op, signal)
    const outbox = createOutbox({ db, logger, bus, wake, send, time: hurriedTime })
    return { db, bus, outbox, act: createLocalMutationFactory({ db, bus, logger }) }
  }
  const windows = [open(mirror.db), open(await mirror.openWindow())]
  let ending = new AbortController()
  let loop = Promise.resolve()
  function lead({ db, outbox } = windows[0]!) {
    ending = new AbortController()
    const shapes = { origin, request, retries: { initialDelay: 2, maxDelay: 20, multiplier: 2 } }
    loop = runLeaderLoop({ db, logger, shapes, wake, outbox, time: hurriedTime }, ending.signal)
  }
  async function stop() {
    ending.abort()
    await loop
  }
  lead()
  return {
    windows,
    wake: () => wakes.forEach(callback => callback()),
    async changeLeader() {
      await stop()
      lead(random.pick(windows))
    },
    async close() {
      await stop()
      for (const { bus } of windows) bus.close()
    },
  }
}

test.each(Array.from({ length: Number(ROUNDS) }, (_, i) => Number(FIRST) + i))(
  'round %i: whatever happens to server, network and windows, every confirmed change arrives once, in order',
  async round => {
    const random = createRandom(`outbox round ${round}`)
    const [database, mirror] = await Promise.all([openServerDatabase(), openTestMirror({ admission: account })])
    await mirror.engine.exec(WATCH_SQL)
    await database.write(transaction =>
      transaction.query('INSERT INTO workspaces (name, owner_id) VALUES ($1, $2)', ['Other', userId]),
    )
    const server = await startStoppableServer(database)
    const { windows, wake, changeLeader, close } = await openWindows(mirror, server.origin, random)
    const { db } = mirror
    await Promise.all([
      ...TABLES.map(table => requestAcquisition(db, table, { kind: 'page' })),
      ...['inbox', 'trash', 'drafts'].map(folder =>
        requestAcquisition(db, 'mailbox_messages', { kind: 'inbox', folder }),
      ),
    ])

    const events: [weight: number, happen: () => unknown][] = [
      [
        60,
        async () => {
          const { act, db } = random.pick(windows)
          const [operation, input] = await pickOperation(db, random)
          await act(operation).invoke(input)
        },
      ],
      [8, () => database.write(transaction => changeAtRandom(transaction, account, random))],
      [3, server.stop],
      [6, server.start],
      [5, () => server.disturb(random)],
      [3, wake],
      [4, changeLeader],
      [15, () => sleep(random.integer(1, 40))],
    ]
    const deck = events.flatMap(([weight, happen]) => Array.from({ length: weight }, () => happen))
    for (let step = 0; step < STEPS; step++) await random.pick(deck)()

    await server.start()
    wake()
    const read = async (sql: string) => (await mirror.engine.query<{ key: string }>(sql)).rows
    await vi.waitFor(async () => expect(await read('SELECT op, last_error FROM _outbox ORDER BY id')).toEqual([]), {
      timeout: 30_000,
      interval: 50,
    })
    await vi.waitFor(
      async () => {
        const compared = await database.read(reader => compareSlices(mirror.engine, reader, account))
        expect({ ...compared, fresh: compared.fresh > 0 }).toEqual({ differences: [], fresh: true, stale: 0 })
      },
      { timeout: 20_000, interval: 50 },
    )
    const journal = await database.read(reader =>
      reader.query<{ key: string }>('SELECT key FROM _journal ORDER BY number'),
    )
    expect(journal.rows).toEqual(await read('SELECT key FROM _confirmed ORDER BY id'))
    expect(await read('SELECT * FROM _flickers')).toEqual([])
    expect(await read('SELECT * FROM _sync_protected_rows')).toEqual([])
    expect(await read('SELECT * FROM _outbox_submissions')).toEqual([])
    await close()
    await server.stop()
    await Promise.all([database.close(), mirror.close()])
  },
  90_000,
)
