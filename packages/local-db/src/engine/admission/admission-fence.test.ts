import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
import { sampleAdmission } from '../testing/sample-admission.ts'
import { AdmissionFailure, AdmissionFence, type RetiredState } from './admission-fence.ts'
import { rememberRequestStart } from './admission.ts'

function openFence() {
  const time = createFakeTime()
  const retirements: RetiredState[] = []
  const fence = new AdmissionFence(sampleAdmission(), state => void retirements.push(state), time)
  return { time, retirements, fence }
}
const renewed = (changes = {}) => sampleAdmission({ verifiedAt: 1_020_000, expiresAt: 1_050_000, ...changes })

test('the lease counts from when it was asked for', async () => {
  const time = createFakeTime()
  const admission = rememberRequestStart(sampleAdmission(), time.monotonic())
  await time.advance(4000)
  expect(new AdmissionFence(admission, () => {}, time).remainingLeaseMs).toBe(26_000)
  await time.advance(26_000)
  expect(() => new AdmissionFence(admission, () => {}, time)).toThrow(new AdmissionFailure('locked'))
})

test.each([
  ['a lease that is too long', { expiresAt: 1_030_001 }, 'Application access requires a current session'],
  ['a lease without length', { expiresAt: 1_000_000 }, 'Application access requires a current session'],
  ['no session', { sessionId: '' }, 'Application access requires a current session'],
  ['a bad workspace', { workspaceId: 'w1' }, 'Invalid account scope'],
])('refuses %s', (_what, changes, message) => {
  const { fence, retirements } = openFence()
  expect(() => new AdmissionFence(sampleAdmission(changes), () => {})).toThrow(message)
  expect(() => fence.renew(sampleAdmission(changes))).toThrow(message)
  expect([fence.accessState, retirements]).toEqual(['active', []])
})

test('a lapsed lease locks the fence, and a renewal opens it only for what starts again', async () => {
  const { time, fence, retirements } = openFence()
  const stamp = fence.capture()
  await time.advance(30_000)
  expect(retirements).toEqual(['locked'])
  expect(() => fence.capture()).toThrow(new AdmissionFailure('locked'))
  fence.renew(renewed())
  expect([fence.accessState, fence.epoch, fence.remainingLeaseMs]).toEqual(['active', 1, 30_000])
  expect(() => fence.assert(stamp)).toThrow(AdmissionFailure)
  fence.assert(fence.capture())
})

test('a late answer neither shortens nor stretches the lease', async () => {
  const { time, fence } = openFence()
  await time.advance(20_000)
  fence.renew(renewed(), 15_000)
  fence.renew(sampleAdmission({ expiresAt: 1_001_000 }))
  expect(fence.remainingLeaseMs).toBe(25_000)
  expect(() => fence.renew(renewed(), -15_000)).toThrow(new AdmissionFailure('locked'))
  expect(fence.accessState).toBe('active')
})

test.each([
  ['membership_revoked', 'revoked', 1],
  ['session_rejected', 'replaced', 1],
  ['admission_changed', 'replaced', 1],
  ['admission_expired', 'active', 0],
  ['context_unavailable', 'active', 0],
])('%s leaves it "%s"', (code, state, epoch) => {
  const { fence, retirements } = openFence()
  fence.observeFailure(code)
  fence.observeFailure(code)
  expect([fence.accessState, fence.epoch, retirements.length]).toEqual([state, epoch, epoch])
  if (state === 'active') return
  expect(() => fence.renew(renewed())).toThrow(new AdmissionFailure(fence.accessState))
  fence.close()
  expect(fence.accessState).toBe(state)
})

test('a renewal for another session replaces it for good', () => {
  const { fence } = openFence()
  expect(() => fence.renew(renewed({ sessionId: 'session-2' }))).toThrow(new AdmissionFailure('replaced'))
  fence.observeFailure('membership_revoked')
  expect(fence.accessState).toBe('replaced')
})

test('settled waits for the work of every retirement, and reports its failure', async () => {
  const time = createFakeTime()
  const done: string[] = []
  const fence = new AdmissionFence(
    sampleAdmission(),
    async state => {
      await Promise.resolve()
      done.push(state)
      if (state === 'locked') throw new Error('purge failed')
    },
    time,
  )
  await time.advance(30_000)
  fence.close()
  await expect(fence.settled).rejects.toThrow('purge failed')
  expect(done).toEqual(['locked', 'closed'])
})
