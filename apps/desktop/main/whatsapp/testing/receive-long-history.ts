import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { systemTime } from '@zenqo/contracts/time.ts'
import { createFakeShell } from '../../../platform/testing/fake-shell.ts'
import type { ServerTransport } from '../../server/transport.ts'
import { createSecretsVault } from '../../shell/storage/secrets-vault.ts'
import { printLongestBlock } from '../../testing/longest-block.ts'
import type { SocketEvents } from '../client/runtime.ts'
import { createWhatsAppHost } from '../host/host.ts'
import { createWhatsAppLogger } from '../logger.ts'
import { createScriptedRuntime } from '../scripted/scripted-runtime.ts'
import { createWhatsAppServerClient } from '../server-client.ts'

// Links a phone whose history of 100,000 messages comes at once, and uploads it.

const CHATS = 5000
const MESSAGES = 100_000
const USER = { token: 'token', userId: 'user' }

/** To the claim, the status and the batches alike. */
const ANSWER = { ok: true, connectionId: crypto.randomUUID(), connection: 'active' }

const history = createHistory()

await printLongestBlock(async folder => {
  const shell = createFakeShell({ process: { userDataDirectory: folder } })
  let finish = () => {}
  const uploaded = new Promise<void>(resolve => (finish = resolve))
  let missing = MESSAGES

  const transport: ServerTransport = {
    async request({ url, body = '' }) {
      await nextTurn()
      if (url.endsWith('/events')) missing -= countMessages(body)
      if (missing === 0) finish()
      // The server's work is no part of the host's.
      await nextTurn()
      return { status: 200, headers: {}, text: () => JSON.stringify({ ...ANSWER, ackSeq: seqOf(body) }) }
    },
  }
  const host = createWhatsAppHost({
    vault: createSecretsVault(shell.keychain, join(folder, 'vault')),
    outboxDir: join(folder, 'outbox'),
    server: createWhatsAppServerClient({ transport, readCredential: () => USER, time: systemTime }),
    readCredential: () => USER,
    loadRuntime: async () =>
      createScriptedRuntime(socket => {
        setImmediate(() => {
          if (!socket.creds.account) return socket.link({ id: '46701740605:7@s.whatsapp.net' })
          socket.open()
          socket.emit('messaging-history.set', history)
        })
      }),
    renderQr: async text => text,
    logger: createWhatsAppLogger(console.error),
    time: systemTime,
  })
  await host.connect()
  await uploaded
  await host.drain()
})

// Without parsing, which is the server's work. A constant would not be set yet while the program above runs.
function seqOf(batch: string) {
  return Number(/"seq":(\d+)/.exec(batch)?.[1] ?? 0)
}
function countMessages(batch: string) {
  return batch.split('"messageId":').length - 1
}

function createHistory(): SocketEvents['messaging-history.set'] {
  const chats = Array.from({ length: CHATS }, (_, chat) => ({ id: `4670${1_000_000 + chat}@s.whatsapp.net` }))
  return {
    chats: chats.map(({ id }) => ({ id, name: `Chat ${id}`, unreadCount: 1 })),
    contacts: chats.map(({ id }) => ({ id, name: `Name ${id}`, notify: id })),
    messages: Array.from({ length: MESSAGES }, (_, message) => ({
      key: {
        remoteJid: chats[message % CHATS]!.id,
        id: `3EB0${message.toString(16).padStart(18, '0')}`,
        fromMe: false,
      },
      message: {
        extendedTextMessage: { text: `Message ${message}: ${'shall we meet at the harbour? '.repeat(message % 6)}` },
      },
      messageTimestamp: 1_700_000_000 + message,
      pushName: `Name ${message % CHATS}`,
    })),
  }
}
