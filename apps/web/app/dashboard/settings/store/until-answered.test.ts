import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
import { untilAnswered } from './until-answered.ts'

test.each([
  [[null, null, 'yes'], 'yes'],
  [[null], null],
])('of the answers %j, %j counts', async (answers, counted) => {
  const time = createFakeTime()
  const answer = untilAnswered(async () => (answers.length > 1 ? answers.shift()! : answers[0]!), time)
  await time.advance(60_000)
  expect(await answer).toBe(counted)
})
