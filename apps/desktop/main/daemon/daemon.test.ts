import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
import { createFakeShell } from '../../platform/testing/fake-shell.ts'
import type { ServerTransportRequest } from '../server/transport.ts'
import { createDesktopAttentionStore } from '../shell/attention/attention-store.ts'
import { DEVICE_CREDENTIAL_KEY } from '../shell/credential/stored-credential.ts'
import { createMemoryStore } from '../shell/storage/key-value-store.ts'
import { createSecretsVault } from '../shell/storage/secrets-vault.ts'
import { createUpdater } from '../shell/updates/updater.ts'
import { createDaemon } from './daemon.ts'

const ID = '6f1f64a4-3c58-4e0f-9c1e-2a4b9d3a7c11'
const CREDENTIAL = {
  version: 1,
  deviceToken: 't',
  userId: ID,
  deviceId: ID,
  apiBaseUrl: 'https://a.example',
  expiresAt: 1,
}

const NO_ENGINE = {
  client: null,
  http: null,
  localToolHttp: null,
  session: null,
  readiness: null,
  runWithForegroundProviderLease: null,
}

function start(answer: { status: number; body: unknown }) {
  const shell = createFakeShell()
  const time = createFakeTime()
  const durable = createMemoryStore()
  const vault = createSecretsVault(shell.keychain, `${shell.process.userDataDirectory}/vault`)
  vault.put(DEVICE_CREDENTIAL_KEY, JSON.stringify(CREDENTIAL))
  const requests: ServerTransportRequest[] = []
  let reprovisions = 0
  const daemon = createDaemon({
    shell,
    time,
    vault,
    connectHost: { ensureFeedLoaded: async () => {} },
    engine: NO_ENGINE,
    storage: { durable, engine: { persistent: durable }, ephemeral: createMemoryStore() },
    transport: {
      async request(request) {
        requests.push(request)
        return { status: answer.status, headers: {}, text: () => JSON.stringify(answer.body) }
      },
    },
    updates: createUpdater({ shell, time }),
    connectionsAttention: createDesktopAttentionStore(),
    devlog: () => {},
    requestReprovision: () => reprovisions++,
    openWindowAction() {},
    installUpdate() {},
    openMainWindow() {},
  })
  return { shell, time, durable, daemon, requests, reprovisions: () => reprovisions }
}

test('it shows what the last start left, and that it looks at LinkedIn no longer than 20 s', async () => {
  const { daemon, durable, shell, time } = start({ status: 200, body: {} })
  await durable.set('connections:last-sync', '1767600000000')
  await durable.set('linkedin:ever-connected', '1')
  daemon.start()
  await time.advance(19_999)
  expect(shell.process.loginItem.opensAtLogin).toBe(true)
  expect(daemon.status.get()).toMatchObject({
    lastSyncAt: 1767600000000,
    everConnected: true,
    sessionCheck: 'checking',
  })
  await time.advance(1)
  expect(daemon.status.get().sessionCheck).toBe('settled')

  await daemon.shutdown()
  expect(time.waiting).toBe(0)
})

test('an owed sign-in record goes out with the next fleet poll', async () => {
  const { daemon, durable, requests, time } = start({ status: 200, body: {} })
  await durable.set('signin:owed', '1')
  daemon.start()
  await time.advance(8000)
  expect(requests.map(({ url, headers }) => [new URL(url).pathname, headers['Authorization']])).toEqual([
    ['/api/capture/signin', 'DeviceToken t'],
  ])
  await daemon.shutdown()
})

test.each([
  [{ ticket: 'x'.repeat(20), expiresAt: '2026-01-05T10:00:00Z', authorizeUrl: 'https://a.example/' }, true],
  [{ ticket: 'short', expiresAt: '2026-01-05T10:00:00Z', authorizeUrl: 'https://a.example/' }, false],
])('a ticket is taken when it is whole (case %#)', async (body, fits) => {
  const { daemon, requests } = start({ status: 200, body })
  expect((await daemon.createOauthTicket('slack', '')).ok).toBe(fits)
  expect(requests[0]!.body).toBe('{"provider":"slack"}')
})

test('a refused credential asks for a new one', async () => {
  const { daemon, reprovisions } = start({ status: 403, body: {} })
  expect(await daemon.createOauthTicket('google')).toEqual({ ok: false, error: { kind: 'ticket-unavailable' } })
  expect(reprovisions()).toBe(1)
  expect(daemon.status.get()).toMatchObject({ state: 'idle', detail: 'sign in to zenqo again' })
})
