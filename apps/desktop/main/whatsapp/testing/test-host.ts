import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import type { StatusResponse } from '@zenqo/contracts/whatsapp/device-api.ts'
import type { Operation } from '@zenqo/contracts/whatsapp/operations.ts'
import { vi } from 'vitest'
import { readStoredLogin } from '../auth/stored-login.ts'
import type { WhatsAppHostDeps } from '../host/host-deps.ts'
import { createWhatsAppHost } from '../host/host.ts'
import { createWhatsAppLogger } from '../logger.ts'
import { createScriptedRuntime, type ScriptedSocket } from '../scripted/scripted-runtime.ts'
import type { WhatsAppServerClient as Server } from '../server-client.ts'
import { DEFAULT_RECONNECT_CONFIG } from '../session/reconnect-policy.ts'
import { createMemoryVault, temporaryFolder } from './fixtures.ts'

export const verdict = (connection: StatusResponse['connection']) =>
  ({ kind: 'ok', data: { ok: true, connection } }) as const
export const transient = (status: number | null, retryAfterMs: number | null = null) =>
  ({ kind: 'transient', status, retryAfterMs }) as const

/** A server that goes by the highest number of each pairing: what is not above it counts as a repetition. */
function createEventsRoute() {
  const highest = new Map<string, number>()
  /** The ids of the messages, in the order in which they were taken. */
  const stored: string[] = []
  const takeBatch: Server['events'] = async ({ pairingId, seq, ops }) => {
    const ackSeq = Math.max(seq, highest.get(pairingId) ?? -1)
    if (highest.get(pairingId) !== ackSeq) stored.push(...messageIds(ops))
    highest.set(pairingId, ackSeq)
    return { kind: 'ok', data: { ok: true, ackSeq } }
  }
  return { stored, takeBatch }
}
export const messageIds = (ops: Operation[]) =>
  ops.flatMap(op => (op.kind === 'messages' ? op.rows.map(row => row.messageId) : []))

/** A host on the scripted client, a real outbox and a server that accepts everything until a test says otherwise. */
export function createTestHost(overrides: Partial<WhatsAppHostDeps> = {}) {
  const time = createFakeTime()
  const sockets: ScriptedSocket[] = []
  const runtime = createScriptedRuntime(socket => sockets.push(socket))
  const version = vi.spyOn(runtime, 'version')
  const readCredential = vi.fn<WhatsAppHostDeps['readCredential']>(() => ({ userId: 'first' }))
  const { stored, takeBatch } = createEventsRoute()
  const server = {
    claim: vi.fn<Server['claim']>(async () => ({ kind: 'ok', data: { ok: true, connectionId: 'c' } })),
    status: vi.fn<Server['status']>(async () => verdict('active')),
    events: vi.fn(takeBatch),
  }
  const deps: WhatsAppHostDeps = {
    vault: createMemoryVault(),
    outboxDir: temporaryFolder(),
    server,
    readCredential,
    loadRuntime: async () => runtime,
    renderQr: async text => `image:${text}`,
    logger: createWhatsAppLogger(() => {}),
    time,
    reconnectConfig: { ...DEFAULT_RECONNECT_CONFIG, jitter: delayMs => delayMs },
    ...overrides,
  }
  const socket = () => sockets.at(-1)!

  const bench = {
    host: createWhatsAppHost(deps),
    time,
    server,
    stored,
    takeBatch,
    sockets,
    socket,
    version,
    readCredential,
    login: () => readStoredLogin(deps.vault),
    /** Awaits an operation while enough time passes for the auth store's saves. */
    settle: async <Value>(work: Promise<Value>, ms = 100) => (await Promise.all([work, time.advance(ms)]))[0],
    async link() {
      await bench.settle(bench.host.connect())
      socket().showQr('qr')
      socket().link({ id: '123:7@s.whatsapp.net' })
      await time.advance(1100)
      socket().open()
      await time.advance(1000)
    },
    /** Captures one message, and waits for its batch to be sealed. */
    async receive(id: string) {
      socket().emit('messages.upsert', { messages: [{ key: { remoteJid: 'chat@lid', id } }] })
      await time.advance(750)
    },
    async restart(drainMs?: number) {
      await bench.settle(bench.host.drain(), drainMs)
      bench.host = createWhatsAppHost(deps)
      await bench.settle(bench.host.resume())
    },
    postedSeqs: () => server.events.mock.calls.map(([{ seq }]) => seq),
  }
  return bench
}
