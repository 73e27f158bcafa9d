/*
 * Takes one WhatsApp connection through its life on a test server: reports without a claim, the
 * claim, the first link, a second device, a repeated batch, a logout, a disconnect and a new
 * claim. Server and pairing id are shared, and each step relies on the row that the steps before
 * it left behind.
 */
import { expect, test } from 'vitest'
import { serveForTests } from '../../testing/test-server.ts'

const server = serveForTests()
const pairingId = crypto.randomUUID()
const LINKED_AT = '2026-01-05T09:00:00.000Z'

const post = async (route: string, body: object, headers = {}) =>
  (await server.asDevice(`POST /api/device/v1/whatsapp/${route}`, { pairingId, ...body }, headers)).json()
const report = async (state: string, headers = {}) =>
  (
    await post(
      'status',
      { state, meJid: null, lastCloseCode: null, pendingBatches: 0, lastConnectedAt: LINKED_AT },
      headers,
    )
  ).connection
/**
 * Each upload has the same pairing and seq 5, hence the same journal key; `chatJid` shows which
 * copy was kept.
 */
const upload = (chatJid: string) => post('events', { seq: 5, ops: [{ kind: 'chat_clear', chatJid }] })

const settingsEntry = async () =>
  (await (await server.asUser('GET /api/settings/connections')).json()).apps.find(
    (app: { kind: string }) => app.kind === 'whatsapp',
  )

test('only a claim creates or revives the connection, and its owner’s batches are kept once', async () => {
  // The second report shows that the first one didn't create a connection.
  expect([await report('connected'), await report('connected')]).toEqual(['absent', 'absent'])
  const { connectionId } = await post('claim', {})
  // A claim leaves `linkedAt` null, so the settings show no connection until the next report
  // supplies `LINKED_AT`.
  expect(await settingsEntry()).toMatchObject({ connectionId: null })
  expect(await report('connected')).toBe('active')
  expect(await settingsEntry()).toMatchObject({ connectionId, readingSince: LINKED_AT })

  // The second device sends the same pairing id, so the refusal comes from the device alone.
  const { deviceToken } = server.context.devices.mint(crypto.randomUUID())
  expect(await report('connected', { authorization: `DeviceToken ${deviceToken}` })).toBe('other_device')
  expect([await upload('first@lid'), await upload('again@lid')]).toEqual(
    Array.from({ length: 2 }, () => ({ ok: true, ackSeq: 5 })),
  )
  expect(await (await server.call('GET /stand-in/whatsapp/journal')).json()).toMatchObject([
    { ops: [{ chatJid: 'first@lid' }] },
  ])

  await report('logged_out')
  expect(await settingsEntry()).toMatchObject({ needsAttention: true })
  await server.asUser('POST /api/connections/mcp/disconnect', { connectionId })
  expect([await report('connected'), await report('connected')]).toEqual(['revoked', 'revoked'])
  expect(await upload('late@lid')).toMatchObject({ code: 'whatsapp_connection_revoked' })
  expect(await post('claim', {})).toMatchObject({ connectionId })
  // `pairing` saves the row as `degraded`, yet the verdict is `active`: it depends on the owner
  // and on revocation, not on the connection's health.
  expect(await report('pairing')).toBe('active')
})
