import type { ServerClock } from '@zenqo/contracts/server-clock.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { runAtomicRead } from '../linkedin/atomic/atomic-read.ts'
import type { LinkedInHttpPort } from '../linkedin/http-port.ts'
import type { ServerTransport } from '../server/transport.ts'
import type { KeyValueStore } from '../shell/storage/key-value-store.ts'
import type { SecretsVault } from '../shell/storage/secrets-vault.ts'
import type { MacLocalToolCredentialLifecycle } from './credential-lifecycle.ts'
import { readMacLocalToolCredential } from './credential.ts'
import type { Collaborators } from './executor/collaborators.ts'
import { MacLocalToolHost } from './host.ts'
import { createMacLocalToolMarkerStore } from './markers/marker-store.ts'
import { createPinnedCredentials } from './pinned-credentials.ts'
import { createMacLocalToolServerTransport } from './server-routes.ts'
import { type CookieSource, readMacLocalLinkedInSession, recheckMacLinkedInSession } from './session/live-session.ts'
import { createMacLocalToolSessionAuthority } from './session/session-authority.ts'

export interface LocalToolHostDeps {
  store: KeyValueStore
  vault: SecretsVault
  serverTransport: ServerTransport
  /** Takes no lease of its own: an invocation holds the foreground lease from its first step to its last. */
  linkedinHttp: LinkedInHttpPort
  linkedinSession: CookieSource
  credentialLifecycle: MacLocalToolCredentialLifecycle
  runWithProviderLease: Collaborators['runWithProviderLease']
  serverClock: Pick<ServerClock, 'now'>
  time: Pick<Time, 'now' | 'after'>
}

export function createMacLocalToolHost(deps: LocalToolHostDeps): MacLocalToolHost {
  const {
    store,
    vault,
    serverTransport,
    linkedinHttp: http,
    linkedinSession: session,
    credentialLifecycle,
    time,
  } = deps
  // The server sets when an invocation expires, and this computer's clock can be wrong.
  const serverNow = deps.serverClock.now
  const server = createMacLocalToolServerTransport(serverTransport)
  const recheckSession = (fingerprint: string) => recheckMacLinkedInSession(session, fingerprint)
  const collaborators: Collaborators = {
    server,
    markers: createMacLocalToolMarkerStore(store, { now: serverNow, after: time.after }),
    authority: createMacLocalToolSessionAuthority({
      store,
      strictRead: () => readMacLocalLinkedInSession(session, http),
      recheckSession,
      createSession: server.createSession,
      serverNow,
    }),
    credentials: createPinnedCredentials(() => readMacLocalToolCredential(vault, credentialLifecycle.generation())),
    recheckSession,
    execute: (envelope, csrf) => runAtomicRead(envelope, { http, csrf, time }),
    runWithProviderLease: deps.runWithProviderLease,
    now: serverNow,
  }
  return new MacLocalToolHost(collaborators, serverTransport, credentialLifecycle)
}
