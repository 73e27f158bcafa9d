import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { expect, test, vi } from 'vitest'
import { isCompanyEnrichmentClaimLostError } from './server-errors.ts'
import { createMacServerPort } from './server-port.ts'
import type { ServerTransportRequest } from './transport.ts'

function start({ status = 200, body = '{}', headers = {} }, token: string | null = 'secret') {
  const sent: ServerTransportRequest[] = []
  const onTokenRejected = vi.fn()
  const transport = {
    request: async (request: ServerTransportRequest) => {
      sent.push(request)
      return { status, headers, text: () => body }
    },
  }
  return { sent, onTokenRejected, port: createMacServerPort(transport, { getToken: () => token, onTokenRejected }) }
}

test('a call carries the credential and returns the parsed body', async () => {
  const { port, sent } = start({ body: '{"allowed":true}' })
  expect(await port.call('/api/x', { method: 'POST', body: '{"a":1}' })).toEqual({ allowed: true })
  expect(await port.callNative('/api/x')).toEqual({ ok: true, data: { allowed: true } })
  expect(sent).toEqual([
    {
      method: 'POST',
      url: `${API_ORIGIN}/api/x`,
      headers: {
        Authorization: 'DeviceToken secret',
        'Content-Type': 'application/json',
        Origin: API_ORIGIN,
      },
      body: '{"a":1}',
    },
    expect.objectContaining({ method: 'GET' }),
  ])
})

test('without a credential nothing is sent', async () => {
  const { port, sent } = start({}, null)
  await expect(port.call('/api/x')).rejects.toMatchObject({ name: 'ServerAuthError', status: 401 })
  await expect(port.getNextEnrichment()).rejects.toMatchObject({ name: 'ServerAuthError', status: 401 })
  expect(await port.callNative('/api/x')).toEqual({
    ok: false,
    error: { kind: 'refused', status: 401, code: 'no_device_token' },
  })
  expect(sent).toHaveLength(0)
})

const REJECTED = { 'x-zenqo-device-credential-rejected': '1' }

test.each([
  // status, headers, body; what `call` throws; what `callNative` returns; how often each reports a refused credential
  [403, {}, '{"error":"device_revoked"}', { name: 'ServerAuthError', status: 403 }, 'device_revoked', [1, 0]],
  [404, REJECTED, 'nothing here', { name: 'ServerAuthError', status: 404 }, null, [1, 1]],
  [403, {}, '{}', { name: 'ServerAuthError', status: 403 }, null, [1, 1]],
  [404, {}, '<html>', { name: 'ServerAuthError', status: 404 }, null, [0, 0]],
  [429, { 'retry-after': '120' }, '{}', { name: 'ServerRateLimitError', retryAfterSeconds: 120 }, null, [0, 0]],
  [429, { 'retry-after': '0' }, '{}', { retryAfterSeconds: 0 }, null, [0, 0]],
  [429, { 'retry-after': 'Thu, 01 Jan 2026 12:00:00 GMT' }, '{}', { retryAfterSeconds: 60 }, null, [0, 0]],
  [429, {}, '{}', { retryAfterSeconds: 60 }, null, [0, 0]],
  [500, {}, '{"code":"X","error":"Y"}', { message: 'server 500: {"code":"X","error":"Y"}', code: 'X' }, 'Y', [0, 0]],
  [500, {}, '{"code":1,"error":"Y"}', { code: 'Y' }, 'Y', [0, 0]],
  [502, {}, 'x'.repeat(300), { message: `server 502: ${'x'.repeat(200)}`, code: null }, null, [0, 0]],
])('status %i with %o and %s', async (status, headers, body, raised, code, refusals) => {
  const { port, onTokenRejected } = start({ status, headers, body })
  await expect(port.call('/api/x')).rejects.toMatchObject(raised)
  expect(onTokenRejected).toHaveBeenCalledTimes(refusals[0]!)
  onTokenRejected.mockClear()
  expect(await port.callNative('/api/x')).toEqual({ ok: false, error: { kind: 'refused', status, code } })
  expect(onTokenRejected).toHaveBeenCalledTimes(refusals[1]!)
})

test('a success that is no JSON is a failure', async () => {
  const { port } = start({ body: '' })
  await expect(port.call('/api/x')).rejects.toThrow()
  expect(await port.callNative('/api/x')).toEqual({
    ok: false,
    error: { kind: 'transport', message: 'response was not JSON' },
  })
})

test('the next profile is the server’s, or none', async () => {
  const last = { type: 'unchanged', linkedinPublicId: 'mara' } as const
  const next = { id: '6f1f64a4-3c58-4e0f-9c1e-2a4b9d3a7c11', linkedinPublicId: 'ida', fullName: 'Ida Berg' }
  const { port, sent } = start({ body: JSON.stringify({ next }) })
  expect(await port.getNextEnrichment(undefined, undefined, last)).toEqual(next)
  expect(JSON.parse(sent[0]!.body!)).toEqual({ hashValue: 'v3:', diff: last })
  const none = start({ status: 404 })
  expect(await none.port.getNextEnrichment()).toBeNull()
  expect(none.onTokenRejected).not.toHaveBeenCalled()
})

test('a profile goes out without the characters that no database stores', async () => {
  const { port, sent } = start({ body: '{}' })
  await port.getNextEnrichment({ contactId: 'a', profile: { headline: 'Chef\0 at \ud800Acme', skills: ['\0'] } })
  expect(JSON.parse(sent[0]!.body!).enriched.profile).toEqual({ headline: 'Chef at \ufffdAcme', skills: [''] })
})

test('a company comes with what the host needs of it', async () => {
  const company = { linkedinId: 7, name: 'Acme', contactCount: 3, payloadHash: null }
  const { port } = start({ body: JSON.stringify({ next: { ...company, priority: 2 } }) })
  expect(await port.getNextCompanyEnrichment()).toEqual(company)
  await expect(start({ body: '{"next":{"name":"Acme"}}' }).port.getNextCompanyEnrichment()).rejects.toThrow()
  const lost = start({ status: 409, body: '{"code":"COMPANY_ENRICHMENT_CLAIM_LOST","message":"Gone"}' })
  const error = await lost.port.getNextCompanyEnrichment().catch((error: unknown) => error)
  expect(isCompanyEnrichmentClaimLostError(error)).toBe(true)
})
