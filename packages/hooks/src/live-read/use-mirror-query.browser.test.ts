/*
 * Runs `useMirrorQuery` in a test page and watches what a view gets: rows, loading flags, windows
 * and errors. All tests share one page and its engine, and each begins with emptied tables. They
 * write rows and recorded slices straight into the engine, then wait for the view, since results
 * arrive asynchronously.
 */
import { getRegistry } from '@zenqo/local-db/diagnostics/doctor-registry.ts'
import { recordSlice } from '@zenqo/local-db/replication/testing/record-slice.ts'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { openTestPage } from '../testing/open-test-page.tsx'
import { type MirrorQueryOptions, useMirrorQuery } from './use-mirror-query.ts'

interface TitleRow {
  title: string
}
type Options = MirrorQueryOptions<TitleRow, TitleRow>

let page: Awaited<ReturnType<typeof openTestPage>>
beforeAll(async () => {
  page = await openTestPage()
})
afterAll(() => page.close())
// Recorded slices and requests go along with the rows, or a slice from one test would already
// count as arrived in the next.
beforeEach(() => page.engine.exec('DELETE FROM tasks; DELETE FROM _sync_coverage; DELETE FROM _sync_requests'))

/**
 * `unnest` turns the array parameter into one row for each title, so a single statement adds them
 * all.
 */
const add = (...titles: string[]) =>
  page.engine.query('INSERT INTO tasks (user_id, workspace_id, title) SELECT $1, $2, unnest($3::text[])', [
    page.userId,
    page.workspaceId,
    titles,
  ])
/**
 * Each call returns a new object with equal contents, which lets a test pass a query that was
 * built again.
 */
const read = (changes: Partial<Options> = {}): Options => ({
  sql: 'SELECT title FROM tasks WHERE user_id = $1 AND workspace_id = $2 ORDER BY title',
  params: [page.userId, page.workspaceId],
  ...changes,
})
const use = (options: Options) => page.use(useMirrorQuery<TitleRow>, options)
const titles = ({ result }: ReturnType<typeof use>) => result.data.map(({ title }) => title).join()
const untilShown = (view: ReturnType<typeof use>, expected: string) =>
  vi.waitFor(() => expect(titles(view)).toBe(expected))

test('a list follows every change, and a query that is built again is the same query', async () => {
  await add('a')
  const view = use(read())
  expect(view.result).toMatchObject({ data: [], isLoading: true })
  await untilShown(view, 'a')
  // Each subscription is registered under a random id, so the same ids before and after show that
  // the query was not registered anew.
  const subscriptions = [...getRegistry().subscriptions.keys()]
  view.show(read())
  await add('b')
  await untilShown(view, 'a,b')
  expect([...getRegistry().subscriptions.keys()]).toEqual(subscriptions)
  expect(view.result).toMatchObject({ isLoading: false, isAcquiring: false, error: null, windowOffset: null })
})

test('data stays the same array while a reading finds the same rows', async () => {
  await add('a', 'b')
  const view = use(read())
  await untilShown(view, 'a,b')
  const { data } = view.result
  await view.result.refetch()
  // `toBe` asks for the identical array; an equal copy would not do.
  expect(view.result.data).toBe(data)
})

/**
 * Shows a single row of the sorted list: with a, b and c, offset 1 gives b. The window's key names
 * the list that the page belongs to.
 */
const at = (offset: number, key = 'all') =>
  read({
    sql: `${read().sql} LIMIT 1 OFFSET $3`,
    params: [page.userId, page.workspaceId, offset],
    window: { key, offset },
  })

test('a page of a list stays until the next one is there; another list begins empty', async () => {
  await add('a', 'b', 'c')
  const view = use(at(0))
  await untilShown(view, 'a')
  view.show(at(1))
  // Page 1 is replaced at once, so its row b is expected in none of the results: the view goes
  // from a straight to c.
  view.show(at(2))
  await untilShown(view, 'c')
  const shown = view.results.map(({ data, windowOffset }) => `${data[0]?.title} at ${windowOffset}`)
  expect([...new Set(shown)]).toEqual(['undefined at null', 'a at 0', 'c at 2'])
  // Another key means another list, so the row of the old one must be gone in the very next
  // result.
  view.show(at(1, 'other'))
  expect(view.result).toMatchObject({ data: [], isLoading: true, windowOffset: null })
})

