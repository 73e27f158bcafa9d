/*
 * Runs two followers over the same stored mails, with a fake clock and a stubbed `fetch`, as two
 * open windows would. The call counts show when the server is asked, and the `onFailed` calls that
 * each failure is reported once.
 */
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { followScheduledMails, noteScheduled } from './scheduled-mails.ts'

const SCOPE = { userId: 'user', workspaceId: 'workspace' }
/**
 * Real time, in which the stubbed replies settle and the loop reaches its next sleep before the
 * fake clock moves again.
 */
const pause = () => new Promise(resolve => setTimeout(resolve, 20))

test('a scheduled mail that fails is reported once, also when nobody could ask in time', async () => {
  const time = createFakeTime()
  const status: Record<string, object | null> = { later: null, refused: { status: 'failed', failureReason: 'No.' } }
  const fetch = vi.spyOn(window, 'fetch').mockImplementation(async url => {
    const answer = status[String(url).split('/').at(-1)!]
    return answer ? Response.json(answer) : new Response(null, { status: 503 })
  })
  const controller = new AbortController()
  onTestFinished(() => {
    controller.abort()
    fetch.mockRestore()
    localStorage.clear()
  })
  const minutes = (count: number) => time.now() + count * 60_000
  noteScheduled(SCOPE, 'a', { scheduledEmailId: 'refused', dueAt: minutes(-600) })
  noteScheduled(SCOPE, 'b', { scheduledEmailId: 'later', dueAt: minutes(2) })
  const onFailed = vi.fn()
  for (let window = 0; window < 2; window++)
    followScheduledMails(SCOPE, onFailed, time, controller.signal).catch(() => {})
  await vi.waitFor(() => expect(onFailed.mock.calls).toEqual([['a', 'Your mail was not sent. No.']]))

  async function passMinutes(count: number) {
    for (let minute = 0; minute < count; minute++) {
      await time.advance(60_000)
      await pause()
    }
  }
  await passMinutes(3)
  // One request for the overdue mail, then one each at minutes 2 and 3 for the other, whose 503
  // keeps it stored.
  expect(fetch).toHaveBeenCalledTimes(3)
  status['later'] = { status: 'failed' }
  await passMinutes(3)
  expect(onFailed.mock.calls.slice(1)).toEqual([['b', 'Your mail was not sent.']])
  // The fourth request finds the failure and removes the entry, so the remaining two minutes ask
  // nothing.
  expect(fetch).toHaveBeenCalledTimes(4)
})
