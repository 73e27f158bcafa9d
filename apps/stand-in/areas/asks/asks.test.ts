import { deskAskSchema, type WireAsk } from '@zenqo/contracts/chat/ask.ts'
import { expect, test, vi } from 'vitest'
import { serveForTests } from '../../testing/test-server.ts'
import { chatWith } from '../../testing/chat-client.ts'
import { askRecords } from './ask-records.ts'

const server = serveForTests()
const { json } = chatWith(server)
const raise = async (name: string): Promise<WireAsk> => (await json('POST /stand-in/asks', name)).ask
const answer = ({ id, actionHash, nonce }: WireAsk, decision = 'approve') =>
  json(`POST /api/asks/${id}/answer`, { decision, proof: 'session', expected: { actionHash, nonce } })
const untilState = (id: string, state: string) =>
  vi.waitFor(async () => expect(deskAskSchema.parse((await json(`GET /api/asks/${id}`)).ask).state).toBe(state), {
    timeout: 10_000,
    interval: 200,
  })

test('an approval counts only for the text that the user saw, and sends it once', async () => {
  const seen = await raise('draft')
  const { draftId } = seen.messagePreviews![0]!
  await json(`PATCH /api/chat/drafts/${draftId}`, { askId: seen.id, expectedRevision: 1, body: 'Edited' })
  const refused = await answer(seen)
  expect(refused).toMatchObject({ http: 409, code: 'ASK_CHANGED' })
  expect(await answer(refused.ask)).toMatchObject({ status: 'accepted', ask: { state: 'claimed' } })
  expect(await answer(refused.ask)).toMatchObject({ code: 'ASK_CLOSED' })
  expect(await json(`PATCH /api/chat/drafts/${draftId}`, { expectedRevision: 2, body: 'Too late' })).toMatchObject({
    http: 409,
  })
  await untilState(seen.id, 'done')
  expect(await server.query('SELECT folder, body_text FROM mailbox_messages WHERE id = $1', [draftId])).toEqual([
    { folder: 'sent', body_text: 'Edited' },
  ])
})

test('an edited invite gets a new version, and becomes the event', async () => {
  const ask = await raise('invite')
  const edit = (change: object) =>
    json(`PATCH /api/asks/${ask.id}/event`, { ...ask.event, ...change, expected: { actionHash: ask.actionHash } })
  expect(await edit({ guests: ['ann'] })).toMatchObject({ code: 'VALIDATION', message: 'ann is not an email address.' })
  const edited = await edit({ title: 'Renamed invite' })
  expect(await edit({})).toMatchObject({ code: 'ASK_CHANGED' })
  await answer(edited.ask)
  await untilState(ask.id, 'done')
  expect(await server.query(`SELECT FROM calendar_events WHERE title = 'Renamed invite'`)).toHaveLength(1)
})

test('an expired ask leaves the list, and one for the phone can only be declined here', async () => {
  const [expired, phone] = [await raise('text'), await raise('phone')]
  const asks = server.context.records(askRecords)
  asks.set(expired.id, { ...asks.get(expired.id)!, expiresAt: Date.now() })
  expect((await json('GET /api/asks/open')).asks).toMatchObject([{ id: phone.id }])
  expect([await answer(expired), await answer(phone), await answer(phone, 'not_now')]).toMatchObject([
    { code: 'ASK_EXPIRED' },
    { http: 403 },
    { status: 'dismissed' },
  ])
})
