/*
 * Tests the reducer and the functions that read its state, with plain events and no timers or
 * requests. Times are handed in as numbers of milliseconds, so each countdown can be checked to
 * the edge. The event lists build on one another, from a submitted number to a code sent at 1000
 * to six typed digits, and a test appends what it is about. Where an event must change nothing,
 * the test asks for the very same object, because the flow skips its listeners on that identity.
 */
import { expect, test } from 'vitest'
import { entryMessage, WRONG } from './messages.ts'
import {
  canContinue,
  initialState,
  isLocked,
  resendReady,
  type PhoneSignInEvent,
  type PhoneSignInState,
  reduce,
  resendKind,
  resendLeftMs,
  showNoOtp,
  showProviders,
  timerText,
} from './phone-sign-in.ts'
import type { SignInError } from './sign-in-answers.ts'

/**
 * Array.reduce also passes an index and the array, which the reducer ignores as it takes two
 * parameters.
 */
const run = (events: PhoneSignInEvent[], state = initialState()) => events.reduce(reduce, state)
const refuse = (error: SignInError) => ({ kind: 'error', error }) as const
const text = { kind: 'text_qiro', claimId: 'c', smsUrl: 'sms:1' } as const

/**
 * Four digits with the calling code are the least that can be submitted. With fewer,
 * number_submitted would change nothing and the lists built on this one would not be busy.
 */
const NUMBER: PhoneSignInEvent[] = [{ type: 'phone_changed', value: '+33 12' }, { type: 'number_submitted' }]
const CODE: PhoneSignInEvent[] = [...NUMBER, { type: 'number_answered', answer: { kind: 'code' }, now: 1000 }]
/**
 * Spaces are dropped and the seventh digit is cut off, which leaves 123456 and a busy state that
 * waits for the answer.
 */
const TYPED: PhoneSignInEvent[] = [...CODE, { type: 'code_changed', value: '12 34 56 7' }]
const verified = { kind: 'ok', nonce: 'n', inviteState: 'in', textQiro: null } as const

test('a number, a code, and the person is in', () => {
  expect(canContinue(run([{ type: 'phone_changed', value: '+1 12' }]))).toBe(false)
  expect(run(NUMBER)).toMatchObject({ busy: true, phone: '+33 12' })
  expect(run(CODE)).toMatchObject({ step: 'code', busy: false, codeSentAt: 1000 })
  expect(run([...CODE, { type: 'code_changed', value: '12345' }]).busy).toBe(false)
  expect(run(TYPED)).toMatchObject({ code: '123456', busy: true })
  expect(run([...TYPED, { type: 'verify_answered', answer: { ...verified, next: 'in' }, now: 2000 }])).toMatchObject({
    step: 'in',
    inPath: 'code',
  })
  // The whole state is compared, to show that the phone, the code and the times of the first round
  // are gone when an account is asked to add a number.
  expect(run([...TYPED, { type: 'verify_answered', answer: { ...verified, next: 'add_number' }, now: 2000 }])).toEqual(
    initialState('link'),
  )
})

test('who has to text first gets the code once the text has landed', () => {
  const asked = run([...NUMBER, { type: 'number_answered', answer: text, now: 1000 }])
  expect(asked).toMatchObject({ step: 'text', claimId: 'c' })
  const landed: PhoneSignInEvent = { type: 'claim_polled', textLanded: true, now: 9000 }
  expect(reduce(asked, landed)).toMatchObject({ step: 'code', afterText: true, codeSentAt: 9000 })
  expect(showProviders(reduce(asked, landed))).toBe(false)

  // Opening the text leads to the code step before the text has landed. The claim is kept for
  // polling, and a resend now means texting again: it restarts the countdown but sets no busy
  // flag, as no request follows.
  const tapped = reduce(asked, { type: 'text_tapped', now: 2000 })
  expect([tapped.awaitingText, resendKind(tapped)]).toEqual([true, 'messages'])
  const again = reduce(tapped, { type: 'resend_requested', now: 32_000 })
  expect(again).toMatchObject({ busy: false, codeSentAt: 32_000 })
  // The landing restarts the countdown from its own time, whatever the last resend had set.
  expect(reduce(again, landed)).toMatchObject({ awaitingText: false, codeSentAt: 9000 })
})

// Each row holds the error, the part of the state it must lead to, and the text shown. The lock is
// counted from the answer at 2000: 2000 + 900 × 1000 = 902,000. An expired code clears codeSentAt,
// which leaves no countdown before the next one.
test.each<[SignInError, Partial<PhoneSignInState>, string]>([
  [{ code: 'wrong_code', attemptsLeft: 1 }, { step: 'code', code: '' }, `${WRONG} 1 try left.`],
  [{ code: 'wrong_code', attemptsLeft: 3 }, { step: 'code' }, WRONG],
  [{ code: 'expired' }, { step: 'code', codeSentAt: null }, 'That code has expired. Send a new code.'],
  [
    { code: 'locked', retryAfterSeconds: 900 },
    { lockedUntil: 902_000 },
    'Too many wrong codes. Try again in 15 minutes.',
  ],
  [{ code: 'unauthorized' }, { step: 'number', phone: '' }, 'Your session ended. Sign in again.'],
])('a code refused for %j', (error, expected, shown) => {
  const state = run([...TYPED, { type: 'verify_answered', answer: refuse(error), now: 2000 }])
  expect(state).toMatchObject({ busy: false, ...expected, message: { text: shown } })
})

