import { deflateSync } from 'node:zlib'
import * as client from 'baileys'
import { expect, test } from 'vitest'
import { connectRealClient } from '../testing/real-client.ts'

type Bench = Awaited<ReturnType<typeof connectRealClient>>

const CHAT = '5@s.whatsapp.net'
const postedOps = ({ server }: Bench) => server.events.mock.calls.flatMap(([batch]) => batch.ops)
const postedMessages = (bench: Bench) =>
  postedOps(bench).flatMap(op => (op.kind === 'messages' ? op.rows.map(row => row.messageId) : []))
const message = (id: string) => ({
  key: { remoteJid: CHAT, id, fromMe: false },
  message: { conversation: id },
  messageTimestamp: 1_700_000_000,
})

async function drop({ dropConnection, host }: Bench) {
  dropConnection()
  await expect.poll(() => host.getState().state).toBe('reconnecting')
}

function finishDownload({ client }: Bench) {
  client.ev.emit('messaging-history.set', { chats: [], contacts: [], messages: [message('old')] })
}

test.each<[string, (bench: Bench) => unknown, string[], { highWaterBytes?: number }?]>([
  ['the application quits', () => {}, ['new']],
  ['the connection drops', drop, ['new']],
  ['the connection drops during a download', bench => drop(bench).then(() => finishDownload(bench)), ['new', 'old']],
  ['the device credential is revoked', ({ host, settle }) => settle(host.stop(), 3000), ['new']],
  ['the outbox is full during a download', finishDownload, ['new', 'old'], { highWaterBytes: 1 }],
])('no message that the client has acknowledged is lost when %s', async (_, end, expected, limits) => {
  const bench = await connectRealClient(limits)
  void bench.client.upsertMessage(message('new'), 'notify')
  await end(bench)
  await bench.restart(3000)
  expect(postedMessages(bench)).toEqual(expected)
})

test('a history that was announced but not downloaded is downloaded at the next connection', async () => {
  const bench = await connectRealClient()
  const { HistorySync, Message, WebMessageInfo } = client.proto
  const syncType = HistorySync.HistorySyncType.RECENT
  const history = HistorySync.encode({
    syncType,
    conversations: [{ id: CHAT, messages: [{ message: message('old') }] }],
  })
  const historySyncNotification = { syncType, initialHistBootstrapInlinePayload: deflateSync(history.finish()) }
  const type = Message.ProtocolMessage.Type.HISTORY_SYNC_NOTIFICATION
  const announcement = WebMessageInfo.fromObject({
    key: { remoteJid: CHAT, id: 'announcement', fromMe: true },
    message: { protocolMessage: { type, historySyncNotification } },
  })
  bench.client.ev.emit('messages.upsert', { messages: [announcement as client.WAMessage], type: 'append' })
  await bench.restart(3000)
  bench.sockets[1]!.ev.emit('connection.update', { connection: 'open' })
  await expect.poll(() => bench.time.advance(750).then(() => postedMessages(bench))).toContain('old')
})

test('events that the client would merge arrive in order, with their own times and counts', async () => {
  const bench = await connectRealClient()
  const { ev, upsertMessage } = bench.client
  const [first, second] = [message('A'), message('B')]
  ev.buffer()
  ev.emit('messaging-history.set', { chats: [{ id: CHAT, unreadCount: 3 }], contacts: [], messages: [] })
  await upsertMessage(first, 'append')
  await upsertMessage(second, 'append')
  ev.emit('messages.update', [{ key: first.key, update: { status: 4, messageTimestamp: 1_800_000_000 } }])
  const reaction = { reactionMessage: { key: second.key, text: '👍' } }
  await upsertMessage({ ...message('C'), message: reaction }, 'append')
  const revoke = { protocolMessage: { key: second.key, type: client.proto.Message.ProtocolMessage.Type.REVOKE } }
  await upsertMessage({ ...message('D'), message: revoke }, 'append')
  ev.emit('chats.update', [{ id: CHAT, unreadCount: 0 }])
  await upsertMessage(message('E'), 'append')
  await bench.time.advance(750)
  const ts = '2023-11-14T22:13:20.000Z'
  expect(postedOps(bench)).toMatchObject([
    { kind: 'chats', rows: [{ unreadCount: 3 }] },
    { kind: 'messages', rows: [{ messageId: 'A', ts }] },
    { kind: 'chat_updates', rows: [{ unreadCount: 4 }] },
    { kind: 'messages', rows: [{ messageId: 'B', ts }] },
    { kind: 'chat_updates', rows: [{ unreadCount: 5 }] },
    { kind: 'chat_updates', rows: [{ unreadCount: 4 }] },
    { kind: 'messages', rows: [{ messageId: 'C', messageType: 'reaction' }] },
    { kind: 'reactions', rows: [{ messageId: 'B', emoji: '👍' }] },
    { kind: 'messages', rows: [{ messageId: 'D', messageType: 'system' }] },
    { kind: 'message_revokes', messageIds: ['B'] },
    { kind: 'chat_updates', rows: [{ unreadCount: 0 }] },
    { kind: 'messages', rows: [{ messageId: 'E', ts }] },
    { kind: 'chat_updates', rows: [{ unreadCount: 1 }] },
  ])
})
