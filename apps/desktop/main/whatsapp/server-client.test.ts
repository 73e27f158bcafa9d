/*
 * Checks how replies of a fake transport are turned into outcomes, and what happens when no reply
 * comes. Each case goes through `claim`, which shares its request and classification code with the
 * other calls.
 */
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
import type { ServerTransport } from '../server/transport.ts'
import { createWhatsAppServerClient } from './server-client.ts'

const time = createFakeTime()
const claim = (request: ServerTransport['request']) =>
  createWhatsAppServerClient({ transport: { request }, readCredential: () => ({ token: 't' }), time }).claim({
    pairingId: 'p',
  })

// Several rows pin down precedence: a known code beats the status, even 200 or 401, and a `code`
// that is no string gives way to `error`. A 403 means unauthorized only without a code.
test.each([
  [200, { ok: true, connectionId: crypto.randomUUID() }, {}, { kind: 'ok' }],
  [200, { ok: true }, {}, { kind: 'transient', status: 200 }],
  [200, { code: 'whatsapp_connection_revoked' }, {}, { kind: 'revoked' }],
  [409, { code: 1, error: 'whatsapp_owned_by_other_device' }, {}, { kind: 'other_device' }],
  [401, { code: 'whatsapp_device_identity_required' }, {}, { kind: 'identity_required' }],
  [403, { error: 'forbidden' }, {}, { kind: 'transient' }],
  [403, null, {}, { kind: 'unauthorized' }],
  [500, null, { 'x-zenqo-device-credential-rejected': '1' }, { kind: 'unauthorized' }],
  [413, { error: 'large' }, {}, { kind: 'invalid', code: 'large' }],
  [503, null, { 'retry-after': '2' }, { kind: 'transient', retryAfterMs: 2000 }],
  [503, null, { 'retry-after': 'Mon, 05 Jan 2026 09:00:00 GMT' }, { retryAfterMs: null }],
])('%i %j with headers %j is %j', async (status, body, headers, outcome) => {
  expect(await claim(async () => ({ status, headers, text: () => (body ? JSON.stringify(body) : '') }))).toMatchObject(
    outcome,
  )
})

test('a request without an answer is aborted after 45 s', async () => {
  // This request settles only through its abort signal, so the outcome proves that the timeout
  // fired.
  const outcome = claim(({ signal }) => new Promise((_, reject) => signal?.addEventListener('abort', reject)))
  await time.advance(45_000)
  expect(await outcome).toEqual({ kind: 'transient', status: null, retryAfterMs: null })
})
