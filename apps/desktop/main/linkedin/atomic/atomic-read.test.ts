/*
 * Runs atomic reads against a site made for tests and checks what a caller gets back. Most tests
 * go through `read`, which runs an envelope, binds the outcome into a receipt, parses that with
 * the contract's schema and unwraps the result. Since `read` insists on success, tests of failures
 * use `receiptOf` or `run`. Ids found by one read are fed into the next, and the site's request
 * count shows which reads never reached it.
 */
import { linkedinAtomicReadBoundTerminalReceiptSchema } from '@zenqo/contracts/linkedin/atomic-read/receipts.ts'
import type { AtomicReadEnvelope, AtomicReadOperation } from '@zenqo/contracts/linkedin/atomic-read/requests.ts'
import type { AtomicReadSuccessResult } from '@zenqo/contracts/linkedin/atomic-read/results.ts'
import { systemTime } from '@zenqo/contracts/time.ts'
import { expect, test } from 'vitest'
import { siteForTests } from '../testing/stand-in-site.ts'
import { runAtomicRead } from './atomic-read.ts'
import { linkedInAtomicReadBoundTerminalReceipt } from './receipt.ts'

const site = siteForTests()
/**
 * Has to come back unchanged in the receipt's request identity, which `read` checks.
 */
const BINDING = 'b'.repeat(64)

/**
 * Takes `unknown`, so that a test can also pass an envelope that the types forbid. The CSRF token
 * is asked for anew on each run.
 */
const run = (envelope: unknown) => runAtomicRead(envelope, { http: site.http, csrf: site.csrf(), time: systemTime })

async function receiptOf(envelope: AtomicReadEnvelope) {
  const receipt = await linkedInAtomicReadBoundTerminalReceipt(envelope, BINDING, await run(envelope))
  // Throws if the receipt breaks the contract, so failed reads have their receipts checked as
  // well.
  return linkedinAtomicReadBoundTerminalReceiptSchema.parse(receipt)
}

/** The result of a read that ended in a valid, bound receipt. */
async function read<Operation extends AtomicReadOperation>(
  operation: Operation,
  input: Extract<AtomicReadEnvelope, { operation: Operation }>['input'],
) {
  // The cast is needed because TypeScript does not tie a generic operation to its own input.
  const receipt = await receiptOf({ operation, input } as AtomicReadEnvelope)
  // `done` speaks of the read as a whole. A collection of evidence is done even when items in it
  // have failed.
  expect(receipt).toMatchObject({ status: 'done', errorCode: null, requestIdentity: { invocationBinding: BINDING } })
  return receipt.resultJson as Extract<AtomicReadSuccessResult, { operation: Operation }>
}

/** The site's first stranger shares 23 connections with the owner. */
async function firstStranger() {
  const { data, relationshipSubjects } = await read('search_people', { keywords: ',', network: ['S'] })
  // The two lists run in parallel: the first subject id belongs to the first person.
  return { ...data[0]!, relationshipSubjectId: relationshipSubjects![0]!.relationshipSubjectId }
}

test('a place name resolves to a geo id that filters a search', async () => {
  const { data: place } = await read('resolve_location', { query: 'hamburg' })
  // Narrows the union so that `geoId` can be used below, and names the other kind if the place did
  // not resolve.
  if (place.kind !== 'resolved') throw new Error(`Hamburg is ${place.kind}`)
  const { data: people } = await read('search_people', { keywords: 'Germany', network: ['F'], geoUrns: [place.geoId] })
  // The set folds equal places into one, so a single person from elsewhere fails the test, and so
  // does an empty result.
  expect(new Set(people.map(person => person.location))).toEqual(new Set(['Hamburg, Germany']))
  expect(people[0]).toMatchObject({ degree: '1st', photoUrl: expect.stringContaining('shrink_400_400') })

  // An ambiguous name and an unknown one are both successful reads. The caller tells them apart by
  // `kind`, not by an error code.
  expect((await read('resolve_location', { query: 'Paris' })).data).toMatchObject({ kind: 'ambiguous' })
  expect((await read('resolve_location', { query: 'Parma' })).data).toEqual({ kind: 'miss' })
})

test('a search reads as many pages as it asks for, and a search by title alone has a valid report', async () => {
  const before = await site.requestCount()
  const { data, relationshipSubjects } = await read('search_people', { keywords: 'a', pageCount: 3 })
  // Three pages of ten people, a subject id for each person, and exactly one request per page.
  expect([data.length, relationshipSubjects?.length, (await site.requestCount()) - before]).toEqual([30, 30, 3])
  expect((await read('search_people', { keywords: '', title: 'Head' })).data).not.toHaveLength(0)
  // No match is a success with an empty list, not a failure.
  expect((await read('search_people', { keywords: 'nobody-has-this-name' })).data).toEqual([])
})

