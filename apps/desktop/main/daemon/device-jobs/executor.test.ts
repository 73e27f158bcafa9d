import type { DeviceJobOp } from '@zenqo/contracts/devices/device-jobs.ts'
import { err, ok } from '@zenqo/contracts/result.ts'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test, vi } from 'vitest'
import { bodyOf, type LinkedInHttpResponse, synthetic } from '../../linkedin/http-port.ts'
import type { IdentityReadFailure } from '../../linkedin/voyager/identity-failure.ts'
import { executeOnLinkedIn, type ExecutorDeps } from './executor.ts'

const OWNER = 'urn:li:fsd_profile:ACoAAowner'
const SIGNED_IN = ok({ fsdProfileUrn: OWNER, publicIdentifier: 'owner', memberId: '7', mailboxUrn: '' })
const SEARCH: DeviceJobOp = { seq: 1, op: 'search_people', query: { keywords: 'a' }, page: 1 }
const PROFILES: DeviceJobOp = { seq: 1, op: 'profiles', urns: [OWNER] }
const FIRST_LIST: DeviceJobOp = { seq: 1, op: 'message_conversations' }
const LATER_LIST: DeviceJobOp = { ...FIRST_LIST, cursor: 'c' }
const MESSAGES: DeviceJobOp = {
  seq: 1,
  op: 'message_page',
  conversationUrn: `urn:li:msg_conversation:(${OWNER},1)`,
  cursor: 'c',
}

const time = createFakeTime()
const json = (body: object): LinkedInHttpResponse => ({ status: 200, ok: true, ...bodyOf(JSON.stringify(body)) })
const messagePage = (metadata: object) =>
  json({ data: { messengerMessagesByConversation: { elements: [], metadata } } })

const execute = (op: DeviceJobOp, response: LinkedInHttpResponse, deps: Partial<ExecutorDeps> = {}) =>
  executeOnLinkedIn(op, {
    linkedin: { fetch: async () => response },
    member: { read: async () => SIGNED_IN, recheck: async () => SIGNED_IN },
    readCsrf: async () => 'csrf',
    challengeBlocked: async () => false,
    recordChallenge: async () => {},
    isPaused: async () => false,
    recordAnomaly: async () => {},
    time,
    ...deps,
  })

test.each([SEARCH, PROFILES, LATER_LIST, MESSAGES])(
  '$op is tried again when its request did not complete',
  async op => {
    expect(await execute(op, synthetic(0))).toEqual({ kind: 'transient', code: 'transport' })
    const linkedin = { fetch: () => Promise.reject(new Error('The feed did not load')) }
    expect(await execute(op, synthetic(0), { linkedin })).toMatchObject({ kind: 'transient' })
  },
)

test.each([
  [{ kind: 'unavailable', status: 0 }, { kind: 'held' }],
  [{ kind: 'unavailable', status: 502 }, { kind: 'held' }],
  [{ kind: 'rate-limited' }, { kind: 'held' }],
  [{ kind: 'unauthorized' }, { result: { outcome: 'signed_out' } }],
] as const)(
  'while the question who is signed in fails with %j, no op is run, and it ends as %j',
  async (error, outcome) => {
    const read = async () => err(error)
    const linkedin = { fetch: () => expect.unreachable() }
    for (const op of [FIRST_LIST, PROFILES]) {
      expect(await execute(op, json({}), { linkedin, member: { read, recheck: read } })).toMatchObject(outcome)
    }
  },
)

test('a 401 is reported as a sign-out only when the session has ended', async () => {
  expect(await execute(MESSAGES, synthetic(401))).toEqual({ kind: 'transient', code: 'unauthorized' })
  const recheckedAs = (failure: IdentityReadFailure) => ({
    member: { read: async () => SIGNED_IN, recheck: async () => err(failure) },
  })
  const ended = recheckedAs({ kind: 'unauthorized' })
  expect(await execute(MESSAGES, synthetic(401), ended)).toMatchObject({ result: { outcome: 'signed_out' } })
  const unknown = recheckedAs({ kind: 'unavailable', status: 0 })
  expect(await execute(MESSAGES, synthetic(401), unknown)).toMatchObject({ kind: 'held' })
})

test.each<[DeviceJobOp, LinkedInHttpResponse, string, string?]>([
  [SEARCH, synthetic(999), 'challenge'],
  [SEARCH, synthetic(500), 'failed', 'provider_error'],
  [PROFILES, synthetic(999), 'rate_limited'],
  [PROFILES, synthetic(403), 'rate_limited', 'forbidden'],
  [FIRST_LIST, synthetic(400), 'failed', 'unsupported_query'],
  [LATER_LIST, synthetic(400), 'unsupported_page'],
  [MESSAGES, synthetic(404), 'not_found'],
  [MESSAGES, json({ errors: [{}] }), 'failed', 'unsupported_query'],
  [MESSAGES, messagePage({ prevCursor: 'c', nextCursor: null }), 'failed', 'unsupported_query'],
  [MESSAGES, messagePage({ nextCursor: null }), 'failed', 'unsupported_query'],
  [MESSAGES, messagePage({ prevCursor: null, nextCursor: null }), 'ok'],
  [{ seq: 1, op: 'shared_connections', anchorUrn: 'ACoAAbare', page: 1 }, json({}), 'failed', 'unsupported_op'],
])('case %#: the outcome is $2 with the code $3', async (op, response, outcome, code) => {
  expect(await execute(op, response)).toMatchObject({ result: { outcome, ...(code && { code }) } })
})

test.each<DeviceJobOp>([SEARCH, PROFILES, MESSAGES, { seq: 1, op: 'profile_by_vanity', vanity: 'ida' }])(
  'a bot check that $op meets is recorded as a challenge',
  async op => {
    const recordChallenge = vi.fn(async () => {})
    const outcome = await execute(op, { status: 403, ok: false, ...bodyOf('cf-chl-widget') }, { recordChallenge })
    expect(outcome).toMatchObject({ receipt: { classification: 'challenge' }, result: { outcome: 'challenge' } })
    expect(recordChallenge).toHaveBeenCalledOnce()
  },
)
