/*
 * Drives the phone routes through a router, without a server, and moves a fake clock to reach the
 * landing of a text and the end of a lock. Sessions, codes and locks are shared by all tests here,
 * so each test uses a phone number of its own.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createRouter } from '../../http/routes.ts'
import { createOwner } from '../../sample/world/owner.ts'
import { createSessions } from '../../sessions/sessions.ts'
import { createSignInControl } from './sign-in-control.ts'
import { phoneRoutes } from './phone.ts'

const owner = createOwner('zenqo')
const sessions = createSessions(owner, new Map())
const control = createSignInControl()
const onNumberAdded = vi.fn()
const answer = createRouter(phoneRoutes(owner, sessions, control, onNumberAdded))

async function ask(path: string, body?: object, headers = {}) {
  // With a body the request is a POST, without one a GET.
  const options = { headers, ...(body && { method: 'POST', body: JSON.stringify(body) }) }
  return (await answer(new Request(`http://localhost/api/sign-in/${path}`, options))).json()
}

beforeEach(() => {
  // Only `Date` is faked, so promises and real timers go on while the routes see the moved clock.
  vi.useFakeTimers({ toFake: ['Date'] })
  // Keeps the printed codes out of the test output and lets the first test check them.
  vi.spyOn(console, 'log').mockReturnValue()
  onTestFinished(() => void vi.useRealTimers())
})

test('a number that ends in 0 gets its code once its text has landed, and the code counts once', async () => {
  const phone = '+447400123450'
  const { claimId } = await ask('number', { phone })
  // One millisecond short of the 5000 that a text takes. The claim is asked for first, as asking
  // is what sends the code once the text has landed.
  vi.advanceTimersByTime(4999)
  expect([await ask(`claims/${claimId}`), control.codes.has(phone)]).toEqual([{ textLanded: false }, false])
  vi.advanceTimersByTime(1)
  expect(await ask(`claims/${claimId}`)).toEqual({ textLanded: true })

  const code = control.codes.get(phone)
  expect(console.log).toHaveBeenCalledWith(`The code for ${phone} is ${code}`)
  expect(sessions.redeem((await ask('verify', { phone, code })).nonce)).not.toBeNull()
  // The first success removed the code, so the same one now counts as expired.
  expect(await ask('verify', { phone, code })).toEqual({ error: 'expired' })
})

test('three wrong codes lock a number for a quarter of an hour', async () => {
  // Codes are six digits, so this text can't match by chance. The same object also serves as the
  // body for asking a code.
  const wrong = { phone: '+447400123451', code: 'wrong' }
  await ask('number', wrong)
  // The entries are awaited one after another, so the tries count down from three in order.
  expect([await ask('verify', wrong), await ask('verify', wrong), await ask('verify', wrong)]).toEqual([
    { error: 'wrong_code', attemptsLeft: 2 },
    { error: 'wrong_code', attemptsLeft: 1 },
    { error: 'locked', retryAfterSeconds: 900 },
  ])
  // Of the 900 seconds 899 have passed, which leaves 1. After one more the time left is 0 and the
  // number is free again.
  vi.advanceTimersByTime(899_000)
  expect(await ask('number', wrong)).toEqual({ error: 'locked', retryAfterSeconds: 1 })
  vi.advanceTimersByTime(1000)
  expect(await ask('number', wrong)).toEqual({ step: 'code' })
})

test('only who is signed in can link a number', async () => {
  const phone = '+447400123452'
  // Tokens are made for a session id directly, without going through a sign-in.
  const headers = { authorization: `Bearer ${sessions.tokensOf('session').access_token}` }
  expect(await ask('add-number', { phone })).toEqual({ error: 'unauthorized' })
  await ask('add-number', { phone }, headers)
  const proof = { phone, code: control.codes.get(phone) }
  // Refused before the code is looked at, so it stays usable for the next line.
  expect(await ask('add-number/verify', proof)).toEqual({ error: 'unauthorized' })
  expect(await ask('add-number/verify', proof, headers)).toMatchObject({ next: 'in' })
  // Exactly one call: the refused attempts must not have linked the number.
  expect(onNumberAdded.mock.calls).toEqual([[phone]])
})
