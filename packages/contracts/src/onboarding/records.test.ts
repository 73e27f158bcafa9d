/*
 * Checks which forms the onboarding records accept and which defaults they fill in.
 */
import { expect, test } from 'vitest'
import { OnboardingBootstrap } from './bootstrap.ts'
import { CaptureArmRequest } from './capture.ts'
import { McpConnectionRequest } from './mcp-connection.ts'
import { NativeOauthTicketRequest } from './native-oauth.ts'

const ID = '6f1f64a4-3c58-4e0f-9c1e-2a4b9d3a7c11'
/**
 * Omits `linkedinReady`, as `fresh` omits `receiptArmed`, so that the last test can see the
 * defaults.
 */
const progress = { emailConnected: true, linkedinConsented: false, linkedinExpected: false }
const fresh = { version: 1, state: 'fresh', step: null, progress, capture: { hosts: [] }, attempt: null }
const { capture: _, ...withoutCapture } = fresh

// Each row gives a schema, a value and whether it should parse. The long address has 18 characters
// before its 2048 letters, so its 2066 exceed the limit of 2048. The last two rows cross the
// states: `fresh` needs a null step, and `resume` needs a real one.
test.each([
  [NativeOauthTicketRequest, { provider: 'slack' }, true],
  [NativeOauthTicketRequest, { provider: 'mcp', connectionId: ID }, true],
  [NativeOauthTicketRequest, { provider: 'mcp' }, false],
  [NativeOauthTicketRequest, { provider: 'slack', connectionId: ID }, false],
  [McpConnectionRequest, { serverUrl: 'https://a.example', connectionId: ID }, false],
  [McpConnectionRequest, { serverUrl: `https://a.example/${'x'.repeat(2048)}` }, false],
  [CaptureArmRequest, {}, true],
  [CaptureArmRequest, { claimSeq: 0 }, false],
  [OnboardingBootstrap, fresh, true],
  [OnboardingBootstrap, withoutCapture, false],
  [OnboardingBootstrap, { ...fresh, step: 'preview' }, false],
  [OnboardingBootstrap, { ...fresh, state: 'resume' }, false],
])('a record takes its own forms alone (case %#)', (schema, value, fits) => {
  expect(schema.safeParse(value).success).toBe(fits)
})

// Both missing flags become `false`, so nothing counts as ready or armed until the server says so.
test('what an older server leaves out gets its careful value', () => {
  expect(OnboardingBootstrap.parse(fresh)).toMatchObject({
    capture: { receiptArmed: false },
    progress: { linkedinReady: false },
  })
})
