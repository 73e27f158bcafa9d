import { createAccountExportVerifier } from '@zenqo/contracts/account-export-verifier.ts'
import { DeviceTokenMintResponse } from '@zenqo/contracts/devices/device-token.ts'
import { expect, test } from 'vitest'
import { createRouter } from '../http/routes.ts'
import { createOwner } from '../sample/world/owner.ts'
import { accountRoutes } from './account.ts'

const answer = createRouter(accountRoutes())
const { userId, workspaceId } = createOwner('zenqo')
const origin = 'http://localhost'

test('the owner gets a device credential and a whole export, and nobody else does', async () => {
  const mint = await answer(new Request(`${origin}/api/auth/device-token`, { method: 'POST', body: '{}' }))
  expect(DeviceTokenMintResponse.parse(await mint.json())).toMatchObject({ userId, deviceId: expect.any(String) })

  const headers = { 'x-zenqo-expected-user-id': userId, 'x-zenqo-expected-workspace-id': workspaceId }
  const download = await answer(new Request(`${origin}/api/account/export`, { headers }))
  const verifier = createAccountExportVerifier({ userId, workspaceId })
  verifier.append(new Uint8Array(await download.arrayBuffer()))
  expect(verifier.finish().complete.counts).toMatchObject({ contacts: 201 })
  expect((await answer(new Request(`${origin}/api/account/export`))).status).toBe(403)
})
