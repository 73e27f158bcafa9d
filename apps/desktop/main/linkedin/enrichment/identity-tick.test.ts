import type { IdentityReadClaim, IdentityReadSubmission } from '@zenqo/contracts/linkedin/identity-reads.ts'
import { expect, test, vi } from 'vitest'
import { runFleetEnrichContact } from '../fleet/enrich-contact.ts'
import { createReadPace } from '../pacing/read-pace.ts'
import { emptyReadReceipt } from '../profiles/read-receipt.ts'
import { createCrash, createFakeClaims, createFakeReads } from '../testing/fake-claims.ts'
import { createInstantClock } from '../testing/instant-clock.ts'
import { urnOf, uuidOf } from '../testing/payloads.ts'
import { ChallengeError } from '../voyager-error.ts'
import type { IdentityPort } from './identity-tick.ts'
import { type ProfileRunDeps, runEnrichmentSync } from './profile-run.ts'
import { EMPTY_ENRICHMENT_STATE, EnrichmentState } from './run-state.ts'

function start(count: number, { status = 200, as = {} as Partial<IdentityReadClaim> } = {}) {
  const server = createFakeClaims(count)
  const reads = createFakeReads(status)
  const identity: IdentityPort = {
    ...reads,
    ownerKey: 'user:device',
    pace: createReadPace(),
    isSourceKnown: () => false,
    async recheckSource() {},
    readSourceProfileUrn: async () => urnOf('owner'),
    recordChallenge: vi.fn(async () => {}),
    async request(body) {
      const reply = { active: true, claims: [], acknowledgements: [] }
      const acknowledge = (ids: { id: string }[]) => ids.map(({ id }) => ({ id, accepted: true }))
      if (body.operation === 'status') return reply
      if (body.operation === 'apply') {
        server.apply(body.submissions)
        return { ...reply, acknowledgements: acknowledge(body.submissions) }
      }
      const { open, done } = server.claim(body.requestId, body.limit)
      const claims = open.map(claim => ({ ...claim, contactId: null, address: null, mode: 'urn' as const, ...as }))
      return { ...reply, claims, acknowledgements: acknowledge(done) }
    },
  }
  let stored = JSON.stringify(EMPTY_ENRICHMENT_STATE)
  const deps = {
    clock: createInstantClock(),
    source: { identity },
    getState: async () => EnrichmentState.parse(JSON.parse(stored)),
    setState: async (state: EnrichmentState) => void (stored = JSON.stringify(state)),
    owns: () => true,
    shiftPriorityQueue: async () => undefined,
    acquireBudget: async () => true,
    recordAnomaly: vi.fn(async () => {}),
    log() {},
  }
  const run = (overrides: Partial<ProfileRunDeps> = {}) => runEnrichmentSync({ ...deps, ...overrides })
  const receipts = () =>
    [...server.applied.values()].map(entry => (entry as IdentityReadSubmission).receipt.classification)
  return { server, reads, identity, deps, run, receipts }
}

test.each(['before', 'after'])('a crash %s any save loses no claim and reads no profile twice', async when => {
  for (let fatalSave = 0; ; fatalSave++) {
    const { server, reads, identity, deps, run } = start(30)
    const { cutOff, hang } = createCrash()
    let saves = 0
    async function setState(state: EnrichmentState) {
      const isFatal = saves++ === fatalSave
      if (!isFatal || when === 'after') await deps.setState(state)
      if (isFatal) await hang()
    }
    if ((await Promise.race([run({ setState }), cutOff])) !== 'crashed') return expect(fatalSave).toBeGreaterThan(10)
    identity.pace = createReadPace()
    await run()
    expect(server.applied.size, `save ${fatalSave}`).toBe(30)
    expect(new Set(reads.batches.flat()).size).toBe(reads.batches.flat().length)
  }
})

test('each profile costs a grant and its share of the pause; the rest waits for the next grants', async () => {
  const { run, reads, deps } = start(3)
  let grants = 3
  expect(await run({ acquireBudget: async () => grants-- > 0 })).toMatchObject({ status: 'stopped', processed: 2 })
  expect(await run()).toMatchObject({ status: 'done', processed: 3 })
  expect(reads.batches.map(urns => urns.length)).toEqual([2, 1])
  expect(deps.clock.sleeps).toEqual([10_000])
})

test('a rate limit is reported, recorded and waited out', async () => {
  const { run, deps, receipts } = start(1, { status: 429 })
  expect(await run()).toMatchObject({ status: 'backoff', backoffMs: 900_000 })
  expect(receipts()).toEqual(['rate_limited'])
  expect(deps.recordAnomaly).toHaveBeenCalledOnce()
})

test('a challenge is delivered, sets the latch and ends the run', async () => {
  const { run, identity, receipts, deps } = start(26)
  identity.fetchProfiles = () =>
    Promise.reject(new ChallengeError({ ...emptyReadReceipt(), classification: 'challenge' }))
  expect(await run()).toMatchObject({ status: 'stopped' })
  expect(receipts()).toEqual(Array(25).fill('challenge'))
  expect(identity.recordChallenge).toHaveBeenCalledOnce()
  expect((await deps.getState()).isRunning).toBe(false)
})

test('the open claims of a former member stop one tick, not every later one', async () => {
  const { run, identity, reads } = start(26)
  let grants = 1
  await run({ acquireBudget: async () => grants-- > 0 })
  identity.readSourceProfileUrn = async () => urnOf('another')
  expect(await run()).toMatchObject({ status: 'stopped', processed: 0 })
  expect(await run()).toMatchObject({ status: 'done' })
  expect(reads.batches).toEqual([[urnOf('id-25')]])
})

test.each([
  ['ida', ['renamed']],
  ['..', []],
])('the vanity claim "%s" gives %j', async (address, classifications) => {
  const { run, receipts } = start(1, { as: { mode: 'vanity', profileUrn: null, address } })
  await run()
  expect(receipts()).toEqual(classifications)
})

test.each([
  ['a profile', 1, 200, true, { ok: true, resultSummary: "Refreshed the contact's LinkedIn profile." }],
  [
    'nothing to read',
    0,
    200,
    true,
    { ok: true, resultSummary: "the contact's LinkedIn profile is already up to date." },
  ],
  ['a missing profile', 1, 404, true, { ok: false, errorCode: 'profile_not_found' }],
  ['a failed read', 1, 500, true, { ok: false, errorCode: 'enrich_error' }],
  ['no budget', 1, 200, false, null],
])('a fleet job that finds %s reports just that', async (_, count, status, isGranted, outcome) => {
  const { deps } = start(count, { status })
  expect(
    await runFleetEnrichContact(uuidOf(1), { ...deps, owns: () => true, acquireBudget: async () => isGranted }),
  ).toEqual(outcome)
})