test('a lock ends by itself, and takes its message along', () => {
  const locked = refuse({ code: 'locked', retryAfterSeconds: 60 })
  const state = run([...TYPED, { type: 'verify_answered', answer: locked, now: 2000 }])
  // The code was sent at 1000, so the 30 seconds are over by now and the lock alone holds the
  // resend back.
  const waiting = reduce(state, { type: 'tick', now: 40_000 })
  expect([isLocked(waiting), resendReady(waiting)]).toEqual([true, false])
  expect(reduce(waiting, { type: 'code_changed', value: '1' })).toBe(waiting)
  // The lock was set at 2000 for 60 seconds. It is over at exactly 62,000, because it holds while
  // the time is less than its end.
  const free = reduce(waiting, { type: 'tick', now: 62_000 })
  expect(free).toMatchObject({ lockedUntil: null, message: null })
  expect(resendReady(free)).toBe(true)
})

test('a lock outlasts a new code for the same number, says how long it still holds, and leaves another number free', () => {
  const locked = refuse({ code: 'locked', retryAfterSeconds: 900 })
  // The lock runs to 900,000. Going back keeps it, and so does typing the same digits again. When
  // the new code comes at 300,000, 600 seconds are left, so the message is computed afresh as 10
  // minutes.
  const state = run([
    ...TYPED,
    { type: 'verify_answered', answer: locked, now: 0 },
    { type: 'change' },
    ...NUMBER,
    { type: 'number_answered', answer: { kind: 'code' }, now: 300_000 },
  ])
  expect([isLocked(state), state.message?.text]).toEqual([true, 'Too many wrong codes. Try again in 10 minutes.'])
  // Different digits clear the lock.
  expect(run([{ type: 'change' }, { type: 'phone_changed', value: '+33 99' }], state).lockedUntil).toBeNull()
})

test('another code can be asked for after half a minute', () => {
  // One millisecond short of 1000 + 30,000. The timer rounds up, so it shows 0:01 until the resend
  // is really possible.
  const sent = run([...CODE, { type: 'tick', now: 30_999 }])
  expect([resendLeftMs(sent), timerText(resendLeftMs(sent)), showNoOtp(sent)]).toEqual([1, '0:01', false])
  expect(reduce(sent, { type: 'resend_requested', now: 30_999 })).toBe(sent)
  const late = reduce(sent, { type: 'tick', now: 31_000 })
  expect([timerText(resendLeftMs(late)), timerText(30_000), showNoOtp(late)]).toEqual(['0:00', '0:30', true])
  expect(reduce(late, { type: 'resend_requested', now: 31_000 }).busy).toBe(true)
})

test('an answer that comes after the person went back changes nothing, and the number stays', () => {
  const back = run([...TYPED, { type: 'change' }])
  expect(back).toMatchObject({ step: 'number', phone: '+33 12', code: '', busy: false })
  // The late answer finds the number step and is dropped there. This covers going back alone; once
  // another code has been asked for, the flow has to compare the phone numbers.
  expect(reduce(back, { type: 'verify_answered', answer: { ...verified, next: 'in' }, now: 3000 })).toBe(back)
})

test('a limit stays in view while the number is edited; any other message goes', () => {
  // 61 seconds round up to 2 minutes. This limit stays even for other digits, unlike the message
  // of a lock, which goes when the number changes.
  const limited = refuse({ code: 'rate_limited', retryAfterSeconds: 61 })
  const state = run([...NUMBER, { type: 'number_answered', answer: limited, now: 1000 }])
  expect(reduce(state, { type: 'phone_changed', value: '1' }).message?.text).toBe(
    'Too many tries for now. Try again in 2 minutes.',
  )
  const wrong = run([...NUMBER, { type: 'number_answered', answer: refuse({ code: 'invalid_phone' }), now: 1000 }])
  expect(reduce(wrong, { type: 'phone_changed', value: '1' }).message).toBeNull()
})

// Without a live binding the user stays at the number, unless none is required or this is a
// welcome. An account that is "held" gets "provider" even with the welcome flag set, so it isn't
// welcomed before its invitation.
test.each([
  [{ hasLiveBinding: 'signed_out' }, 'number', null],
  [{ hasLiveBinding: false }, 'number', null],
  [{ hasLiveBinding: false, numberRequired: false }, 'in', 'provider'],
  [{ hasLiveBinding: false, welcome: true }, 'in', 'welcome'],
  [{ hasLiveBinding: true, welcome: true, inviteState: 'held' }, 'in', 'provider'],
] as const)('the account state %j leads to "%s"', (read, step, inPath) => {
  expect(reduce(initialState(), { type: 'state_read', ...read })).toMatchObject({ step, inPath })
})

// An address with nothing to say gives null, which the optional chaining below turns into
// undefined. The last row shows that a provider's error hides the unconfirmed sign-out.
test.each([
  ['', undefined],
  ['local_cleanup=preserved', 'Your data is still on this Mac.'],
  ['remote_logout=unconfirmed', "You're signed out here. We couldn't confirm it on the server."],
  [
    'local_cleanup=preserved&remote_logout=unconfirmed',
    "You're signed out here. We couldn't confirm it on the server. Your data is still on this Mac.",
  ],
  ['error=x&remote_logout=unconfirmed', "We couldn't sign you in just then. Try again."],
])('the address "%s" makes the sign-in say "%s"', (query, text) => {
  expect(entryMessage(new URLSearchParams(query))?.text).toBe(text)
})
