import { createHash } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Duplex } from 'node:stream'
import * as client from 'baileys'
import { expect, onTestFinished } from 'vitest'
import { WHATSAPP_AUTH_KEY } from '../auth/stored-login.ts'
import { runtimeFromModule } from '../client/runtime-from-module.ts'
import type { WhatsAppHostDeps } from '../host/host-deps.ts'
import { createMemoryVault } from './fixtures.ts'
import { createTestHost } from './test-host.ts'

/** A linked host on the real client. WhatsApp accepts its connection, and then never says a word. */
export async function connectRealClient(overrides: Partial<WhatsAppHostDeps> = {}) {
  const connections: Duplex[] = []
  const sockets: client.WASocket[] = []
  const url = await startSilentServer(connections)
  const module: typeof client = {
    ...client,
    fetchLatestWaWebVersion: async () => ({ version: [2, 0, 0], isLatest: true }),
    makeWASocket(config) {
      const socket = client.makeWASocket({ ...config, waWebSocketUrl: url })
      sockets.push(socket)
      return socket
    },
  }
  const vault = createMemoryVault()
  const creds = { ...client.initAuthCreds(), me: { id: '123:7@s.whatsapp.net' }, account: {} }
  const login = { version: 1, userId: 'first', pairingId: crypto.randomUUID(), creds, keys: {} }
  vault.put(WHATSAPP_AUTH_KEY, JSON.stringify(login, client.BufferJSON.replacer))

  const bench = createTestHost({ vault, loadRuntime: async () => runtimeFromModule(module, bench.time), ...overrides })
  await bench.settle(bench.host.resume())
  await expect.poll(() => sockets[0]?.ws.isOpen).toBe(true)
  return { ...bench, client: sockets[0]!, sockets, dropConnection: () => connections[0]!.destroy() }
}

async function startSilentServer(connections: Duplex[]): Promise<string> {
  const server = createServer().on('upgrade', ({ headers }, connection) => {
    connections.push(connection.on('error', () => {}))
    const accept = createHash('sha1').update(`${headers['sec-websocket-key']}258EAFA5-E914-47DA-95CA-C5AB0DC85B11`)
    connection.write(
      `HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n` +
        `Sec-WebSocket-Accept: ${accept.digest('base64')}\r\n\r\n`,
    )
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    for (const connection of connections) connection.destroy()
    server.close()
  })
  return `ws://127.0.0.1:${(server.address() as AddressInfo).port}`
}
