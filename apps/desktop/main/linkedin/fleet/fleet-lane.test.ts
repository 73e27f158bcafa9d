import type { FleetPollRequest } from '@zenqo/contracts/devices/fleet.ts'
import { expect, test } from 'vitest'
import { runFleetLane } from './fleet-lane.ts'

test.each([
  ['the jobs run out', 3, Infinity, 3, true],
  ['25 have run', 99, Infinity, 25, false],
  ['the session is lost', 99, 2, 2, false],
])('every result is reported when %s', async (_, jobs, liveFor, claimed, lastClaim) => {
  const polls: FleetPollRequest[] = []
  const counts = await runFleetLane({
    snapshot: async () => ({
      device: {
        id: '',
        platform: 'mac_daemon',
        capabilities: [],
        linkedinSessionReady: polls.length < liveFor || null,
      },
      claim: true,
    }),
    poll: async body => ({
      next: polls.push(body) <= jobs ? { jobId: `job-${polls.length}`, kind: '', payload: {} } : null,
    }),
    execute: () => Promise.reject(new Error('broken')),
    log() {},
  })
  expect(counts).toEqual({ claimed, reported: claimed })
  expect(polls).toHaveLength(claimed + 1)
  expect(polls.at(-1)).toMatchObject({
    claim: lastClaim,
    result: { jobId: `job-${claimed}`, errorCode: 'execute_error' },
  })
})
