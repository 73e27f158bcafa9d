import { expect, test } from 'vitest'
import { connectRealClient } from '../testing/real-client.ts'

type Bench = Awaited<ReturnType<typeof connectRealClient>>

const message = (id: string) => ({
  key: { remoteJid: 'chat@s.whatsapp.net', id, fromMe: false },
  message: { conversation: id },
  messageTimestamp: 1_700_000_000,
})

async function drop({ dropConnection, host }: Bench) {
  dropConnection()
  await expect.poll(() => host.getState().state).toBe('reconnecting')
}

async function dropDuringDownload(bench: Bench) {
  await drop(bench)
  bench.client.ev.emit('messaging-history.set', { chats: [], contacts: [], messages: [message('old')] })
}

test.each<[string, (bench: Bench) => unknown, string[], { highWaterBytes?: number }?]>([
  ['the application quits', () => {}, ['new']],
  ['the connection drops', drop, ['new']],
  ['the connection drops while a history is downloaded', dropDuringDownload, ['new', 'old']],
  ['the device credential is revoked', ({ host, settle }) => settle(host.stop(), 3000), ['new']],
  ['the outbox is full', ({ client }) => client.ev.flush(), ['new'], { highWaterBytes: 1 }],
])('no message that the client has acknowledged is lost when %s', async (_, end, expected, limits) => {
  const bench = await connectRealClient(limits)
  void bench.client.upsertMessage(message('new'), 'notify')
  await end(bench)
  await bench.settle(bench.host.drain(), 3000)
  await bench.restart()
  const ops = bench.server.events.mock.calls.flatMap(([batch]) => batch.ops)
  expect(ops.flatMap(op => (op.kind === 'messages' ? op.rows.map(row => row.messageId) : []))).toEqual(expected)
})
