import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import type { LogRecord } from '@zenqo/local-db/engine/logging/logger.ts'
import {
  findNextChange,
  isStuck,
  WAITING_CHANGES_SQL,
  type WaitingChange,
} from '@zenqo/local-db/outbox/queue/next-change.ts'
import { requestAcquisition } from '@zenqo/local-db/replication/asking/request-acquisition.ts'
import type { Acquisition } from '@zenqo/local-db/replication/slices/acquisition.ts'
import { openTestMirror, type TestMirror } from '@zenqo/local-db/replication/testing/open-test-mirror.ts'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { openServerDatabase } from '../database/server-database.ts'
import { compareSlices } from '../mirroring/compare-slices.ts'
import { changeAtRandom } from '../mirroring/random-changes.ts'
import { createRandom, type Random } from '../sample/world/random.ts'
import { type ClientWindow, openClientWindow } from '../testing/client-window.ts'
import { account, startStoppableServer, type StoppableServer } from '../testing/stoppable-server.ts'
import { pickOperation } from './random-operations.ts'

// With more ROUNDS it tries longer; FIRST names the round to begin with, such as one that has failed.
const { ROUNDS = '2', FIRST = '0' } = process.env
/** Things go wrong until so many changes have been settled in spite of it, however fast the machine is. */
const SETTLED = 30
/** The user makes no more while so many wait. */
const MAX_WAITING = 12
/** A window goes on after these, but has no reason to log them here. */
const FAULTS = ['localMutation.threw', 'outbox.replay-failed']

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

/**
 * At one change in ten the server fails until it is mended. To save the wait, that begins with the last attempt before the
 * others go on without it.
 */
const isFailing = (key: string) => /[0-2]$/.test(key)
const FAIL_FOR_LONG_SQL = `
  CREATE FUNCTION _fail_for_long() RETURNS trigger LANGUAGE plpgsql AS $$ BEGIN
    IF NEW.idempotency_key ~ '[0-2]$' THEN NEW.attempts = 49; END IF;
    RETURN NEW;
  END $$;
  CREATE TRIGGER fail_for_long BEFORE INSERT ON _outbox FOR EACH ROW EXECUTE FUNCTION _fail_for_long();`

/** Pairs of changes that must reach the server in their order: one touches a row that the other touches or names. */
const IN_ORDER_SQL = `
  SELECT earlier.key AS earlier, later.key AS later FROM _queued AS earlier JOIN _queued AS later
  ON earlier.id < later.id AND (earlier.touched && later.named OR (earlier.op ~ '^group' AND later.op ~ '^group'))`

/** Every change that was queued, and whether it may stay unsent: a draft's next save holds all that this one does. */
const QUEUED_SQL = `
  SELECT key, op = 'mail.draftSave' AND (
    SELECT op FROM _queued AS next WHERE next.id > this.id AND next.touched && this.touched ORDER BY id LIMIT 1
  ) = 'mail.draftSave' AS is_replaced FROM _queued AS this`

/** Notes every change that was queued, and every commit that took back for the moment what one did to a row. */
const WATCH_SQL = `
  CREATE TABLE _queued (
    id text PRIMARY KEY, key text, op text, row_ids jsonb, at timestamptz, touched text[], named text[]
  );
  CREATE FUNCTION _ids_in(value jsonb) RETURNS text[] LANGUAGE sql AS $$
    SELECT array_agg(found[1]) FROM regexp_matches(value::text, '[0-9a-f]{8}-[0-9a-f-]{27}', 'g') AS found
  $$;
  CREATE FUNCTION _note_touched() RETURNS trigger LANGUAGE plpgsql AS $$ BEGIN
    UPDATE _queued SET touched = _ids_in(NEW.affected_rows),
      named = _ids_in(jsonb_build_array(NEW.affected_rows, NEW.submitted_payload)) WHERE id = NEW.operation_id;
    RETURN NULL;
  END $$;
  CREATE TRIGGER note AFTER INSERT ON _outbox_submissions FOR EACH ROW EXECUTE FUNCTION _note_touched();
  CREATE FUNCTION _note_queued() RETURNS trigger LANGUAGE plpgsql AS $$ BEGIN
    INSERT INTO _queued VALUES (NEW.id, NEW.idempotency_key, NEW.op,
      CASE WHEN NEW.op ~ '^(task|note)[.]' THEN NEW.payload -> 'id' ELSE NEW.payload -> 'messageIds' END,
      to_timestamp(NEW.created_at / 1000.0));
    RETURN NULL;
  END $$;
  CREATE TRIGGER note AFTER INSERT ON _outbox FOR EACH ROW EXECUTE FUNCTION _note_queued();
  CREATE TABLE _taken_back (table_name text, row_id text, op text);
  CREATE FUNCTION _watch_row() RETURNS trigger LANGUAGE plpgsql AS $$
  DECLARE watched text := coalesce(NEW.id, OLD.id); shown timestamptz; BEGIN
    EXECUTE format('SELECT updated_at FROM %I WHERE id = $1::uuid', TG_TABLE_NAME) INTO shown USING watched;
    -- It is older than a change of it, or gone while the change that makes it still waits.
    INSERT INTO _taken_back SELECT TG_TABLE_NAME, watched, op FROM _queued WHERE row_ids ? watched AND (shown < at OR (
      shown IS NULL AND op LIKE '%.create' AND id IN (SELECT operation_id FROM _outbox_submissions WHERE outcome IS NULL)
      AND NOT EXISTS (SELECT FROM _queued WHERE row_ids ? watched AND op LIKE '%.delete')
    ));
    RETURN NULL;
  END $$;
  ${['tasks', 'contact_notes', 'mailbox_messages']
    .map(
      table => `CREATE CONSTRAINT TRIGGER watch AFTER INSERT OR UPDATE OR DELETE ON ${table}
        DEFERRABLE INITIALLY DEFERRED FOR EACH ROW EXECUTE FUNCTION _watch_row();`,
    )
    .join('')}`

