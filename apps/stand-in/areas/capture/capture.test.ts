import { randomUUID } from 'node:crypto'
import { EnrichBatchResponse } from '@zenqo/contracts/linkedin/first-pass.ts'
import { IdentityReadResponse } from '@zenqo/contracts/linkedin/identity-reads.ts'
import { expect, test } from 'vitest'
import { serveForTests } from '../../testing/test-server.ts'

const server = serveForTests()
const post = async (path: string, body: object) =>
  (await server.asDevice(`POST /api/extension/v1/${path}`, body)).json()
const poll = (linkedinSessionReady = true) =>
  post('fleet/poll', {
    device: { id: server.deviceId, platform: 'mac_daemon', capabilities: [], linkedinSessionReady },
    claim: false,
  })
const sourceProfileUrn = 'urn:li:fsd_profile:owner'
const connection = (name: string) => ({
  name,
  relationshipType: 'connection',
  attributes: { publicIdentifier: name, linkedinFsdUrn: `urn:li:fsd_profile:${name}`, headline: 'Chef' },
})

test('an arm needs a poll before it, and a late claim changes nothing', async () => {
  const claim = async (path: string, claimSeq: number) =>
    (await server.asDevice(`POST /api/capture/${path}`, { claimSeq })).json()
  expect(await claim('arm', 1)).toEqual({ error: 'device_unbound' })
  await poll()
  expect(await claim('arm', 3)).toHaveProperty('expiresAt')
  expect(await claim('disarm', 2)).toEqual({ error: 'claim_superseded' })
  expect(await claim('disarm', 4)).toEqual({ voided: 1 })
})

test('the connections page shows this Mac as its polls report it', async () => {
  await server.asDevice('POST /api/capture/signin', {})
  const macAfter = async (isReady: boolean) => {
    await poll(isReady)
    return (await (await server.asUser('GET /api/settings/connections')).json()).linkedin.limbs.at(-1)
  }
  expect([await macAfter(false), await macAfter(true)]).toMatchObject([{ state: 'Signed out' }, { state: 'Live' }])
})

test('a pass hands out nothing before its seal, and the same claims to a repeated request', async () => {
  const pass = { sweepId: randomUUID(), sourceProfileUrn }
  const batch = async (body: object) =>
    EnrichBatchResponse.parse(await post('linkedin/enrich/batch', { ...pass, ...body }))
  const exported = { contacts: [connection('ida-berg')], initialEnrichment: pass }
  expect(await post('contacts/bulk', exported)).toMatchObject({ created: 1, initialEnrichmentActive: true })
  expect(await post('contacts/bulk', exported)).toMatchObject({ created: 0, duplicates: 1 })
  expect((await poll()).sync).toEqual({ due: ['self', 'connections', 'profiles'], pass })

  const claim = { operation: 'claim', requestId: randomUUID() }
  expect((await batch(claim)).claims).toEqual([])
  await batch({ operation: 'seal' })
  const { claims } = await batch(claim)
  expect((await batch(claim)).claims).toEqual(claims)
  const submissions = [{ ...claims[0], status: 'available', profile: { summary: 'Cooks.' } }]
  expect(await batch({ ...claim, operation: 'apply', submissions })).toMatchObject({ complete: true })
  expect(await batch(claim)).toMatchObject({ claims: [], acknowledgements: [{ status: 'already_applied' }] })
  expect(await server.query(`SELECT bio FROM contacts WHERE full_name = 'ida-berg'`)).toEqual([{ bio: 'Cooks.' }])
  expect((await poll()).sync).toEqual({ due: ['self'] })
})

test('identity reads take the priority contact first', async () => {
  const identity = async (body: object) =>
    IdentityReadResponse.parse(
      await post('linkedin/enrich/identity', { capability: 'urn-reader-receipts-v1', ...body }),
    )
  await post('contacts/bulk', { contacts: [connection('jon-berg')] })

  const [ida] = await server.query<{ id: string }>(`SELECT id FROM contacts WHERE full_name = 'ida-berg'`)
  const claim = { operation: 'claim', sourceProfileUrn, requestId: randomUUID(), limit: 25, priorityContactId: ida!.id }
  expect((await identity(claim)).claims.map(({ address }) => address)).toEqual(['ida-berg', 'jon-berg'])
})

test('the result for a company that the device does not hold is refused as a lost claim', async () => {
  const result = { type: 'unchanged', linkedinId: 1 }
  expect(await post('linkedin/enrich-company/next', { result })).toMatchObject({
    code: 'COMPANY_ENRICHMENT_CLAIM_LOST',
  })
})
