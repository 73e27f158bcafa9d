/*
 * Follows the last free invitation slot as it is taken, asked for again and released. The sample's
 * joined invitation already holds slot 1 of the two.
 */
import { expect, test } from 'vitest'
import { serveForTests } from '../../testing/test-server.ts'

const server = serveForTests()

const invite = async (requestId: string, email: string) =>
  (await server.asUser('POST /api/identity/invitations', { requestId, email })).json()
const occupancy = () => server.query("SELECT slot FROM member_invite_occupancy WHERE state <> 'revoked' ORDER BY slot")

test('a repeated request takes one slot, and revoking frees it', async () => {
  const requestId = crypto.randomUUID()
  const { invitationId } = await invite(requestId, 'mara@example.com')
  expect(await invite(requestId, 'mara@example.com')).toEqual({ invitationId, accepted: true })
  // A new request id asks for a slot of its own, and both are in use.
  expect(await invite(crypto.randomUUID(), 'noor@example.com')).toMatchObject({ error: { code: 'no_slot' } })
  expect(await occupancy()).toEqual([{ slot: 1 }, { slot: 2 }])

  await server.asUser('DELETE /api/identity/invitations', { invitationId })
  expect(await occupancy()).toEqual([{ slot: 1 }])
  // A revoked invitation no longer blocks its address, but its request id stays spent, hence the
  // new one.
  expect(await invite(crypto.randomUUID(), 'mara@example.com')).toMatchObject({ accepted: true })
})
