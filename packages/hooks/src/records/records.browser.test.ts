/*
 * Evaluates the record hooks in a browser page over a local database, with the test in the part of
 * the synchronisation. A hook leaves a request in `_sync_requests`; the test waits for it, stores
 * the rows or an error, and records the slice as read. The hooks learn of this asynchronously, so
 * most expectations are polled with `vi.waitFor`. Both tests share one page and its tables.
 */
import { recordSlice } from '@zenqo/local-db/replication/testing/record-slice.ts'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openTestPage } from '../testing/open-test-page.tsx'
import { useContactRecord } from './use-contact-record.ts'
import { useIdentityAcquisition } from './use-identity-acquisition.ts'
import { useIdentityDirectory } from './use-identity-directory.ts'

let page: Awaited<ReturnType<typeof openTestPage>>
beforeAll(async () => {
  page = await openTestPage()
})
afterAll(() => page.close())

const CONTACT = '66666666-6666-4666-8666-666666666666'
const COMPANY = '55555555-5555-4555-8555-555555555555'
/**
 * Reads the whole table, so each expectation also says that no other request is open.
 */
const readRequests = async () =>
  (await page.engine.query<{ slice: string }>("SELECT acquisition::jsonb ->> 'kind' AS slice FROM _sync_requests")).rows

test('a person who is not in the mirror yet arrives, and then their company', async () => {
  const view = page.use(useContactRecord, CONTACT)
  // Null alone could mean that there is no such person; `isLoading` says that the answer is still
  // to come.
  expect(view.result).toMatchObject({ data: null, isLoading: true })
  await vi.waitFor(async () => expect(await readRequests()).toEqual([{ slice: 'ids' }]))
  await page.engine.query(
    'INSERT INTO contacts (id, user_id, workspace_id, full_name, current_company_gid) VALUES ($1, $2, $3, $4, $5)',
    [CONTACT, page.userId, page.workspaceId, 'Ann', COMPANY],
  )
  await recordSlice(page.engine, page.workspaceId, 'contacts', { kind: 'ids', ids: [CONTACT] })
  await vi.waitFor(() => expect(view.result).toMatchObject({ data: { fullName: 'Ann' }, isLoading: false }))
  // The company's id is known only from the person's row, so this request can't come before the
  // person does. The one for the person has to be gone by now.
  await vi.waitFor(async () => expect(await readRequests()).toEqual([{ slice: 'related' }]))
  await page.engine.query(
    'INSERT INTO user_companies (user_id, workspace_id, global_company_id, website) VALUES ($1, $2, $3, $4)',
    [page.userId, page.workspaceId, COMPANY, 'acme.example'],
  )
  // No slice is recorded for the company here: its stored row alone has to bring the joined query
  // up to date.
  await vi.waitFor(() => expect(view.result.data?.currentCompanyWebsite).toBe('acme.example'))
})

test('a view waits for a directory, and can ask again for what failed', async () => {
  // The test before never recorded its company's slice, and a request left from it would spoil the
  // comparison of the whole table below.
  await page.engine.exec('DELETE FROM _sync_requests')
  const directory = page.use(useIdentityDirectory, 'contacts')
  await vi.waitFor(async () => expect(await readRequests()).toEqual([{ slice: 'page' }]))
  expect(directory.result.loading).toBe(true)
  await page.engine.exec("UPDATE _sync_requests SET error = 'offline'")
  await vi.waitFor(() => expect(directory.result).toMatchObject({ loading: false, error: { message: 'offline' } }))
  directory.result.retry()
  await vi.waitFor(() => expect(directory.result).toMatchObject({ loading: true, error: null }))
  await recordSlice(page.engine, page.workspaceId, 'contacts', { kind: 'page' })
  await vi.waitFor(() => expect(directory.result).toMatchObject({ loading: false, error: null }))
  // With nothing to acquire there is nothing to wait for, so this holds from the first evaluation
  // on.
  expect(page.use(() => useIdentityAcquisition('contacts', null), null).result.loading).toBe(false)
})