/** Two windows of one mirror, one of which leads. Any can go at any moment, and answers get lost on the way. */
async function openWindows(mirror: TestMirror, server: StoppableServer, random: Random) {
  /** The changes up to this key have no more trouble. */
  let mended = ''
  /** What comes in the place of the server's answer. */
  function replace(key: string) {
    if (isFailing(key)) return new Response(null, { status: 500 })
    if (random.chance(0.03)) return new Response('<h1>Sign in</h1>', { headers: { 'content-type': 'text/html' } })
    return random.chance(0.03) ? new Response(null, { status: random.pick([400, 404, 413, 422]) }) : null
  }
  async function request(url: string, init: RequestInit) {
    const key = new Headers(init.headers).get('x-idempotency-key') ?? ''
    const isTroubled = key > mended
    const replaced = isTroubled && replace(key)
    if (replaced) return replaced
    const response = await server.request(url, init)
    if (isTroubled && random.chance(0.2)) throw new Error('The answer was lost')
    if (!url.includes('subset__') && random.chance(0.4)) await sleep(random.integer(1, 60))
    return response
  }
  const dbName = crypto.randomUUID()
  const faults: LogRecord[] = []
  const log = (record: LogRecord) => FAULTS.includes(record.msg) && faults.push(record)
  const open = async () => openClientWindow({ db: await mirror.openWindow(), dbName, request, time: hurriedTime, log })
  const windows = [await open(), await open()]
  let leader = windows[0]!
  let stop = leader.lead()
  const wake = () => windows.forEach(window => window.wake())
  function elect() {
    leader = random.pick(windows)
    stop = leader.lead()
  }
  return {
    windows,
    faults,
    wake,
    /** An hour later, the server takes all the changes that there are. */
    async mend() {
      const { rows } = await mirror.engine.query<{ key: string }>('SELECT max(key) AS key FROM _queued')
      mended = rows[0]?.key ?? ''
      await mirror.engine.query('UPDATE _outbox SET next_retry_at = 0')
      wake()
    },
    async changeLeader() {
      await stop()
      elect()
    },
    /** It breaks off whatever it does, nobody waits for it, and a new one takes its place. */
    async lose(window: ClientWindow) {
      await window.db.close()
      window.close()
      if (window === leader) stop().catch(() => {})
      windows[windows.indexOf(window)] = await open()
      if (window === leader) elect()
    },
    async close() {
      await stop()
      for (const window of windows) window.close()
    },
  }
}

