import type { DeviceJobOpResult } from '@zenqo/contracts/devices/device-jobs.ts'
import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { siteForTests } from '../../linkedin/testing/stand-in-site.ts'
import { createMemoryStore } from '../../shell/storage/key-value-store.ts'
import { createLinkedInMember } from '../linkedin-member.ts'
import { createStatus } from '../status.ts'
import { createMacDeviceJobLane } from './lane.ts'
import { createDeviceJobTransportHttp } from './server/http.ts'
import { createDeviceJobServerPort } from './server/server-port.ts'

interface ServerJob {
  id: string
  state: string
  token: string
  ops: { delivered: DeviceJobOpResult | null }[]
}

const site = siteForTests()
/** Skips the gaps between ops. */
let aheadMs = 0
const time: Time = {
  ...systemTime,
  now: () => systemTime.now() + aheadMs,
  after: (delayMs, work) => systemTime.after(delayMs <= 5000 ? 0 : delayMs, work),
}

const createJob = (job: object) => site.control<ServerJob>('POST', '/stand-in/device-jobs', job)
const stateOf = async ({ id }: ServerJob) =>
  (await site.control<ServerJob[]>('GET', '/stand-in/device-jobs')).find(job => job.id === id)!

async function setUp() {
  const { deviceToken } = await site.control<{ deviceToken: string }>('POST', '/stand-in/devices')
  const http = createDeviceJobTransportHttp({
    getToken: () => deviceToken,
    transport: {
      async request({ url, ...request }) {
        const response = await fetch(url.replace(new URL(url).origin, site.origin()), request)
        const body = await response.text()
        return { status: response.status, headers: {}, text: () => body }
      },
    },
  })
  const challenge = { isRecorded: false }
  const lane = createMacDeviceJobLane({
    http,
    store: createMemoryStore(),
    linkedin: site.http,
    member: createLinkedInMember({
      engine: {
        client: site.client,
        readiness: { credentials: async () => ({ kind: 'present', fingerprint: 'first' }) },
        session: { requestReauth() {} },
        refusals: () => 0,
      },
      status: createStatus(),
      time,
    }),
    readCsrf: async () => site.csrf(),
    challengeBlocked: async () => challenge.isRecorded,
    recordChallenge: async () => void (challenge.isRecorded = true),
    isPaused: async () => false,
    recordAnomaly: async () => {},
    time,
    random: Math.random,
    log() {},
  })
  onTestFinished(async () => void (await lane.releaseAll('signed_out')))

  async function resultsOf(...ops: object[]) {
    const job = await createJob({ ops })
    await lane.tick()
    return (await stateOf(job)).ops.map(op => op.delivered?.result)
  }
  return { lane, challenge, resultsOf }
}

test('a job of reads about people posts a result for each op', async () => {
  const { resultsOf } = await setUp()
  const [friend] = (await site.client.fetchConnectionsPage(0)).connections
  const { entityUrn: urn, publicIdentifier: vanity, currentCompany: company } = friend!
  const query = { keywords: '', network: ['S'], connectionOf: urn }
  const results = await resultsOf(
    { op: 'shared_connections', anchorUrn: urn, page: 1 },
    { op: 'search_people', query, page: 1 },
    { op: 'profiles', urns: [urn, 'urn:li:fsd_profile:nobody'] },
    { op: 'profile_by_vanity', vanity },
    { op: 'profile_full', urn },
    { op: 'resolve_location', text: 'Paris' },
    { op: 'from_the_future' },
  )
  const somebody = (person: object) => expect.arrayContaining([expect.objectContaining(person)])
  expect(results).toMatchObject([
    { people: somebody({ degree: 1, urn: expect.stringContaining('fsd_profile:ACoAA') }), hasMore: false },
    { people: somebody({ degree: 2, mutuals: expect.any(Array) }), searchScope: { query, page: 1 } },
    { people: [{ urn, vanity }] },
    { urn },
    { profile: { urn, roles: [{ company, to: null }, { to: expect.any(String) }] } },
    { geoUrn: null, geoCandidates: [{ label: 'Paris, France' }, { label: 'Paris, Texas, United States' }] },
    { outcome: 'failed', code: 'unsupported_op' },
  ])
})

test('message ops follow their cursors to the end, and refuse the mailbox of another member', async () => {
  const { lane, resultsOf } = await setUp()
  const lists = await resultsOf({ op: 'message_conversations' })
  expect(lists).toMatchObject([
    { conversations: { length: 20 }, hasMore: true },
    { conversations: { length: 5 }, hasMore: false },
  ])
  const [long, group] = lists[0]!.conversations as { conversationUrn: string }[]
  expect(group).toMatchObject({ groupChat: true, participants: { length: 3 }, messages: { length: 1 } })

  const pages = await resultsOf({ op: 'message_page', conversationUrn: long!.conversationUrn })
  const urns = pages.flatMap(page => (page!.messages as { messageUrn: string }[]).map(message => message.messageUrn))
  expect([pages.length, urns.length, new Set(urns).size]).toEqual([3, 25, 25])

  await site.setMood('another-member')
  const job = await createJob({ ops: [{ op: 'message_conversations' }] })
  await lane.tick()
  expect(await stateOf(job)).toMatchObject({ state: 'paused', pauseReason: 'signed_out' })
})

test('after a challenge nothing is read until it is cleared, and then the same op runs again', async () => {
  const { lane, challenge } = await setUp()
  await lane.tick()
  await site.setMood('challenge')
  const job = await createJob({ ops: [{ op: 'profiles', urns: ['urn:li:fsd_profile:abc'] }], pauseMs: 0 })
  await lane.tick()
  expect(challenge.isRecorded).toBe(true)

  await site.setMood('normal')
  expect(await lane.tick()).toEqual({ opsPosted: 0, stoppedBy: 'idle' })
  challenge.isRecorded = false
  // The server's pause lasts a minute at least.
  aheadMs += 60_000
  await lane.tick()
  expect(await stateOf(job)).toMatchObject({ state: 'done', ops: [{ delivered: { result: { outcome: 'ok' } } }] })
})

test("a link's job is held once it is claimed, unless it is another user's, and is handed back on release", async () => {
  const { lane } = await setUp()
  const ops = [{ op: 'resolve_location', text: 'Oslo' }]
  const [own, foreign] = [await createJob({ ops, link: true }), await createJob({ ops, link: true, userId: 'other' })]
  expect(await lane.tick()).toMatchObject({ opsPosted: 0 })
  expect(await lane.claimFromLink(own.token.slice(1))).toBeNull()
  expect(await lane.claimFromLink(foreign.token)).toMatchObject({ status: 404 })
  expect(await lane.claimFromLink(own.token)).toMatchObject({ status: 200 })
  expect(await lane.releaseAll('signed_out')).toBe(1)
  expect(await stateOf(own)).toMatchObject({ state: 'released' })
})

test('a job id from the server cannot lead a request to another route', async () => {
  const http = vi.fn(async (_path: string) => ({ status: 200, body: {} }))
  const server = createDeviceJobServerPort({ http, accountUrn: async () => null })
  await server.release('../../account?x=', 'signed_out')
  await expect(server.release('..', 'signed_out')).rejects.toThrow('invalid device job path')
  expect(http.mock.calls.map(([path]) => path)).toEqual(['/api/device/v1/jobs/..%2F..%2Faccount%3Fx%3D/release'])
})
