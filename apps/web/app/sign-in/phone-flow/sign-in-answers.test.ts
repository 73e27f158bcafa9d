/*
 * Checks how raw responses, each a status and a body, become the typed answers that the flow works
 * with. Bodies are taken as unknown input: missing fields get defaults, unfit ones are dropped,
 * and what can't be understood becomes a "failed" error or counts as no.
 */
import { describe, expect, test } from 'vitest'
import { hasTextLanded, parseError, parseNumberAnswer, parseSignInState, parseVerifyAnswer } from './sign-in-answers.ts'

// An error named in the body outranks the status: 401 with "locked" is a lock, while a bare 401 is
// "unauthorized". A lock without a wait gets 900 seconds, and a rate limit with a wait of 0 gets
// 60.
test.each([
  [401, { error: 'locked' }, { code: 'locked', retryAfterSeconds: 900 }],
  [429, { error: 'rate_limited', retryAfterSeconds: 0 }, { code: 'rate_limited', retryAfterSeconds: 60 }],
  [429, { error: 'rate_limited', retryAfterSeconds: 30 }, { code: 'rate_limited', retryAfterSeconds: 30 }],
  [422, { error: 'wrong_code' }, { code: 'wrong_code', attemptsLeft: null }],
  [422, { error: 'wrong_code', attemptsLeft: 2 }, { code: 'wrong_code', attemptsLeft: 2 }],
  [410, null, { code: 'expired' }],
  [409, 'conflict', { code: 'number_on_other_account' }],
  [401, {}, { code: 'unauthorized' }],
  [500, {}, { code: 'failed' }],
  [0, null, { code: 'failed' }],
])('status %i with %j is %j', (status, body, error) => {
  expect(parseError({ status, body })).toEqual(error)
})

// Status 200 isn't enough. A link that is missing, or isn't an sms: one, makes the whole answer an
// error.
test.each([
  [{ step: 'code' }, { kind: 'code' }],
  [
    { step: 'text_qiro', claimId: 'c', smsUrl: 'sms:+44&body=Hi' },
    { kind: 'text_qiro', claimId: 'c', smsUrl: 'sms:+44&body=Hi' },
  ],
  [{ step: 'text_qiro', claimId: 'c', smsUrl: 'https://elsewhere.example' }, { kind: 'error' }],
  [{ step: 'text_qiro', claimId: 'c' }, { kind: 'error' }],
])('a number is answered by %j', (body, answer) => {
  expect(parseNumberAnswer({ status: 200, body })).toMatchObject(answer)
})

describe('an answer to a code', () => {
  test('has all it may lack filled in', () => {
    // The tel: value is dropped to null, and the absent inviteState is read as "in".
    const answer = parseVerifyAnswer({ status: 200, body: { next: 'in', textQiro: 'tel:1' } })
    expect(answer).toEqual({ kind: 'ok', next: 'in', nonce: null, inviteState: 'in', textQiro: null })
  })
  test('must say what is next', () => {
    expect(parseVerifyAnswer({ status: 200, body: {} })).toEqual({ kind: 'error', error: { code: 'failed' } })
  })
})

test('the state of an account, and of a text on its way', () => {
  // A 401 means that the session is over, whereas null means that nothing is known; the flow then
  // stays where it is unless it is welcoming the user.
  expect(parseSignInState({ status: 401, body: null })).toBe('signed_out')
  expect(parseSignInState({ status: 204, body: null })).toBeNull()
  const body = { hasLiveBinding: false, inviteState: 'held' }
  const known = { ...body, textQiro: null }
  // A number is required unless numberStep says "optional".
  expect(parseSignInState({ status: 200, body })).toEqual({ ...known, numberRequired: true })
  expect(parseSignInState({ status: 200, body: { ...body, numberStep: 'optional' } })).toEqual({
    ...known,
    numberRequired: false,
  })
  // It takes both status 200 and a real boolean; the string 'true' doesn't count.
  const landed = [
    { status: 200, body: { textLanded: true } },
    { status: 202, body: { textLanded: true } },
    { status: 200, body: { textLanded: 'true' } },
  ]
  expect(landed.map(hasTextLanded)).toEqual([true, false, false])
})
