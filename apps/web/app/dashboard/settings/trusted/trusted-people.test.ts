import type { CirclePeople, CircleTrustedRow } from '@zenqo/contracts/circle.ts'
import { expect, test, vi } from 'vitest'
import { createFakeServer } from '../testing/fake-server.ts'
import { menuHeader, TRUSTED_FAILED } from './trusted-copy.ts'
import { createTrustedPeople, type CircleResult, type TrustedPeople } from './trusted-people.ts'

const REQUEST = { linkId: crypto.randomUUID(), name: 'Amara Okafor', how: 'number' }
const PEOPLE = { requests: [REQUEST], trusted: [], suggestions: [], blocked: [], suggestMe: true, handle: null }

test.each([
  [429, { error: { code: 'limited', message: 'Slow down.' } }, 'Slow down.'],
  [500, { error: { code: 'sql', message: 'relation does not exist' } }, TRUSTED_FAILED],
  [401, {}, TRUSTED_FAILED],
])('a failure with %i changes no list and puts the switch back', async (status, body, message) => {
  const server = createFakeServer()
  const onSignedOut = vi.fn()
  const circle = createTrustedPeople(server.context, onSignedOut)
  void circle.load()
  await server.last().respond(PEOPLE)

  const results = Promise.all([circle.decline(REQUEST.linkId), circle.suggestMe(false)])
  expect(circle.getState().people?.suggestMe).toBe(false)
  for (const request of server.requests.slice(1)) await request.respond(body, status)
  expect(await results).toEqual([
    { ok: false, message },
    { ok: false, message },
  ])
  expect(circle.getState().people).toEqual(PEOPLE)
  expect(onSignedOut.mock.calls.length > 0).toBe(status === 401)
})

const friend = (state: CircleTrustedRow['state']): CircleTrustedRow => ({
  linkId: crypto.randomUUID(),
  name: 'Felix Moreau',
  number: null,
  state,
  since: '2026-03-05T10:00:00Z',
})
const [FRIEND, ASKED] = [friend('accepted'), friend('requested')]
const [BLOCKED, NEWLY_BLOCKED] = [1, 2].map(() => ({ blockId: crypto.randomUUID(), name: 'Ivo Brandt', number: null }))
const BEFORE = { ...PEOPLE, trusted: [FRIEND], suggestions: [{ suggestionId: 's', name: 'Ada' }], blocked: [BLOCKED!] }
const connect = (circle: TrustedPeople) => circle.request({ suggestionId: 's' })
const block = (circle: TrustedPeople) => circle.block(FRIEND.linkId)

test.each<[string, boolean, (circle: TrustedPeople) => Promise<CircleResult>, Partial<CirclePeople>]>([
  ['a request', true, connect, { suggestions: [], trusted: [FRIEND, ASKED] }],
  ['a request that never arrived', false, connect, {}],
  ['an accept', true, circle => circle.accept(ASKED.linkId), { trusted: [FRIEND, ASKED] }],
  ['a removal', true, circle => circle.remove(FRIEND.linkId), { trusted: [] }],
  ['a removal that never arrived', false, circle => circle.remove(FRIEND.linkId), {}],
  ['a block', true, block, { trusted: [], blocked: [BLOCKED!, NEWLY_BLOCKED!] }],
  ['a block of a person whom another device removed', false, block, { trusted: [] }],
  ['an unblock', true, circle => circle.unblock(BLOCKED!.blockId), { blocked: [] }],
  ['a setting', true, circle => circle.suggestMe(false), { suggestMe: false }],
])('%s without an answer counts as done: %s', async (_, ok, act, changes) => {
  const server = createFakeServer()
  const circle = createTrustedPeople(server.context, vi.fn())
  void circle.load()
  await server.last().respond(BEFORE)
  const result = act(circle)
  await server.last().disconnect()
  const after = { ...BEFORE, ...changes }
  await server.last().respond(after)
  expect(await result).toMatchObject({ ok })
  expect(circle.getState().people).toEqual(after)
})

test.each([
  ['requested', '2026-03-05T23:50', 'Request sent yesterday'],
  ['requested', '2026-03-04T23:50', 'Request sent on 4 March'],
  ['accepted', '2026-03-05T23:50', 'Trusted since 5 March'],
  ['accepted', '2026-03-07T08:00', 'Trusted since today'],
] as const)('%s on %s, seen just after midnight on 6 March: %s', (state, since, header) => {
  expect(menuHeader({ state, since }, Date.parse('2026-03-06T00:10'))).toBe(header)
})
