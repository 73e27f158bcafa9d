/*
 * Checks when the long poll asks again, what it sends and when it stops, using a scripted server
 * on a fake clock. `start` answers the requests in order and records the second and path of each.
 * The last test covers the separate helper that holds back wakes during a run.
 */
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { sleep } from '@zenqo/contracts/time.ts'
import { expect, test, vi } from 'vitest'
import { createJobWake, createWakeKick } from './wake.ts'

interface Answer {
  status?: number
  holdS?: number
  body?: object
}

/** After the given answers the server holds the request for ever. */
function start(...answers: Answer[]) {
  const time = createFakeTime()
  const requests: { atS: number; path: string }[] = []
  const credential = { key: 'first' }
  const onWake = vi.fn()
  const wake = createJobWake({
    async http(path) {
      const { status = 200, holdS = 0, body } = answers[requests.length] ?? { holdS: Infinity }
      requests.push({ atS: time.monotonic() / 1000, path })
      await sleep(time, holdS * 1000)
      return { status, body }
    },
    active: () => true,
    credentialKey: () => credential.key,
    knownAccountUrn: () => null,
    onWake,
    time,
    log() {},
  })
  wake.start()
  return { time, wake, requests, credential, onWake }
}

const FAILURE = { status: 500 }

// A held request is followed by the next at once. A quick answer costs 30 s, or 5 s if it brought
// a wake. Failures wait 5, 10, 20, 40 and then at most 60 s, and the success at 135 s resets that,
// so the failure at 140 s waits only 5. A refusal lasts 1800 s.
test.each<[string, Answer[], number[]]>([
  ['holds each request', [{ holdS: 20 }, { holdS: 20 }], [0, 20, 40]],
  ['answers at once', [{}, { body: { wake: true } }], [0, 30, 35]],
  ['fails', [...Array.from({ length: 5 }, () => FAILURE), { holdS: 5 }, FAILURE], [0, 5, 15, 35, 75, 135, 140, 145]],
  ['refuses the credential', [{ status: 409 }], [0, 1800]],
])('a server that %s is asked at the seconds $2', async (_, answers, expected) => {
  const { time, requests } = start(...answers)
  await time.advance(1_900_000)
  expect(requests.map(({ atS }) => atS)).toEqual(expected)
})

test("a request continues from the last answer's time, and a new credential ends a refusal", async () => {
  const { time, requests, credential } = start({ holdS: 20, body: { at: '2026-01-05T09:00:20Z' } }, { status: 401 })
  await time.advance(25_000)
  // The key changes at 25 s, during the idle wait that began with the refusal at 20 s. The third
  // request thus goes out at 50 s, without `since`, which the refusal cleared.
  credential.key = 'second'
  await time.advance(30_000)
  expect(requests.map(({ path }) => path.split('?')[1])).toEqual([
    undefined,
    'since=2026-01-05T09%3A00%3A20Z',
    undefined,
  ])
})

test('an answer that arrives after the stop is not acted on', async () => {
  const { time, wake, requests, onWake } = start({ holdS: 20, body: { wake: true } })
  // The fake server ignores the abort signal and still answers at 20 s, so the poll itself has to
  // discard the wake.
  wake.stop()
  await time.advance(60_000)
  expect([requests.length, onWake.mock.calls.length, time.waiting]).toEqual([1, 0, 0])
})

test('several wakes during a run cause one more run after it', () => {
  const kick = vi.fn()
  const wakes = createWakeKick({ isRunning: () => true, kick })
  wakes.wake()
  wakes.wake()
  expect(kick).not.toHaveBeenCalled()
  wakes.completed()
  wakes.completed()
  expect(kick).toHaveBeenCalledOnce()
})
