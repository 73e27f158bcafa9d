/*
 * Plays the whole flow against mocked API calls and a fake clock, so that polling, the wait before
 * a resend and late answers need no real time. The helper builds a flow with a number already
 * typed in and one subscriber, without whom neither the clock nor the polling would run. The tests
 * then call the flow's methods, move time forward, and check both the state and the requests that
 * were made.
 */
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test, vi } from 'vitest'
import { createPhoneFlow } from './phone-flow.ts'
import type { NumberAnswer, VerifyAnswer } from './sign-in-answers.ts'

const verified: VerifyAnswer = { kind: 'ok', next: 'in', nonce: 'n1', inviteState: 'in', textQiro: null }

function open(firstAnswer: NumberAnswer, mode: 'signin' | 'link' = 'signin') {
  const time = createFakeTime()
  const api = {
    startNumber: vi.fn(async () => firstAnswer),
    addNumber: vi.fn(async () => firstAnswer),
    pollClaim: vi.fn(async () => false),
    verify: vi.fn(async () => verified),
    verifyAddNumber: vi.fn(async () => verified),
    readState: vi.fn(async () => null),
  }
  const onNonce = vi.fn()
  const flow = createPhoneFlow({ api, client: 'mac', mode, onNonce, time })
  // The trailing space stays in the state and is trimmed when a request is sent, which the
  // expected API arguments show.
  flow.setPhone('+44 7400 123456 ')
  return { time, api, onNonce, flow, stop: flow.subscribe(() => {}) }
}

test('six digits send themselves, once, and the page gets the nonce before the flow is over', async () => {
  const { api, flow, onNonce } = open({ kind: 'code' })
  // Checked inside the callback, because the step turns to "in" right after it, when the answer is
  // dispatched.
  onNonce.mockImplementation(() => expect(flow.getState().step).toBe('code'))
  await flow.submitNumber()
  expect(api.startNumber).toHaveBeenCalledWith('+44 7400 123456', 'mac')
  await flow.enterCode('12345')
  expect(api.verify).not.toHaveBeenCalled()
  // Seven digits are cut to six and make the state busy before the first await. The second call
  // finds it busy and returns, so one request goes out.
  await Promise.all([flow.enterCode('1234567'), flow.enterCode('123456')])
  expect(api.verify.mock.calls).toEqual([['+44 7400 123456', '123456', 'mac']])
  expect(onNonce.mock.calls).toEqual([['n1']])
  expect(flow.getState().step).toBe('in')
})

test('a right code without a nonce has failed, unless the account still waits for its invitation', async () => {
  const { api, flow } = open({ kind: 'code' })
  await flow.submitNumber()
  // On the "mac" client, an answer that is "in" on both counts but lacks a nonce is turned into a
  // "failed" error. The "held" answer further down doesn't meet that condition and passes.
  api.verify.mockResolvedValueOnce({ ...verified, nonce: null })
  await flow.enterCode('123456')
  expect(flow.getState()).toMatchObject({ step: 'code', code: '', message: { kind: 'failed' } })
  api.verify.mockResolvedValueOnce({ ...verified, nonce: null, inviteState: 'held' })
  await flow.enterCode('123456')
  expect(flow.getState().step).toBe('in')
})

test('the text is polled every two seconds, one request at a time, while there is a subscriber', async () => {
  const { time, api, flow, stop } = open({ kind: 'text_qiro', claimId: 'c1', smsUrl: 'sms:1' })
  await flow.submitNumber()
  let land!: (textLanded: boolean) => void
  // The first answer is held back for three polling intervals. Until it lands, the later ticks
  // return without asking.
  api.pollClaim.mockReturnValueOnce(new Promise(resolve => (land = resolve)))
  await time.advance(6000)
  expect(api.pollClaim.mock.calls).toEqual([['c1']])
  land(true)
  await time.advance(0)
  expect(flow.getState()).toMatchObject({ step: 'code', afterText: true })
  stop()
  expect(time.waiting).toBe(0)
})

test.for(['enterCode', 'resend'] as const)('a late answer to %s says nothing of the next number', async action => {
  const { time, api, flow, onNonce } = open({ kind: 'code' }, 'link')
  await flow.submitNumber()
  // A resend is refused until 30 seconds after the code was sent, so without this wait that case
  // would send nothing.
  await time.advance(30_000)
  const late = <Answer>(answer: Answer) => new Promise<Answer>(resolve => time.after(1000, () => resolve(answer)))
  if (action === 'enterCode') api.verifyAddNumber.mockReturnValueOnce(late(verified))
  else api.addNumber.mockReturnValueOnce(late({ kind: 'text_qiro', claimId: 'c1', smsUrl: 'sms:1' }))
  // Not awaited, since the answer needs the clock to move on. By then the flow is at the code step
  // again, so the step alone wouldn't keep the old answer out; the comparison of phone numbers
  // does.
  void flow[action]('123456')
  flow.change()
  flow.setPhone('+44 7400 654321')
  await flow.submitNumber()
  await time.advance(1000)
  expect(flow.getState()).toMatchObject({ step: 'code', inPath: null, claimId: null })
  expect(onNonce).not.toHaveBeenCalled()
})

test('a linked number is checked against the account, and asked for again after half a minute', async () => {
  const { time, api, flow } = open({ kind: 'code' }, 'link')
  await flow.submitNumber()
  // Comes too early and is dropped. The two expected calls are the first submit and the resend
  // after 30 seconds.
  await flow.resend()
  await time.advance(30_000)
  await flow.resend()
  expect(api.addNumber).toHaveBeenCalledTimes(2)
  await flow.enterCode('123456')
  expect(api.verifyAddNumber).toHaveBeenCalledWith('+44 7400 123456', '123456')
  expect(flow.getState().inPath).toBe('linked')
})