test.for(Array.from({ length: Number(ROUNDS) }, (_, i) => Number(FIRST) + i))(
  'round %i: whatever happens to server, network and windows, every confirmed change arrives once, and after what it depends on',
  { timeout: 150_000 },
  async (round, { signal, onTestFinished }) => {
    const random = createRandom(`outbox round ${round}`)
    const [database, mirror] = await Promise.all([openServerDatabase(), openTestMirror({ admission: account })])
    await mirror.engine.exec(WATCH_SQL + FAIL_FOR_LONG_SQL)
    await database.write(transaction => transaction.exec(`ALTER TYPE message_status ADD VALUE 'queued'`))
    await database.write(transaction =>
      transaction.query('INSERT INTO workspaces (name, owner_id) VALUES ($1, $2)', ['Other', account.userId]),
    )
    const server = await startStoppableServer(database)
    const { windows, faults, wake, mend, changeLeader, lose, close } = await openWindows(mirror, server, random)
    onTestFinished(async () => {
      await close()
      await server.stop()
      await Promise.all([database.close(), mirror.close()])
    })
    await Promise.all(SLICES.map(slice => requestAcquisition(mirror.db, ...slice)))

    const read = async (sql: string) => (await mirror.engine.query<{ key: string }>(sql)).rows
    let confirmed = 0
    const countWaiting = async () => (await read('SELECT FROM _outbox')).length
    async function change({ act }: ClientWindow) {
      if ((await countWaiting()) >= MAX_WAITING) return
      const [operation, input] = await pickOperation(mirror.db, random)
      const result = await act(operation).invoke(input)
      if (result.ok) confirmed += 1
      // A conversation may be gone by now, or the window.
      else expect(['NOT_FOUND', 'NOT_READY']).toContain(result.error.code)
    }
    const events: [weight: number, happen: () => unknown][] = [
      [50, () => change(random.pick(windows))],
      [5, () => Promise.all(windows.map(change))],
      [
        2,
        () => {
          const window = random.pick(windows)
          return Promise.all([change(window), sleep(random.integer(0, 15)).then(() => lose(window))])
        },
      ],
      [8, () => database.write(transaction => changeAtRandom(transaction, account, random))],
      // The mirror can't take such a row.
      [
        3,
        () =>
          database.write(transaction =>
            transaction.query(
              `UPDATE mailbox_messages SET status = 'queued' WHERE id = (
                 SELECT id FROM mailbox_messages ORDER BY md5(id::text || $1) LIMIT 1
               )`,
              [random.hex(6)],
            ),
          ),
      ],
      [2, mend],
      // One table alone fails until the next disturbance.
      [
        3,
        () =>
          server.disturb({
            path: `/api/data/shapes/${random.pick(['mailbox_messages', 'tasks', 'contact_lists'])}`,
            times: 1e9,
            ...random.pick([{ drops: true }, { status: 500 }, { status: 403 }]),
          }),
      ],
      [1, server.stop],
      [8, server.start],
      [
        5,
        () =>
          server.disturb({
            path: random.pick(['/api/sync', '/api/data/shapes']),
            times: random.integer(1, 3),
            ...random.pick([{ drops: true }, { delayMs: 30 }, { status: 503 }, { status: 429 }, { status: 408 }]),
          }),
      ],
      [3, wake],
      [2, changeLeader],
      [15, () => sleep(random.integer(20, 100))],
    ]
    const deck = events.flatMap(([weight, happen]) => Array.from({ length: weight }, () => happen))
    while (confirmed - (await countWaiting()) < SETTLED) {
      await random.pick(deck)()
      await sleep(random.integer(0, 20), null, { signal })
    }

    await server.stop()
    await server.start()
    wake()
    const untilTrue = (check: () => Promise<void>) => vi.waitFor(check, { timeout: 30_000, interval: 50 })
    await untilTrue(async () => {
      const { rows } = await mirror.engine.query<WaitingChange>(WAITING_CHANGES_SQL, [account.workspaceId])
      expect(findNextChange(rows, change => !isStuck(change))).toBeUndefined()
    })
    await mend()
    await database.write(transaction =>
      transaction.exec(`UPDATE mailbox_messages SET status = 'received' WHERE status = 'queued'`),
    )
    await untilTrue(async () => expect(await read('SELECT op, last_error FROM _outbox ORDER BY id')).toEqual([]))
    await untilTrue(async () => {
      const compared = await database.read(reader => compareSlices(mirror.engine, reader, account))
      expect({ ...compared, fresh: compared.fresh > 0 }).toEqual({ differences: [], fresh: true, stale: 0 })
    })
    const readJournal = async (condition: string) =>
      (
        await database.read(reader =>
          reader.query<{ key: string }>(`SELECT key FROM _journal WHERE ${condition} ORDER BY number`),
        )
      ).rows
    const journal = await readJournal('true')
    const places = new Map(journal.map(({ key }, place) => [key, place]))
    const sortedKeys = (rows: { key: string }[]) => rows.map(({ key }) => key).toSorted()
    const { rows: queued } = await mirror.engine.query<{ key: string; is_replaced: boolean | null }>(QUEUED_SQL)
    expect(queued).toHaveLength(confirmed)
    expect(sortedKeys(journal)).toEqual(sortedKeys(queued.filter(row => places.has(row.key) || !row.is_replaced)))
    const { rows: pairs } = await mirror.engine.query<{ earlier: string; later: string }>(IN_ORDER_SQL)
    expect(pairs.filter(({ earlier, later }) => places.get(earlier)! > places.get(later)!)).toEqual([])
    // The server refuses only what is about something that it has lost meanwhile, and the user can learn of each.
    const refused = await readJournal('status <> 200')
    expect(sortedKeys(refused)).toEqual(
      sortedKeys(await read("SELECT dropped_payload #>> '{op,idempotencyKey}' AS key FROM _conflict_log")),
    )
    expect(await readJournal('status NOT IN (200, 404, 409)')).toEqual([])
    expect(journal.length - refused.length).toBeGreaterThan(10)
    expect(faults).toEqual([])
    expect(await read('SELECT * FROM _taken_back')).toEqual([])
    expect(await read('SELECT operation_id FROM _sync_protected_rows')).toEqual([])
    expect(await read('SELECT operation_id FROM _outbox_submissions')).toEqual([])
  },
)