test('shared connections page to their reported total, and agree with the names on the card', async () => {
  const { relationshipSubjectId, mutualConnections } = await firstStranger()
  const pages = []
  for (const page of [1, 2, 3]) pages.push(await read('find_relationship_candidates', { relationshipSubjectId, page }))
  // 10 + 10 + 3 makes the reported 23, so `hasMore` turns false on the third page while the total
  // stays the same on each.
  expect(pages.map(({ data, hasMore, reportedTotal }) => [data.length, hasMore, reportedTotal])).toEqual([
    [10, true, 23],
    [10, true, 23],
    [3, false, 23],
  ])
  // For arrays `toMatchObject` compares the length too, so the card must name exactly two people,
  // in the order of the list.
  expect(pages[0]!.data.slice(0, 2)).toMatchObject(mutualConnections)
  expect(pages[0]!.data.some(person => person.othersCount)).toBe(true)
})

test('a search through a connector finds the people whom they share, with the attested URL', async () => {
  const { relationshipSubjectId, publicId } = await firstStranger()
  const shared = await read('find_relationship_candidates', { relationshipSubjectId, page: 1 })
  // The first shared person becomes the connector. A search through that person has to lead back
  // to the stranger from whom the ids came.
  const connectionOf = shared.relationshipSubjects![0]!.relationshipSubjectId
  const found = await read('search_people', { keywords: '', network: ['S'], connectionOf })
  expect(found.data[0]?.publicId).toBe(publicId)
  expect(found.scopeUrls).toEqual([expect.stringContaining(connectionOf)])
})

test('a profile is read by vanity name or member id, and a failed evidence item does not stop the next', async () => {
  const stranger = await firstStranger()
  // The field is called `publicId`, but a member id is passed here. The evidence read below uses
  // the vanity name for the same person.
  const { data: profile } = await read('get_profile', { publicId: stranger.relationshipSubjectId })
  expect(profile).toMatchObject({ fullName: stranger.name, headline: stranger.headline, location: stranger.location })
  expect(profile.pastExperience?.map(position => position.isCurrent)).toEqual([true, false])

  const { data } = await read('collect_candidate_evidence', {
    reads: [
      { index: 0, operation: 'get_profile', publicId: 'nobody' },
      { index: 1, operation: 'get_profile', publicId: stranger.publicId },
      { index: 2, operation: 'find_relationship_candidates', relationshipSubjectId: stranger.relationshipSubjectId },
    ],
  })
  // The unknown profile fails alone. Its error stays in its own place, and the two items after it
  // are still read.
  expect(data).toMatchObject([
    { errorCode: 'profile_not_found' },
    { data: { fullName: stranger.name } },
    { status: 'done' },
  ])
})

test('after a checkpoint the remaining evidence items are cancelled without a request', async () => {
  await site.setMood('denied')
  // Counted as a difference, so that requests made earlier do not matter.
  const before = await site.requestCount()
  const reads = ['a', 'b', 'c'].map((publicId, index) => ({ index, operation: 'get_profile' as const, publicId }))
  const { data } = await read('collect_candidate_evidence', { reads })
  expect(data).toMatchObject([
    { errorCode: 'checkpoint_required' },
    { errorCode: 'cancelled' },
    { errorCode: 'cancelled' },
  ])
  // Only the first item reached the site. Its checkpoint cancelled the other two, which keep their
  // places in the result.
  expect((await site.requestCount()) - before).toBe(1)
})

test.each([
  ['expired', 'no_session'],
  ['sign-in-wall', 'no_session'],
  ['checkpoint', 'checkpoint_required'],
  ['rate-limited', 'rate_limited'],
  ['gone', 'descriptor_broken'],
])('when the site is %s, a search fails with %s and keeps its facet report', async (mood, errorCode) => {
  await site.setMood(mood)
  // Uses `receiptOf`, since `read` would reject the failed status. The receipt must still carry
  // the facet report in its result.
  const receipt = await receiptOf({ operation: 'search_people', input: { keywords: 'a' } })
  expect(receipt).toMatchObject({ status: 'failed', errorCode, resultJson: { facetReport: expect.anything() } })
  // Another operation must give the same code, so the mapping does not belong to the search alone.
  expect(await run({ operation: 'resolve_location', input: { query: 'Oslo' } })).toMatchObject({ errorCode })
})

test('a paywall marks the results as capped, and is never taken for an empty page', async () => {
  await site.setMood('paywall')
  const search = (page: number) => run({ operation: 'search_people', input: { keywords: 'a', page } })
  expect(await search(1)).toMatchObject({ ok: true, providerCode: 'sdui:search_capped' })
  // The first page still succeeds and carries the code as a mark. The second is an error, because
  // an empty success would look like the end of the results.
  expect(await search(2)).toMatchObject({ errorCode: 'unrecognized_response', providerCode: 'sdui:search_capped' })
})

test.each([
  [{ keywords: 'a', pageCount: 9 }, 'rate_limited'],
  [{ keywords: 'a', sort: 'name' }, 'bad_payload'],
])('the search %j fails with %s before any request', async (input, errorCode) => {
  const before = await site.requestCount()
  // The code `rate_limited` comes from the reader itself here: nine pages are refused before the
  // site is asked, as the unchanged count shows. An unknown sort is refused as a bad payload.
  expect(await run({ operation: 'search_people', input })).toMatchObject({ errorCode })
  expect(await site.requestCount()).toBe(before)
})