test('"nothing there" waits until the slices have arrived, and what they bring is shown', async () => {
  const acquisitions = [{ table: 'tasks', acquisition: { kind: 'current' } as const }]
  const view = use(read({ acquisitions }))
  const other = use(read({ acquisitions }))
  // Two views need the same slice, yet a single request is expected to serve both.
  await vi.waitFor(async () => expect((await page.engine.query('SELECT FROM _sync_requests')).rows).toHaveLength(1))
  expect(view.result).toMatchObject({ data: [], isLoading: true, isAcquiring: true })
  // The table is still empty here. Only with the slice recorded may the view stop loading and show
  // that there is nothing.
  await recordSlice(page.engine, page.workspaceId, 'tasks', { kind: 'current' })
  await vi.waitFor(() => expect(view.result).toMatchObject({ data: [], isLoading: false, isAcquiring: false }))
  await add('a')
  await Promise.all([untilShown(view, 'a'), untilShown(other, 'a')])
})

test('a slice that can not be had is an error, and so is a query that fails; what was there stays', async () => {
  await add('a')
  const acquisitions = [{ table: 'tasks', acquisition: { kind: 'current' } as const }]
  const view = use(read({ acquisitions }))
  await untilShown(view, 'a')
  // The request appears some time after the view has asked, so the update is repeated until it
  // hits exactly one row.
  await vi.waitFor(async () => {
    const { rows } = await page.engine.query("UPDATE _sync_requests SET error = 'offline' RETURNING 1")
    expect(rows).toHaveLength(1)
  })
  await vi.waitFor(() => expect(view.result.error?.message).toBe('offline'))
  expect(view.result).toMatchObject({ isLoading: false, isAcquiring: false })
  expect(titles(view)).toBe('a')

  // The window's key has the form that `queryKey` gives the first query. The broken query thus
  // counts as another page of the same list, and the row shown before is expected to stay.
  view.show(
    read({ sql: 'SELECT nothing FROM tasks', window: { key: JSON.stringify([read().sql, read().params]), offset: 1 } }),
  )
  await vi.waitFor(() => expect(view.result.error?.message).toContain('"nothing"'))
  expect(titles(view)).toBe('a')
})

test('a query whose acquisitions become empty is not acquiring', async () => {
  // With the slice recorded beforehand, the view can settle before its acquisitions are taken
  // away.
  await recordSlice(page.engine, page.workspaceId, 'tasks', { kind: 'current' })
  const view = use(read({ acquisitions: [{ table: 'tasks', acquisition: { kind: 'current' } }] }))
  await vi.waitFor(() => expect(view.result).toMatchObject({ isLoading: false, isAcquiring: false }))
  view.show(read())
  await vi.waitFor(() => expect(view.result).toMatchObject({ isLoading: false, isAcquiring: false }))
})

// The last one, since access that was revoked doesn't come back.
test('a lapse of the lease changes nothing in a view, which is up to date after it; a revocation empties it', async () => {
  await add('a')
  await recordSlice(page.engine, page.workspaceId, 'tasks', { kind: 'current' })
  const options = read({ acquisitions: [{ table: 'tasks', acquisition: { kind: 'current' } }] })
  const view = use(options)
  await vi.waitFor(() => expect(view.result.isAcquiring).toBe(false))
  // Loading results are expected up to this point, so only those that come later are examined
  // below.
  const { length } = view.results
  // Half a minute on the page's clock is enough for the lease to lapse, as the next line confirms.
  await page.time.advance(30_000)
  expect(page.db.admission.accessState).toBe('locked')
  view.show(options)
  await add('b')
  // The new row was written during the lapse, so the view still shows the old list and catches up
  // after the renewal.
  expect(titles(view)).toBe('a')
  page.renew()
  await untilShown(view, 'a,b')
  // Looks through each result since the lapse, not just the last, so even a brief loading state or
  // error fails the test.
  const disturbed = view.results
    .slice(length)
    .filter(({ isLoading, isAcquiring, error }) => isLoading || isAcquiring || error)
  expect(disturbed).toEqual([])

  page.db.admission.observeFailure('membership_revoked')
  // The options are the same as before, so the emptied result stems from the revocation and not
  // from another query.
  view.show(options)
  expect(view.result).toMatchObject({ data: [], isLoading: true })
})
