import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
import { AdmissionFence } from '../../engine/admission/admission-fence.ts'
import { sampleAdmission } from '../../engine/testing/sample-admission.ts'
import type { AdmittedDb } from '../../replication/admitted-db.ts'
import { makeOp, type OutboxOp } from '../queue/outbox-op.ts'
import { createOutboxSender } from './outbox-sender.ts'

const id = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`
const admission = sampleAdmission()
const { userId, workspaceId, sessionId } = admission

/** Sends a change to a server that answers as the test says. */
function send(change: Partial<OutboxOp>, answer: (number: number, init: RequestInit) => Response | Promise<Response>) {
  const time = createFakeTime()
  const fence = new AdmissionFence(admission, () => {}, createFakeTime())
  const op = { ...makeOp({ op: 'task.complete', payload: { id: id(1) }, workspaceId }), ...change }
  const requests: Request[] = []
  const sender = createOutboxSender({
    db: { admission: fence } as AdmittedDb,
    origin: 'http://server',
    request: async (url, init) => answer(requests.push(new Request(url, init)), init),
    sendFeedback: async () => ({ kind: 'success' }),
    time,
  })
  return { op, requests, time, fence, outcome: sender(op, new AbortController().signal) }
}
const accept = () => Response.json({ data: {} })

test('a post names the change, and the account that it belongs to', async () => {
  const { op, requests, outcome } = send({}, accept)
  expect(await outcome).toMatchObject({ kind: 'success' })
  expect(requests[0]?.url).toBe('http://server/api/sync/task.complete')
  expect(Object.fromEntries(requests[0]!.headers)).toMatchObject({
    'accept-schema-version': '3',
    'x-correlation-id': op.id,
    'x-idempotency-key': op.idempotencyKey,
    'x-zenqo-expected-user-id': userId,
    'x-zenqo-expected-workspace-id': workspaceId,
    'x-zenqo-expected-session-id': sessionId,
  })
  expect(await requests[0]?.json()).toEqual({ payload: op.payload, workspaceId })
})

test.each([
  ["another workspace's change", { workspaceId: id(9) }, { kind: 'transient' }],
  ['a change of a group that nobody understands', { op: 'group.update', payload: {} }, { park: true }],
])('%s is not sent', async (_name, change, expected) => {
  const { requests, outcome } = send(change, accept)
  expect(await outcome).toMatchObject(expected)
  expect(requests).toEqual([])
})

test.each([
  [409, 'admission_changed'],
  [400, 'invalid_admission'],
  [410, 'membership_revoked'],
  [404, 'session_rejected'],
])('%i %s speaks of the access, and drops no change', async (status, code) => {
  const { outcome } = send({}, number =>
    number === 2 ? Response.json(admission) : Response.json({ code }, { status }),
  )
  expect(await outcome).toMatchObject({ kind: 'transient' })
})

test.each([
  ['a web page', '<h1>Maintenance</h1>', 'transient'],
  ['an empty body', '', 'success'],
])('a 200 with %s', async (_name, body, kind) => {
  const { outcome } = send({}, () => new Response(body, { headers: { 'content-type': 'text/html; charset=utf-8' } }))
  expect(await outcome).toMatchObject({ kind })
})

test('an answer counts for nothing when the account was left meanwhile', async () => {
  const { fence, outcome } = send({}, () => Response.json({}, { status: 404 }))
  fence.close()
  expect(await outcome).toMatchObject({ kind: 'transient' })
})

test.each([
  ['', 30_000],
  ['é'.repeat(250_000), 40_000],
])('a post without an answer ends, a large one later (%#)', async (payload, limitMs) => {
  const { time, requests, outcome } = send(
    { payload },
    (_, { signal }) => new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason))),
  )
  await time.advance(limitMs)
  expect(requests[0]?.signal.aborted).toBe(false)
  await time.advance(10)
  expect(await outcome).toEqual({ kind: 'transient', message: 'The server took too long to answer' })
})

const [wanted, other, third] = [id(1), id(2), id(3)]
const create = { op: 'group.create', payload: { id: wanted, name: 'Crew' } }
const owner = { user_id: userId, workspace_id: workspaceId }
const at = '2026-01-05T09:00:00Z'
const look = { name: 'Crew', color: null, icon: null, type: 'manual', smart_rules: null, sort_order: 0 }
const group = (id: string, changes = {}) => ({
  id,
  row: { id, ...owner, ...look, version: 1, created_at: at, updated_at: at, ...changes },
  members: [],
})
const none = { id: wanted, row: null, members: [] }
const recovery = (changes: object) => ({
  kind: 'group_recovery_v1',
  userId,
  workspaceId,
  command: create,
  groups: [group(wanted)],
  members: [],
  ...changes,
})
const made = (changes = {}, id = wanted) => Response.json({ data: { id, recovery: recovery(changes) } })
const resolved = (id: string) => made({ resolvedGroupId: id, groups: [none, group(id)] }, id)
const refused = (data?: object) => Response.json({ code: 'CONFLICT', message: 'No', data }, { status: 409 })

test.each<[string, answers: Response[], kind: string]>([
  ['made as it was asked for', [made()], 'success'],
  ['the same other group twice', [resolved(other), resolved(other)], 'success'],
  ['one other group, and then another', [resolved(other), resolved(third)], 'transient'],
  [
    'another group, without a word of the first',
    [made({ resolvedGroupId: other, groups: [group(other)] }, other)],
    'transient',
  ],
  ['an id that the rows do not bear out', [made({}, other)], 'transient'],
  ["somebody else's group", [made({ groups: [group(wanted, { user_id: other })] })], 'transient'],
  ['the answer to another change', [made({ command: { ...create, payload: { id: wanted, name: 'X' } } })], 'transient'],
  ['made, but not confirmed', [made({ conflictCode: 'group_receipt_unconfirmed' })], 'transient'],
  ['made, without a word of how', [new Response(null, { status: 204 })], 'transient'],
  ['refused, with what there is', [refused(recovery({ groups: [none] }))], 'rejected'],
  ['refused, without', [refused()], 'transient'],
  [
    'refused, and yet replaced',
    [refused(recovery({ resolvedGroupId: other, groups: [none, group(other)] }))],
    'transient',
  ],
])('a new group: %s', async (_name, answers, kind) => {
  const { requests, outcome } = send(create, number => answers[number - 1]!)
  expect(await outcome).toMatchObject({ kind })
  expect(requests).toHaveLength(answers.length)
})
