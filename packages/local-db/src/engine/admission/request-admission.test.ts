/*
 * Drives the admission requests against a scripted server and checks the headers sent, the error
 * codes raised and the state in which the fence ends. The first half asks for a lease alone; the
 * second sends data requests, which may renew the lease in between and then ask again. The answers
 * are consumed in order, so each list also fixes how many requests are expected.
 */
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
import { sampleAdmission } from '../testing/sample-admission.ts'
import { AdmissionFence } from './admission-fence.ts'
import { requestStartOf } from './admission.ts'
import { requestAdmission } from './request-admission.ts'
import { requestWithAdmission } from './request-with-admission.ts'

const json = (status: number, body: unknown) => Response.json(body, { status })
const origin = 'app://zenqo'
const scope = sampleAdmission()

/** Returns these responses one after another, and records the requests. */
function createServer(...answers: (Response | Error)[]) {
  // Headers are recorded through `Headers`, which lowercases their names, so the expectations are
  // written in lowercase.
  const requests: { url: string; headers: Record<string, string> }[] = []
  const request = async (url: string, init: RequestInit) => {
    requests.push({ url, headers: Object.fromEntries(new Headers(init.headers)) })
    const answer = answers.shift()
    // A scripted Error stands for a failed connection. Running out of answers throws too, so a
    // surplus request cannot go unnoticed.
    if (!(answer instanceof Response)) throw answer ?? new Error('Nothing more was expected')
    return answer
  }
  return { requests, request }
}

test('the first request names the scope, a renewal also the session', async () => {
  const time = createFakeTime()
  // Moves the clock off zero, so that the remembered start of 5 cannot be mistaken for a default.
  await time.advance(5)
  // The unknown field `extra` must be gone from the result, which is compared with the bare scope.
  const { requests, request } = createServer(json(200, { ...scope, extra: 1 }), json(200, scope))
  const admission = await requestAdmission({ scope, origin, request, time })
  await requestAdmission({ scope, origin, request, time }, admission)
  expect([admission, requestStartOf(admission)]).toEqual([scope, 5])
  const headers = {
    'x-zenqo-data-schema': '3',
    'x-zenqo-expected-user-id': scope.userId,
    'x-zenqo-expected-workspace-id': scope.workspaceId,
  }
  expect(requests).toEqual([
    { url: 'app://zenqo/api/data/session', headers },
    { url: 'app://zenqo/api/data/session', headers: { ...headers, 'x-zenqo-expected-session-id': 'session-1' } },
  ])
})

// A code is believed only under a refusal status: 'membership_revoked' with a 500 counts as
// unavailable. Epoch 4 fails the schema, whereas the user id in place of the workspace id is a
// valid UUID and fails only the comparison with the scope.
test.each([
  ['a revoked member', json(403, { code: 'membership_revoked' }), 'membership_revoked'],
  ['an unknown code', json(401, { code: 'odd' }), 'context_unavailable'],
  ['a refusal without JSON', new Response('no', { status: 401 }), 'context_unavailable'],
  ['a code under another status', json(500, { code: 'membership_revoked' }), 'context_unavailable'],
  ['no connection', new Error('offline'), 'context_unavailable'],
  ['a malformed record', json(200, { ...scope, schemaEpoch: 4 }), 'admission_invalid'],
  ['another workspace', json(200, { ...scope, workspaceId: scope.userId }), 'admission_changed'],
])('%s', async (_what, answer, code) => {
  await expect(requestAdmission({ scope, origin, ...createServer(answer) })).rejects.toMatchObject({
    name: 'AdmissionRequestError',
    code,
  })
})

/**
 * Settles only by the abort signal, so the test hangs if the request is sent without one.
 */
const neverAnswer = (_url: string, { signal }: RequestInit) =>
  new Promise<never>((_resolve, reject) => signal?.addEventListener('abort', () => reject(signal.reason)))

test('a server that does not answer is given up after 10 s', async () => {
  const time = createFakeTime()
  const asked = requestAdmission({ scope, origin, request: neverAnswer, time })
  // The rejection is awaited alongside the clock, so it already has a handler when the time-out
  // strikes.
  await Promise.all([time.advance(10_000), expect(asked).rejects.toMatchObject({ code: 'context_unavailable' })])
  // No timer may be left behind once the request has been given up.
  expect(time.waiting).toBe(0)
})

const expired = () => json(401, { code: 'admission_expired' })

// Where there are three answers, they serve the data request, the renewal and the repeated data
// request. A second 'admission_expired' is returned as a plain 401 and leaves the fence active.
// The 404 shows that a code under an unrelated status does not retire it.
test.each([
  ['renews a lapsed lease and asks once more', [expired(), json(200, scope), json(200, 'rows')], 200, 'active'],
  ['asks no third time', [expired(), json(200, scope), expired()], 401, 'active'],
  ['takes a refusal as it is', [json(403, { code: 'membership_revoked' })], 403, 'revoked'],
  ['leaves other answers alone', [json(404, { code: 'membership_revoked' })], 404, 'active'],
])('a data request %s', async (_what, answers, status, state) => {
  const { requests, request } = createServer(...answers)
  const fence = new AdmissionFence(scope, () => {})
  const { response } = await requestWithAdmission({ fence, origin, request }, '/rows', { headers: { accept: 'x' } })
  expect([response.status, fence.accessState, requests.length]).toEqual([status, state, answers.length])
  // The last request is the data request in each case, so the caller's own header must have
  // survived the repeat.
  expect(requests.at(-1)?.headers).toMatchObject({ accept: 'x', 'x-zenqo-expected-session-id': 'session-1' })
  fence.close()
})

test('a data request fails with the refusal of its renewal', async () => {
  const fence = new AdmissionFence(scope, () => {})
  // The second answer goes to the renewal, so its code is the one that the caller sees, not
  // 'admission_expired'.
  const { request } = createServer(expired(), json(401, { code: 'session_rejected' }))
  await expect(requestWithAdmission({ fence, origin, request }, '/rows')).rejects.toMatchObject({
    code: 'session_rejected',
  })
  expect(fence.accessState).toBe('replaced')
})
