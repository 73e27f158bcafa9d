import { expect, test, vi } from 'vitest'
import { createFakeServer } from '../testing/fake-server.ts'
import { menuHeader, TRUSTED_FAILED } from './trusted-copy.ts'
import { createTrustedPeople } from './trusted-people.ts'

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

test.each([
  ['requested', '2026-03-05T23:50', 'Request sent yesterday'],
  ['requested', '2026-03-04T23:50', 'Request sent on 4 March'],
  ['accepted', '2026-03-05T23:50', 'Trusted since 5 March'],
  ['accepted', '2026-03-07T08:00', 'Trusted since today'],
] as const)('%s on %s, seen just after midnight on 6 March: %s', (state, since, header) => {
  expect(menuHeader({ state, since }, Date.parse('2026-03-06T00:10'))).toBe(header)
})
