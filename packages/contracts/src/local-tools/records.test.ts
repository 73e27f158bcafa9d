/*
 * Exercises the rules that go beyond plain field types: the form of ids and times, the flags of a
 * start, unique capabilities, the advance of a mission and the end of a stream. The fixtures build
 * on one another, from `mission` to `invocation` to `handle`, so a change to one reaches the tests
 * that spread it.
 */
import { expect, test } from 'vitest'
import { hostCapabilitySessionRequestSchema } from './attestation.ts'
import { startLocalToolResponseSchema } from './invocation-steps.ts'
import { isLocalToolRequestHandle } from './page-checks.ts'
import { isLocalToolPageChatContinuationResult, isLocalToolPageFailureRecoveryResult } from './page-events.ts'

/**
 * Contains letters so that the upper-case row really differs from it.
 */
const ID = 'abcdef00-0000-4000-8000-000000000001'
const mission = { protocolVersion: 'zenqo.local-tool.v2', missionId: ID }
const invocation = { ...mission, invocationId: ID, expectedMissionVersion: 1 }
const handle = { ...invocation, capability: 'linkedin.get_profile', expiresAt: '2026-01-05T09:00:00+01:00' }
const continuationAt = (expectedMissionVersion: number) => ({
  continuation: { ...mission, expectedMissionVersion },
  providerBindingProof: null,
})

// Replacing the first "-4" turns the version digit of the UUID into 0, outside the accepted 1 to
// 5. The time in the fourth row is refused for its lack of an offset.
test.each([
  [{ missionId: ID.toUpperCase() }, true],
  [{ extra: 1 }, false],
  [{ missionId: ID.replace('-4', '-0') }, false],
  [{ expiresAt: '2026-01-05T09:00:00' }, false],
  [{ protocolVersion: 'zenqo.local-tool.v1' }, false],
])('a handle with %j is accepted: %s', (change, isValid) => {
  expect(isLocalToolRequestHandle({ ...handle, ...change })).toBe(isValid)
})

test.each([
  ['provider_started', false, true, true],
  ['provider_started', true, true, false],
  ['provider_started', false, false, false],
  ['completed', false, false, true],
])(
  'a start in state %s, replayed %s, authorizing %s is valid: %s',
  (state, replayed, providerReadAuthorized, isValid) => {
    // Spreads `mission`, not `invocation`, because the strict response would refuse
    // `expectedMissionVersion` and the valid rows would fail.
    const response = { ...mission, invocationId: ID, missionVersion: 2, state, replayed, providerReadAuthorized }
    expect(startLocalToolResponseSchema.safeParse(response).success).toBe(isValid)
  },
)

test('an attestation that repeats a capability is refused for that alone', () => {
  const result = hostCapabilitySessionRequestSchema.safeParse({
    ...mission,
    platform: 'mac_daemon',
    linkedinSessionId: 'a'.repeat(16),
    linkedinMemberId: 'member',
    engineVersion: 'v4',
    capabilities: [handle.capability, handle.capability],
    observedAt: handle.expiresAt,
  })
  // The array must match in length too, so a second issue from another field would fail the test.
  expect(result.error?.issues).toMatchObject([{ path: ['capabilities'], message: 'capabilities must be unique' }])
})

test('a recovery must advance the mission, and a continuation must end with its marker', () => {
  // Expects version 1 through `invocation`, so a continuation at 1 is refused and one at 2
  // accepted.
  const failure = { ...invocation, code: 'expired' }
  expect([1, 2].map(at => isLocalToolPageFailureRecoveryResult({ continuation: continuationAt(at), failure }))).toEqual(
    [false, true],
  )
  const result = { contentType: 'text/event-stream', conversationId: null, request: continuationAt(2), status: 200 }
  // The first body has the marker but lacks the blank line that closes the event.
  const bodies = ['data: [DONE]\n', 'data: [DONE]\n\n']
  expect(bodies.map(body => isLocalToolPageChatContinuationResult({ ...result, body }))).toEqual([false, true])
})
