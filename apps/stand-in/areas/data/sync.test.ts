import { admissionHeaders } from '@zenqo/local-db/engine/admission/admission.ts'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ServerDatabase } from '../../database/server-database.ts'
import { type ProductServer, startProductServer } from '../../product-server.ts'
import { account } from '../../testing/stoppable-server.ts'

const OTHER = '00000000-0000-4000-8000-000000000009'

let server: ProductServer
let database: ServerDatabase
beforeAll(async () => {
  server = await startProductServer({ accountOf: request => (request.headers.get('authorization') ? account : null) })
  database = server.database
})
afterAll(() => server.stop())

async function post({ path = '/api/sync/task.create', title = 'Refused', headers = {}, body = {} }) {
  const usual = { authorization: 'yes', 'accept-schema-version': '3', 'x-idempotency-key': crypto.randomUUID() }
  const response = await fetch(
    new Request(server.origin + path, {
      method: 'POST',
      headers: { ...admissionHeaders(account), ...usual, ...headers },
      body: JSON.stringify({ payload: { title }, workspaceId: account.workspaceId, ...body }),
    }),
  )
  return { status: response.status, ...(await response.json()) }
}
const countTasks = async (title: string) =>
  (await database.read(reader => reader.query('SELECT FROM tasks WHERE title = $1', [title]))).rows.length

test('a key has one effect and one answer, however often it comes', async () => {
  const change = { title: 'Once', headers: { 'x-idempotency-key': 'key' } }
  const [first, second] = await Promise.all([post(change), post(change)])
  expect(first).toEqual({ status: 200, data: { id: expect.any(String) } })
  expect(second).toEqual(first)
  expect(await countTasks('Once')).toBe(1)
})

test.each([
  [401, 'AUTH_REQUIRED', { headers: { authorization: '' } }],
  [403, 'AUTH_FORBIDDEN', { body: { workspaceId: OTHER } }],
  [403, 'admission_changed', { headers: { 'x-zenqo-expected-user-id': OTHER } }],
  [403, 'admission_changed', { headers: { 'x-zenqo-expected-workspace-id': OTHER } }],
  [403, 'admission_changed', { headers: { 'x-zenqo-expected-session-id': OTHER } }],
  [404, 'NOT_FOUND', { path: '/api/sync/task.vanish' }],
  [409, 'CONFLICT', { body: { payload: { title: 'Refused', unifiedContactId: OTHER } } }],
  [422, 'VALIDATION', { title: '' }],
  [426, 'SCHEMA_UPGRADE_REQUIRED', { headers: { 'accept-schema-version': '2' } }],
])('%i %s: %j', async (status, code, change) => {
  expect(await post(change)).toMatchObject({ status, code })
  expect(await countTasks('Refused')).toBe(0)
})

test('nothing is undone for a client that expects another account', async () => {
  const undo = { path: `/api/chat/actions/receipts/${OTHER}/undo`, body: { scope: 'all' } }
  expect(await post(undo)).toMatchObject({ status: 404 })
  expect(await post({ ...undo, headers: { 'x-zenqo-expected-user-id': OTHER } })).toMatchObject({ status: 409 })
})
