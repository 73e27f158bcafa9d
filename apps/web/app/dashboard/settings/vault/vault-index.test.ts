/*
 * Checks how answers of the vault index turn into a list, null or a failure, and how a sign-out
 * settles when its own answer is lost. The fake server answers the latest request, so the order of
 * the calls matters.
 */
import { expect, test } from 'vitest'
import { createFakeServer } from '../testing/fake-server.ts'
import { createVaultIndex, fetchVaultIndex } from './vault-index.ts'

test.each([
  [200, { enabled: true, sites: [] }, []],
  [200, { enabled: 'yes' }, null],
  [403, {}, null],
  [200, { enabled: true }, 'failed'],
  [500, {}, 'failed'],
])('%i with %j gives %j', async (status, body, expected) => {
  const server = createFakeServer()
  // A rejection becomes the string 'failed', which keeps it apart from null, the answer for no
  // vault.
  const index = fetchVaultIndex(server.context.call, {}).catch(() => 'failed')
  await server.last().respond(body, status)
  expect(await index).toEqual(expected)
})

test('a request that hangs fails after 20 seconds', async () => {
  const { context, time } = createFakeServer()
  const index = fetchVaultIndex(context.call, {}).catch(() => 'failed')
  await time.advance(20_000)
  expect(await index).toBe('failed')
})

const site = { origin: 'https://bank.example', label: 'Bank', state: 'signed_in' }
test.each([
  ['gone', [], true],
  ['signing out', [{ ...site, state: 'signing_out' }], true],
  ['as before', [site], false],
])('after a sign-out without an answer the site is %s', async (_, sites, isDone) => {
  const server = createFakeServer()
  const ending = createVaultIndex(server.context).signOut(site.origin)
  // The lost answer makes `signOut` load the index, so the next response goes to that second
  // request.
  await server.last().disconnect()
  await server.last().respond({ enabled: true, sites })
  expect(await ending).toBe(isDone)
})
