/*
 * Runs whole turns through `streamTurn` with a stubbed fetch, a test bridge in place of the host,
 * and fake time. Fetch answers the post of the turn, while the bridge answers the local read and
 * its continuation, so a test steers each side by itself. `start` collects the updates and returns
 * a promise of how the turn ended. The last test calls `settleTurnOnServer` directly, with the
 * same kind of stub.
 */
import type { ChatTurnRequest } from '@zenqo/contracts/chat/turn-request.ts'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { afterEach, expect, test, vi } from 'vitest'
import {
  createTestBridge,
  DONE,
  events,
  HANDLE,
  noConnection,
  POINTER,
  textEvents,
  uuidOf,
} from '../testing/fixtures.ts'
import type { AgentChatTurn } from '../turns.ts'
import './read-snapshots.ts'
import { settleTurnOnServer } from './settle-turn.ts'
import { streamTurn } from './stream-turn.ts'

afterEach(() => void vi.unstubAllGlobals())

const step = (id: string, fields: object) => ({ type: 'data-work-step', id, data: { id, label: id, ...fields } })
const localRead = (handle = HANDLE) => events({ type: 'data-local-tool-request', data: handle }) + DONE
/**
 * Builds a new response for each call, because a response body can be read just once.
 */
const pause = () => new Response(localRead())
const accepted = (retryAfter: string) => new Response(null, { status: 202, headers: { 'Retry-After': retryAfter } })

/**
 * `ending` resolves with the outcome of `onDone`, or with a plain object made from the failure,
 * its details spread beside reason and message. Tests can therefore match both with one
 * expectation, and a failed turn does not reject.
 */
function start(answer: () => Response, bridge = createTestBridge()) {
  const time = createFakeTime()
  const controller = new AbortController()
  const fetch = vi.fn(async () => answer())
  vi.stubGlobal('fetch', fetch)
  const updates: AgentChatTurn[] = []
  const ending = new Promise(resolve => {
    void streamTurn({
      host: { bridge, time },
      signal: controller.signal,
      body: { turnId: uuidOf(1) } as ChatTurnRequest,
      onConversationId() {},
      onAccepted() {},
      onProviderBindingProof() {},
      onAssistantUpdate: turn => void updates.push(turn),
      onLocalToolRequest: () => true,
      onTerminalAccepted: () => true,
      onDone: resolve,
      onError: ({ reason, message, details }) => resolve({ reason, message, ...details }),
    })
  })
  return { time, controller, fetch, updates, ending }
}

// The last snapshot and the final turn carry the same text; the final one is sent again with
// `streaming` false, after the terminal marker has been read.
test('the answer grows word by word, and ends as a final turn', async () => {
  const words = ['One', ' two'].map(delta => ({ type: 'text-delta', id: 't', delta }))
  const stream = events({ type: 'start', messageId: 'm' }, { type: 'text-start', id: 't' }, ...words) + DONE
  const { ending, updates } = start(() => new Response(stream))
  expect(await ending).toBe('completed')
  expect(updates.slice(-3).map(({ id, text, streaming }) => [id, text, streaming])).toEqual([
    ['m', 'One', true],
    ['m', 'One two', true],
    ['m', 'One two', false],
  ])
})

const refusal = (status: number, body: object) => () => Response.json(body, { status })

// The cut stream lacks `DONE`, so the parser throws, and an error that is not a `TurnFailure` is
// reported as a transport failure. A `userMessage` of blanks counts as none. The expected message
// `status 401: CONFLICT` is the status followed by those of code, reason and message that are
// strings.
test.each([
  ['a cut stream', () => new Response(textEvents('Half')), { reason: 'failed', transport: true }],
  ['an error chunk', () => new Response(events({ type: 'error', errorText: 'x' }) + DONE), { message: 'x' }],
  ['no connection', noConnection, { message: 'Network error.', transport: true }],
  [
    'a daily limit',
    refusal(429, { message: 'Daily cap', userMessage: ' ' }),
    { reason: 'daily_limit', shown: undefined },
  ],
  ['a known conflict', refusal(409, { message: 'the chat turn was stopped' }), { reason: 'stopped', refusedWith: 409 }],
  ['a named reason', refusal(500, { reason: 'busy', userMessage: 'Wait' }), { reason: 'busy', shown: 'Wait' }],
  ['a sign-out', refusal(401, { code: 'CONFLICT' }), { reason: 'signed_out', message: 'status 401: CONFLICT' }],
])('%s ends the turn with an error', async (_, answer, failure) => {
  expect(await start(answer).ending).toMatchObject(failure)
})

// One millisecond before the delay there is still one post; at the delay comes the second. The
// abort then ends the turn as `aborted`, not as an error.
test.each([
  ['0', 25],
  ['60', 5000],
  ['Mon, 05 Jan 2026', 1000],
])('a 202 with Retry-After %s is posted again after %i ms, until the turn is aborted', async (header, delayMs) => {
  const { time, fetch, controller, ending } = start(() => accepted(header))
  await time.advance(delayMs - 1)
  expect(fetch).toHaveBeenCalledTimes(1)
  await time.advance(1)
  controller.abort()
  expect(await ending).toBe('aborted')
  expect(fetch).toHaveBeenCalledTimes(2)
})

// 370 posts have 369 waits between them, 369 × 25 = 9225 ms, so 10 seconds are enough. The last
// 202 throws without another wait.
test('the 370th 202 times the turn out', async () => {
  const { time, fetch, ending } = start(() => accepted('0'))
  await time.advance(10_000)
  expect(await ending).toMatchObject({ reason: 'timed_out' })
  expect(fetch).toHaveBeenCalledTimes(370)
})

