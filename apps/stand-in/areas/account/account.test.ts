/*
 * Checks the account's routes through a running test server: the export against the verifier from
 * the contracts, and the refusal of device tokens by using them on a route that needs one. The
 * second test builds up its state step by step, so the order of its calls matters.
 */
import { createAccountExportVerifier } from '@zenqo/contracts/account-export-verifier.ts'
import { DeviceTokenMintResponse } from '@zenqo/contracts/devices/device-token.ts'
import { expect, test } from 'vitest'
import { serveForTests } from '../../testing/test-server.ts'

const server = serveForTests()

test('the export is whole, and only for a caller that names the account', async () => {
  const { userId, workspaceId } = server.context.owner
  const download = await server.asUser('GET /api/account/export')
  const verifier = createAccountExportVerifier({ userId, workspaceId })
  verifier.append(new Uint8Array(await download.arrayBuffer()))
  // Selects no columns, since only the number of rows is compared.
  const contacts = (await server.query('SELECT FROM contacts')).length
  expect(verifier.finish().complete.counts).toMatchObject({ contacts })
  const forOther = await server.asUser('GET /api/account/export', undefined, { 'x-zenqo-expected-user-id': 'other' })
  // The signed-in caller that names another user gets 403, the one without a sign-in 401.
  expect([forOther.status, (await server.call('GET /api/account/export')).status]).toEqual([403, 401])
})

test('a refused token stays refused, while a new one works unless the device itself is refused', async () => {
  const deviceId = crypto.randomUUID()
  // Each call mints for the same device, which lets the test tell a refused token from a refused
  // device.
  const mint = async () =>
    DeviceTokenMintResponse.parse(await (await server.asUser('POST /api/auth/device-token', { deviceId })).json())
  const statusFor = async ({ deviceToken }: { deviceToken: string }) =>
    (
      await server.call(
        'POST /api/oauth/native/ticket',
        { provider: 'google' },
        { authorization: `DeviceToken ${deviceToken}` },
      )
    ).status
  const first = await mint()
  expect([await statusFor(first), await statusFor({ deviceToken: 'made-up' })]).toEqual([200, 401])

  await server.call(`PUT /stand-in/devices/${deviceId}/refusal`, 'token')
  // The token minted after the refusal works, while the earlier one, known but refused, gets 403
  // and not the 401 of a made-up token.
  expect([await statusFor(await mint()), await statusFor(first)]).toEqual([200, 403])
  await server.call(`PUT /stand-in/devices/${deviceId}/refusal`, 'device')
  expect(await statusFor(await mint())).toBe(403)
})
