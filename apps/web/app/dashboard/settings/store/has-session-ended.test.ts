import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
import { hasSessionEnded } from './has-session-ended.ts'

test.each([
  [['unavailable', 'unavailable', 'rejected'], true],
  [['unavailable', 'active'], false],
  [['unavailable'], false],
])('with the answers %j a session has ended: %s', async (answers, hasEnded) => {
  const time = createFakeTime()
  const readContext = async () => ({ kind: answers.length > 1 ? answers.shift()! : answers[0]! })
  const answer = hasSessionEnded(time, readContext)
  await time.advance(60_000)
  expect(await answer).toBe(hasEnded)
})