// The step `open` is still active at the pause and is dropped, as is the text, while `plan` stays
// and a step for the read is added. The snapshots of the continuation are held back, so the last
// two updates are the pause and the final turn.
test('a local read keeps the finished steps, and its continuation shows only once verified', async () => {
  const before = events(step('plan', { kind: 'plan' }), step('open', { state: 'active' })) + textEvents('Let me look')
  const { ending, updates } = start(() => new Response(before + localRead()))
  expect(await ending).toBe('completed')
  const workSteps = [{ id: 'plan' }, { id: HANDLE.invocationId, label: 'Searching LinkedIn' }]
  expect(updates.slice(-2)).toMatchObject([
    { text: '', workSteps, streaming: true },
    { text: 'Found', workSteps, streaming: false },
  ])
})

// The first check of the binding passes and the later ones report a mismatch, as if the account
// was switched during the turn.
test('nothing of a read is shown after the LinkedIn account changed', async () => {
  const bridge = createTestBridge()
  bridge.verifyLocalToolProviderBinding
    .mockResolvedValueOnce({ ok: true, current: true })
    .mockResolvedValue({ ok: false, current: false, code: 'binding_mismatch' })
  const { ending, updates } = start(pause, bridge)
  expect(await ending).toMatchObject({ reason: 'linkedin_account_changed' })
  expect(updates.map(turn => turn.text)).not.toContain('Found')
})

// The promise never settles, so only the passing of time can end a delivery. The advance is 376
// seconds in all.
test('a host that never answers gets three deliveries', async () => {
  const bridge = createTestBridge()
  bridge.executeLocalTool.mockReturnValue(new Promise(() => {}))
  const { time, ending } = start(pause, bridge)
  await time.advance(3 * 125_000 + 1000)
  expect(await ending).toMatchObject({ reason: 'device_unreachable' })
  expect(bridge.executeLocalTool).toHaveBeenCalledTimes(3)
})

// `POINTER` belongs to the mission of `HANDLE`, and this continuation does not. After the second
// bad delivery the read is closed through `recoverLocalToolFailure`, whose own pointer is the one
// that gets continued.
test('a pointer into another mission is delivered again, then closed as a protocol error', async () => {
  const bridge = createTestBridge()
  const continuation = { ...POINTER, missionId: uuidOf(5) }
  bridge.executeLocalTool.mockResolvedValue({ ok: true, continuation, providerBindingProof: null })
  expect(await start(pause, bridge).ending).toBe('completed')
  expect(bridge.executeLocalTool).toHaveBeenCalledTimes(2)
  expect(bridge.recoverLocalToolFailure.mock.calls).toMatchObject([[{ code: 'protocol_error' }]])
  expect(bridge.continueLocalTool.mock.calls).toEqual([[POINTER]])
})

// The 45 queued answers are used up first; the next call falls back to the bridge's usual "Found",
// which completes the turn.
test('a server that is away for a while does not end the turn', async () => {
  const bridge = createTestBridge()
  const unavailable = { status: 503, body: '{"error":"host_unavailable"}', conversationId: null }
  for (let poll = 0; poll < 45; poll++) bridge.continueLocalTool.mockResolvedValueOnce(unavailable)
  const { time, ending } = start(pause, bridge)
  await time.advance(45_000)
  expect(await ending).toBe('completed')
})

// A bare 409 means that the turn was claimed elsewhere, but a 409 that names an error ends as a
// failure. Likewise a 503 with `storage_error` fails, while `host_unavailable` in the test above
// is waited out. The 202 comes first in each case, to show that the next request waits a full
// second.
test.each([
  [409, '{}', 'claimed_elsewhere'],
  [409, '{"error":"credential_changed"}', { message: 'status 412: failed: credential_changed' }],
  [409, '{"error":"provider_binding_changed"}', { reason: 'linkedin_account_changed' }],
  [503, '{"error":"storage_error"}', { reason: 'failed' }],
  [204, '', { message: expect.stringContaining('invalid continuation stream') }],
  [200, localRead({ ...HANDLE, missionId: uuidOf(5) }), { message: expect.stringContaining('changed missions') }],
])('a continuation answered %i, after a 202 and a second of waiting, ends the turn', async (status, body, expected) => {
  const bridge = createTestBridge()
  bridge.continueLocalTool
    .mockResolvedValueOnce({ status: 202, body: '', conversationId: null })
    .mockResolvedValue({ status, body, conversationId: null })
  const { time, ending } = start(pause, bridge)
  await time.advance(999)
  expect(bridge.continueLocalTool).toHaveBeenCalledTimes(1)
  await time.advance(1)
  // The ending is wrapped in an object because `toMatchObject` does not take the plain string
  // `claimed_elsewhere`.
  expect({ ending: await ending }).toMatchObject({ ending: expected })
})

// A 404 is posted three times, after 0, 500 and 1500 ms, and ends unsettled. The 200 ends that
// first round at once, then four more posts follow after 1, 2, 4 and 8 seconds: five posts in 15
// seconds. The last answer is ok, so the result is true although the device still had the read.
test.each([
  ['stopped', refusal(404, {}), 3, false],
  ['device_unreachable', refusal(200, { settled: 'device_took_read' }), 5, true],
] as const)('settling as %s gives up after a bounded number of posts', async (reason, answer, posts, isSettled) => {
  const time = createFakeTime()
  vi.stubGlobal(
    'fetch',
    vi.fn(async () => answer()),
  )
  const settling = settleTurnOnServer({ conversationId: null, turnId: uuidOf(1), phase: 'answering' }, reason, time)
  await time.advance(15_000)
  expect(await settling).toBe(isSettled)
  expect(fetch).toHaveBeenCalledTimes(posts)
})
