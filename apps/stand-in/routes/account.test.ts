import { createAccountExportVerifier } from '@zenqo/contracts/account-export-verifier.ts'
import { DeviceTokenMintResponse } from '@zenqo/contracts/devices/device-token.ts'
import { expect, test } from 'vitest'
import { createRouter } from '../http/routes.ts'
import { createOwner } from '../sample/world/owner.ts'
import { createSessions } from '../sessions/sessions.ts'
import { accountRoutes } from './account.ts'

const owner = createOwner('zenqo')
const sessions = createSessions(owner)
const answer = createRouter(accountRoutes(owner, sessions))
const { userId, workspaceId } = owner
const origin = 'http://localhost'
const authorization = `Bearer ${sessions.tokensOf('session').access_token}`

test('the owner gets a device credential and a whole export, and nobody else does', async () => {
  const mint = { method: 'POST', body: '{}' }
  const credential = await answer(
    new Request(`${origin}/api/auth/device-token`, { ...mint, headers: { authorization } }),
  )
  expect(DeviceTokenMintResponse.parse(await credential.json())).toMatchObject({ userId, deviceId: expect.any(String) })
  expect((await answer(new Request(`${origin}/api/auth/device-token`, mint))).status).toBe(401)

  const headers = {
    authorization,
    'x-zenqo-expected-user-id': userId,
    'x-zenqo-expected-workspace-id': workspaceId,
  }
  const download = await answer(new Request(`${origin}/api/account/export`, { headers }))
  const verifier = createAccountExportVerifier({ userId, workspaceId })
  verifier.append(new Uint8Array(await download.arrayBuffer()))
  expect(verifier.finish().complete.counts).toMatchObject({ contacts: 201 })
  expect((await answer(new Request(`${origin}/api/account/export`, { headers: { authorization } }))).status).toBe(403)
})
