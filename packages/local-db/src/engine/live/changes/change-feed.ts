/*
 * Turns a query into a stream of row changes by comparing two stored snapshots inside the
 * database. Opening creates a live view, two temporary tables and a prepared comparison for each
 * direction, then reads once to get the initial rows. From then on each change signal or manual
 * refresh goes through one coalesced run, which fills a table, compares it with the other and
 * notifies the subscribers. Runs must not overlap, since they share `turn` and both tables.
 */
import type { ResultSet } from '../../engine.ts'
import { type ChangeRow, changeStatement } from './change-statement.ts'
import { createCoalescedRun } from '../coalesced-run.ts'
import { createLiveView, type LiveState } from '../live-view.ts'
import { createSubscribers } from '../subscribers.ts'

export interface ChangeFeedOptions<T> {
  query: string
  params?: readonly unknown[] | null
  /** The column that identifies a row. */
  key: string
  callback?: (value: T) => void
  /** Called with the reason why a change could not be read. */
  onError?: (error: unknown) => void
  /** Its abort ends the feed. */
  signal?: AbortSignal
}

export interface ChangeFeed {
  /** Of the query's own columns. */
  fields: ResultSet['fields']
  /** All rows, as inserts. */
  initialChanges: ChangeRow[]
  subscribe(callback: (changes: ChangeRow[]) => void): void
  unsubscribe(callback?: (changes: ChangeRow[]) => void): Promise<void>
  refresh(): Promise<void>
}

const OWN_FIELDS = ['__op__', '__after__', '__changed_columns__']

/** Reports what changed in a query's rows, after every commit that changed a table that it reads. */
export async function openChangeFeed(state: LiveState, options: ChangeFeedOptions<ChangeRow[]>): Promise<ChangeFeed> {
  const { key, callback, onError, signal } = options
  if (!key) throw new Error('key is required for changes queries')
  signal?.throwIfAborted()
  const subscribers = createSubscribers(callback, end)
  const refreshes = createCoalescedRun(refreshNow)
  // Nobody awaits a run that a change signal starts, so its failure goes to `onError`.
  const view = createLiveView(state, options, () => void refreshes.run().catch(error => onError?.(error)))
  // Two tables take turns at holding the current rows and the previous ones. `turn` says which one is filled next.
  const stateTable = (turn: number) => `${view.prefix}_state${turn}`
  const diff = (turn: number) => `${view.prefix}_diff${turn}`
  let turn = 1
  let last: ResultSet | null = null

  async function setUp() {
    const [reply] = await view.open({
      script: '',
      reads: [
        `SELECT attname AS name FROM pg_attribute WHERE attrelid = '${view.name}'::regclass AND attnum > 0 ORDER BY attnum`,
      ],
    })
    const columns = state.engine.readResult<{ name: string }>(reply!).rows.map(({ name }) => name)
    const tables = [1, 2].map(turn => `CREATE TEMP TABLE ${stateTable(turn)} (LIKE ${view.name} INCLUDING ALL);`)
    const statements = [1, 2].map(
      turn => `PREPARE ${diff(turn)} AS ${changeStatement(stateTable(turn), stateTable(3 - turn), columns, key)};`,
    )
    // The view is already open here, so it is closed again when the tables or statements can't be
    // made.
    await state.views.run([...tables, ...statements].join('\n')).catch(async error => {
      await view.close('')
      throw error
    })
  }

  async function readChanges() {
    // One transaction fills, compares and empties, so a failure leaves both tables as they were.
    // With `turn` 1, state1 is filled and compared with state2, then state2 is emptied for the
    // next round.
    const changes = await state.engine._zenqoLiveSubscriptionTransaction(async tx => {
      await tx.exec(`INSERT INTO ${stateTable(turn)} SELECT * FROM ${view.name}`)
      const changes = await tx.query(`EXECUTE ${diff(turn)}`)
      await tx.exec(`TRUNCATE ${stateTable(3 - turn)}`)
      return changes
    })
    // Flipped only after the commit: a failed read is repeated with the same table.
    turn = 3 - turn
    return changes
  }

  async function refreshNow() {
    // Without subscribers there is nobody to tell, but the first read must still happen, because
    // opening returns its rows.
    if (subscribers.empty && last) return
    let reset: ChangeRow[] = []
    // When the view is gone, everything is built again. Both new tables are empty, so either value
    // of `turn` yields all rows as inserts, and the RESET before them tells subscribers to drop
    // what they hold.
    last = await readChanges().catch(async error => {
      if (!subscribers.active || !view.isGone(error)) throw error
      await setUp()
      reset = [{ __op__: 'RESET' }]
      return readChanges()
    })
    subscribers.notify([...reset, ...(last.rows as ChangeRow[])])
  }

  async function end() {
    // A run still under way uses the tables and statements that are dropped next.
    await refreshes.idle()
    await view.close(`
      DROP TABLE IF EXISTS ${stateTable(1)}, ${stateTable(2)};
      DEALLOCATE ${diff(1)}; DEALLOCATE ${diff(2)}`)
  }

  try {
    await setUp()
    // The previous snapshot is empty at this point, so every row comes out as an INSERT.
    await refreshes.run()
  } catch (error) {
    await subscribers.unsubscribe().catch(() => {})
    throw error
  }
  await subscribers.leaveWith(signal, onError)
  const { fields, rows } = last!
  return {
    fields: fields.filter(({ name }) => !OWN_FIELDS.includes(name)),
    initialChanges: rows as ChangeRow[],
    subscribe: subscribers.subscribe,
    unsubscribe: subscribers.unsubscribe,
    refresh: () => refreshes.run(),
  }
}
