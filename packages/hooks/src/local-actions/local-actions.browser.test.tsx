/*
 * Tests the dispatch hooks from the view down to the rows and the outbox. One page with its
 * database is opened for all the tests, and `fetch` is a spy, so that error reports can be counted
 * without a server. Views that are given `Actions` can change data; the one without it shows what
 * happens when there is no provider.
 */
import { createLogger } from '@zenqo/local-db/engine/logging/logger.ts'
import { localDbName } from '@zenqo/local-db/mirror/local-db-name.ts'
import { openBroadcastBus } from '@zenqo/local-db/replication/broadcast-bus.ts'
import type { ReactNode } from 'react'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { useMirrorQuery } from '../live-read/use-mirror-query.ts'
import { openTestPage } from '../testing/open-test-page.tsx'
import { LocalActionsProvider } from './local-actions-provider.tsx'
import { useDispatchInboxSplitsSave } from './mail.ts'
import { useDispatchCreateContact, useDispatchNoteActions } from './people.ts'
import { useDispatchCompleteTask, useDispatchCreateTask } from './work.ts'

let page: Awaited<ReturnType<typeof openTestPage>>
const requests = vi.spyOn(window, 'fetch')
beforeAll(async () => {
  page = await openTestPage()
})
afterAll(() => page.close())
// The reset also forgets the calls of earlier tests, which the counts below rely on.
beforeEach(() => {
  requests.mockReset().mockResolvedValue(new Response())
})

const logger = createLogger({ destination: () => {} })
const Actions = ({ children }: { children: ReactNode }) => (
  <LocalActionsProvider logger={logger}>{children}</LocalActionsProvider>
)
const NOT_READY = { ok: false, code: 'NOT_READY', message: 'local db not ready' }

/** A view that can change what it shows. */
const useTasks = () => ({
  titles: useMirrorQuery<{ title: string; completed: boolean }>({ sql: 'SELECT title, completed FROM tasks' }).data,
  create: useDispatchCreateTask(),
  complete: useDispatchCompleteTask(),
})

test('what a screen changes shows in its list, and waits for the server', async () => {
  const view = page.use(useTasks, undefined, Actions)
  const created = await view.result.create({ title: 'Call Ann' })
  if (!created.ok) throw new Error(created.message)
  expect(await view.result.complete(created.data.id)).toEqual({ ok: true, data: { id: created.data.id } })
  // The list reads again after the change is saved, so the new row may come later than the result
  // of `complete`.
  await vi.waitFor(() => expect(view.result.titles).toEqual([{ title: 'Call Ann', completed: true }]))
  // The whole outbox is compared, in order: creation first, then completion. Any other entry in it
  // would fail the test.
  const { rows } = await page.db.query('SELECT op, payload FROM _outbox ORDER BY id')
  expect(rows).toEqual([
    { op: 'task.create', payload: { id: created.data.id, title: 'Call Ann' } },
    { op: 'task.complete', payload: { id: created.data.id } },
  ])
})

test('a change that is being saved when its view goes succeeds, and the leading window hears of it', async () => {
  // It has the same name as the provider's own bus, and so hears what that one sends.
  const bus = openBroadcastBus(localDbName(page.db.admission.admission.userId))
  const hear = vi.fn()
  bus.subscribe(hear)
  const view = page.use(useDispatchCreateTask, undefined, Actions)
  const creation = view.result({ title: 'Write to Ann' })
  // Ending the view aborts the provider's signal and closes its bus while the creation is still
  // pending.
  view.end()
  expect(await creation).toMatchObject({ ok: true })
  await vi.waitFor(() => expect(hear).toHaveBeenCalledWith({ kind: 'outbox-enqueued' }))
  bus.close()
})

test('a change that can not be made leaves nothing, and is reported once a minute', async () => {
  const view = page.use(useDispatchInboxSplitsSave, undefined, Actions)
  const split = { slug: 'other', category: 'other', kind: 'system', definition: null, name: 'x', position: 0 } as const
  const stale = { ...split, enabled: true, senderDomains: [], senderEmails: [], expectedRevision: 4 }
  const save = () => view.result({ contract: 2, splits: [stale] })
  // Early tries may get NOT_READY, which isn't reported, so trying again adds nothing to the
  // requests.
  await vi.waitFor(async () => expect(await save()).toMatchObject({ ok: false, code: 'CONFLICT' }))
  // This has the same action and code within the minute, so the list below still has one request.
  await save()
  expect(requests.mock.calls.map(([url, init]) => [url, init?.body])).toEqual([
    ['/api/telemetry/client-error', '{"action":"inbox.splits.save","error_code":"CONFLICT","platform":"mac"}'],
  ])
  // Without columns, each row found would come back as an empty object; an empty list means no
  // entry.
  expect((await page.db.query("SELECT FROM _outbox WHERE op = 'inbox.splits.save'")).rows).toEqual([])
})

test('without an open database nothing can be changed, not even by what a view has kept', async () => {
  const outside = page.use(useDispatchCreateContact, undefined)
  expect(await outside.result({ fullName: 'Ann' })).toEqual(NOT_READY)
  const view = page.use(useDispatchNoteActions, 'note', Actions)
  const kept = await vi.waitFor(async () => {
    expect(await view.result.pin(crypto.randomUUID())).toMatchObject({ ok: true })
    return view.result
  })
  view.end()
  // The kept function still has its descriptor, so this refusal comes from the descriptor itself
  // and not from a missing one.
  expect(await kept.pin(crypto.randomUUID())).toEqual(NOT_READY)
  expect(requests).not.toHaveBeenCalled()
})
