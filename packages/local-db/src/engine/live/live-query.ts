import type { ResultSet, Row } from '../engine.ts'
import { createCoalescedRun } from './coalesced-run.ts'
import { createLiveView, type LiveState } from './live-view.ts'
import { createSubscribers } from './subscribers.ts'

export interface LiveQueryOptions<R = Row> {
  query: string
  params?: readonly unknown[] | null
  /** Gets every result. The first one can come before the opening is over, which may yet fail. */
  callback?: (result: LiveResult<R>) => void
  /** Called with the reason why a change could not be read. The callbacks' last result is out of date from then on. */
  onError?: (error: unknown) => void
  /** Whether it may skip some changes while they come all the time and it takes long. Default: false. */
  canLag?: boolean
  /** Its abort ends the live query. */
  signal?: AbortSignal
  /** With a limit: the results are a window on the query's rows. */
  offset?: number | null
  limit?: number | null
}

export type LiveResult<R = Row> = ResultSet<R> & Partial<RowWindow & { totalCount: number }>

export interface LiveQuery<R = Row> {
  initialResults: LiveResult<R>
  subscribe(callback: (result: LiveResult<R>) => void): void
  /** Without a callback it removes all. The live query ends with its last one. */
  unsubscribe(callback?: (result: LiveResult<R>) => void): Promise<void>
  /** Reads again and calls the callbacks, even when nothing changed. A window can move on the way. */
  refresh(window?: WindowChange): Promise<void>
}

interface RowWindow {
  offset: number
  limit: number
}
/** What is null or absent stays as it is. */
type WindowChange = { [Key in keyof RowWindow]?: number | null | undefined }

/** Runs a query, and again after every commit that changed a table that it reads. */
export async function openLiveQuery<R = Row>(state: LiveState, options: LiveQueryOptions<R>): Promise<LiveQuery<R>> {
  const { callback, onError, signal } = options
  let window = firstWindow(options)
  let totalCount = 0
  const subscribers = createSubscribers(callback, end)
  const refreshes = createCoalescedRun(refreshNow)
  const refreshAfterChange = () => void refreshes.run().catch(error => onError?.(error))
  const { requestRefresh, startRead } = state.order.add(refreshAfterChange, options.canLag)
  const view = createLiveView(state, options, requestRefresh)
  const rowsStatement = `${view.prefix}_get`
  const countStatement = `${view.prefix}_get_total_count`
  const countRows = `EXECUTE ${countStatement}`
  const readRows = () =>
    window ? `EXECUTE ${rowsStatement} (${window.limit}, ${window.offset})` : `EXECUTE ${rowsStatement}`
  const withWindow = (result: ResultSet<R>): LiveResult<R> => (window ? { ...result, ...window, totalCount } : result)
  const countIn = ({ rows }: ResultSet<{ count: number }>) => rows[0]!.count

  async function setUp(): Promise<LiveResult<R>> {
    const [rows, count] = await view.open({
      script: window
        ? `PREPARE ${rowsStatement} (int, int) AS SELECT * FROM ${view.name} LIMIT $1 OFFSET $2;
           PREPARE ${countStatement} AS SELECT count(*)::int AS count FROM ${view.name}`
        : `PREPARE ${rowsStatement} AS SELECT * FROM ${view.name}`,
      reads: window ? [readRows(), countRows] : [readRows()],
    })
    if (count) totalCount = countIn(state.engine.readResult(count))
    return withWindow(state.engine.readResult(rows!))
  }

  async function refreshNow() {
    if (subscribers.empty) return
    const endRead = startRead()
    const result = await state.engine.query<R>(readRows()).then(withWindow, error => {
      if (subscribers.active && view.isGone(error)) return setUp()
      throw error
    })
    endRead()
    subscribers.notify(result)
    if (!window || !subscribers.active) return
    const newCount = countIn(await state.engine.query(countRows))
    if (newCount === totalCount) return
    totalCount = newCount
    refreshAfterChange()
  }

  async function end() {
    await refreshes.idle()
    await view.close(`DEALLOCATE ${rowsStatement}; ${window ? `DEALLOCATE ${countStatement}` : ''}`)
  }

  /**
   * Making the view takes longer than most queries do, above all the first one of a start. So the callback gets its rows
   * before that.
   */
  async function setUpAfterFirstRows() {
    let first: LiveResult<R> | null = null
    const script = `PREPARE ${rowsStatement} AS SELECT * FROM ${view.name}`
    const endRead = startRead()
    await view.open({ script, reads: [] }, rows => {
      endRead()
      first = state.engine.readResult<R>(rows)
      if (!signal?.aborted) subscribers.notify(first)
    })
    return first!
  }

  const readsRowsFirst = !window && callback !== undefined
  const initialResults = await (readsRowsFirst ? setUpAfterFirstRows() : setUp()).catch(async error => {
    await subscribers.unsubscribe().catch(() => {})
    throw error
  })
  await subscribers.leaveWith(signal, onError)
  if (!readsRowsFirst) subscribers.notify(initialResults)
  return {
    initialResults,
    subscribe: subscribers.subscribe,
    unsubscribe: subscribers.unsubscribe,
    async refresh(changes = {}) {
      window = movedWindow(window, changes)
      await refreshes.run()
    },
  }
}

function firstWindow({ offset, limit }: WindowChange): RowWindow | null {
  const given = [offset, limit].filter(isGiven)
  if (given.length === 0) return null
  if (given.length === 1) throw new Error('offset and limit must be provided together')
  return movedWindow({ offset: 0, limit: 0 }, { offset, limit })
}

function movedWindow(window: RowWindow | null, { offset, limit }: WindowChange): RowWindow | null {
  const given = [offset, limit].filter(isGiven)
  if (given.length === 0) return window
  if (!window) throw new Error('offset and limit cannot be provided for non-windowed queries')
  if (given.some(value => typeof value !== 'number' || Number.isNaN(value))) {
    throw new Error('offset and limit must be numbers')
  }
  // They become part of the statement's text.
  if (!given.every(value => Number.isSafeInteger(value) && value >= 0)) {
    throw new Error('offset and limit must be whole numbers from 0')
  }
  return { offset: offset ?? window.offset, limit: limit ?? window.limit }
}

const isGiven = <T>(value: T | null | undefined): value is T => value !== null && value !== undefined
