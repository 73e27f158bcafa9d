import type { DeviceCredentialState } from '@zenqo/contracts/desktop/device-credential.ts'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { beforeEach, expect, test } from 'vitest'
import { createCredentialRepairFlow, NATIVE_AUTH_ATTEMPT_TTL_MS } from './credential-repair-flow.ts'
import type { RepairResult } from './repair-credential.ts'

const present: DeviceCredentialState = { kind: 'present', userId: 'mara', deviceId: 'd1' }

/** What happened outside, in its order. */
let events: string[]
let user: string | null
let credential: DeviceCredentialState
let mint: RepairResult
let repair: RepairResult
let failure: Error | null
let time: ReturnType<typeof createFakeTime>

async function note<Answer>(event: string, answer: Answer) {
  events.push(event)
  return answer
}

function open() {
  return createCredentialRepairFlow({
    host: {
      getDeviceCredentialState: async () => credential,
      openLogin: provider => note(`browser ${provider}`, 'attempt-1'),
      getAuthAttemptId: async () => 'attempt-1',
      ackAuthNonce: id => note(`ack ${id}`, true),
      ackAuthRejection: id => note(`ack ${id}`, true),
    },
    signedInUser: async () => user,
    async completeFirstSignIn(nonce) {
      events.push(`sign in ${nonce}`)
      if (failure) throw failure
      user = 'mara'
    },
    provisionAbsent: () => note('mint', mint),
    repairFromNonce: ({ nonce, deviceId }) => note(`repair ${nonce} for ${deviceId}`, repair),
    onOtherAccount: () => void events.push('other account'),
    resolveProvider: async () => 'google',
    time,
    log: message => void events.push(message),
  })
}

beforeEach(() => {
  events = []
  user = null
  credential = { kind: 'absent' }
  mint = { ok: true, data: undefined }
  repair = { ok: true, data: undefined }
  failure = null
  time = createFakeTime()
})

test('the first nonce signs in, the next one renews the credential, and none counts twice', async () => {
  const flow = open()
  credential = present
  flow.receiveNonce('n1', 'a')
  flow.receiveNonce('n1', 'a')
  flow.receiveNonce('n1', 'b')
  flow.receiveNonce('n2', 'c')
  await time.advance(0)
  expect(events).toEqual(['sign in n1', 'ack a', 'ack b', 'repair n2 for d1', 'ack c'])
})

test('a sign-in that fails is over, and does not hold up the next one', async () => {
  const flow = open()
  failure = new Error('native-session 401')
  flow.receiveNonce('n1', 'a')
  await time.advance(0)
  failure = null
  flow.receiveNonce('n2', 'b')
  await time.advance(0)
  expect(events).toEqual(['sign in n1', '[auth] sign-in failed: native-session 401', 'ack a', 'sign in n2', 'ack b'])
})

test('a nonce waits at the host while the credential cannot be read', async () => {
  user = 'mara'
  credential = { kind: 'unavailable' }
  const flow = open()
  flow.receiveNonce('n1', 'a')
  await time.advance(0)
  expect(events).toEqual(['[auth] retained repair nonce until credential identity is readable'])
  credential = { kind: 'present', userId: 'jon', deviceId: 'd9' }
  flow.receiveNonce('n1', 'b')
  await time.advance(0)
  expect(events.slice(1)).toEqual(['repair n1 for null', 'ack b'])
})

test('a user who chooses another account in the browser is told', async () => {
  user = 'mara'
  credential = present
  repair = { ok: false, error: 'account-mismatch' }
  open().receiveNonce('n1', 'a')
  await time.advance(0)
  expect(events).toContain('other account')
})

test('a host without a credential gets one, in the browser if need be, which opens once', async () => {
  user = 'mara'
  const flow = open()
  flow.repairAbsentCredential()
  await time.advance(0)
  mint = { ok: false, error: 'reauth-required' }
  flow.repairAbsentCredential()
  await time.advance(0)
  flow.requestServerReauthentication()
  await time.advance(0)
  expect(events.splice(0)).toEqual(['mint', 'mint', 'browser google'])

  await time.advance(NATIVE_AUTH_ATTEMPT_TTL_MS)
  flow.requestServerReauthentication()
  await time.advance(0)
  expect(events.splice(0)).toEqual(['browser google'])
  flow.dispose()
  expect(time.waiting).toBe(0)
})

test('a refusal is for the person only while nobody is signed in', async () => {
  const refusal = { reason: 'not-invited', deliveryId: 'a', attemptId: 'attempt-1' } as const
  const flow = open()
  expect(await flow.consumeRejectionIfAuthenticated(refusal)).toBe(false)
  user = 'mara'
  credential = present
  flow.requestServerReauthentication()
  await time.advance(0)
  expect(await flow.consumeRejectionIfAuthenticated(refusal)).toBe(true)
  flow.requestServerReauthentication()
  await time.advance(0)
  expect(events).toEqual(['browser google', 'ack a', 'browser google'])
})
