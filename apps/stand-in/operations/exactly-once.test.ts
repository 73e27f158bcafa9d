import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import { requestAcquisition } from '@zenqo/local-db/replication/asking/request-acquisition.ts'
import type { Acquisition } from '@zenqo/local-db/replication/slices/acquisition.ts'
import { openTestMirror, type TestMirror } from '@zenqo/local-db/replication/testing/open-test-mirror.ts'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { openServerDatabase } from '../database/server-database.ts'
import { compareSlices } from '../mirroring/compare-slices.ts'
import { changeAtRandom } from '../mirroring/random-changes.ts'
import { createRandom, type Random } from '../sample/world/random.ts'
import { openClientWindow } from '../testing/client-window.ts'
import { account, startStoppableServer, type StoppableServer } from '../testing/stoppable-server.ts'
import { pickOperation } from './random-operations.ts'

// With more ROUNDS it tries longer; FIRST names the round to begin with, such as one that has failed.
const { ROUNDS = '2', FIRST = '0' } = process.env
const STEPS = 80

/** Time that runs a hundred times as fast. */
const HURRY = 100
const startedAt = Date.now()
const hurriedTime: Time = {
  ...systemTime,
  now: () => startedAt + (Date.now() - startedAt) * HURRY,
  after: (delayMs, work) => systemTime.after(delayMs / HURRY, work),
}

/** What the mirror holds of the server's data. */
const PEOPLE = ['contacts', 'contact_notes', 'contact_lists', 'contact_list_members', 'provider_connections']
const WORK = ['tasks', 'snoozed_items', 'feed_events', 'mail_threads']
const SLICES = [
  ...[...PEOPLE, ...WORK].map((table): [string, Acquisition] => [table, { kind: 'page' }]),
  ...['inbox', 'trash', 'drafts'].map((folder): [string, Acquisition] => [
    'mailbox_messages',
    { kind: 'inbox', folder },
  ]),
]

/** Notes every change that the user was told is safe, and every commit that took one back for the moment. */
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
  CREATE TABLE _taken_back (row_id text, at timestamptz);
  CREATE FUNCTION _watch_intent() RETURNS trigger LANGUAGE plpgsql AS $$ BEGIN
    INSERT INTO _taken_back SELECT id, updated_at FROM tasks
    WHERE id = NEW.id AND updated_at < (SELECT max(at) FROM _intents WHERE row_id = NEW.id::text);
    RETURN NULL;
  END $$;
  CREATE CONSTRAINT TRIGGER watch AFTER INSERT OR UPDATE ON tasks DEFERRABLE INITIALLY DEFERRED
    FOR EACH ROW EXECUTE FUNCTION _watch_intent();`

/** Two windows of one mirror, one of which leads. Any can go at any moment, and answers get lost on the way. */
async function openWindows(mirror: TestMirror, server: StoppableServer, random: Random) {
  async function request(url: string, init: RequestInit) {
    const response = await server.request(url, init)
    if (url.includes('/api/sync/') && random.chance(0.2)) throw new Error('The answer was lost')
    if (!url.includes('subset__') && random.chance(0.4)) await sleep(random.integer(1, 60))
    return response
  }
  const dbName = crypto.randomUUID()
  const windows = [mirror.db, await mirror.openWindow()].map(db =>
    openClientWindow({ db, dbName, request, time: hurriedTime }),
  )
  let stop = windows[0]!.lead()
  return {
    windows,
    wake: () => windows.forEach(window => window.wake()),
    async changeLeader() {
      await stop()
      stop = random.pick(windows).lead()
    },
    async close() {
      await stop()
      for (const window of windows) window.close()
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
      transaction.query('INSERT INTO workspaces (name, owner_id) VALUES ($1, $2)', ['Other', account.userId]),
    )
    const server = await startStoppableServer(database)
    const { windows, wake, changeLeader, close } = await openWindows(mirror, server, random)
    await Promise.all(SLICES.map(slice => requestAcquisition(mirror.db, ...slice)))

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
      [
        5,
        () =>
          server.disturb({
            path: random.pick(['/api/sync', '/api/data/shapes']),
            times: random.integer(1, 10),
            ...random.pick([{ drops: true }, { delayMs: 30 }, { status: 503 }, { status: 429 }, { status: 408 }]),
          }),
      ],
      [3, wake],
      [4, changeLeader],
      [15, () => sleep(random.integer(1, 40))],
    ]
    const deck = events.flatMap(([weight, happen]) => Array.from({ length: weight }, () => happen))
    for (let step = 0; step < STEPS; step++) await random.pick(deck)()

    await server.start()
    wake()
    const read = async (sql: string) => (await mirror.engine.query<{ key: string }>(sql)).rows
    const untilTrue = (check: () => Promise<void>) => vi.waitFor(check, { timeout: 30_000, interval: 50 })
    await untilTrue(async () => expect(await read('SELECT op, last_error FROM _outbox ORDER BY id')).toEqual([]))
    await untilTrue(async () => {
      const compared = await database.read(reader => compareSlices(mirror.engine, reader, account))
      expect({ ...compared, fresh: compared.fresh > 0 }).toEqual({ differences: [], fresh: true, stale: 0 })
    })
    const journal = await database.read(reader => reader.query('SELECT key FROM _journal ORDER BY number'))
    expect(journal.rows).toEqual(await read('SELECT key FROM _confirmed ORDER BY id'))
    expect(journal.rows.length).toBeGreaterThan(10)
    expect(await read('SELECT * FROM _taken_back')).toEqual([])
    expect(await read('SELECT operation_id FROM _sync_protected_rows')).toEqual([])
    expect(await read('SELECT operation_id FROM _outbox_submissions')).toEqual([])
    await close()
    await server.stop()
    await Promise.all([database.close(), mirror.close()])
  },
  90_000,
)
