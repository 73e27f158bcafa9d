import type { Time } from '@zenqo/contracts/time.ts'
import type { FakeShell } from '../../../platform/testing/fake-shell.ts'
import { startFakeEngine } from '../../linkedin/testing/fake-engine.ts'
import { uuidOf } from '../../linkedin/testing/payloads.ts'
import { createDesktopAttentionStore } from '../../shell/attention/attention-store.ts'
import { DEVICE_CREDENTIAL_KEY } from '../../shell/credential/stored-credential.ts'
import type { KeyValueStore } from '../../shell/storage/key-value-store.ts'
import { createSecretsVault } from '../../shell/storage/secrets-vault.ts'
import { createUpdater } from '../../shell/updates/updater.ts'
import { createDaemon, type Daemon, type DaemonDeps } from '../daemon.ts'

interface Surroundings extends Partial<
  Pick<DaemonDeps, 'requestReprovision' | 'repeatReprovisionRequest' | 'openMainWindow'>
> {
  shell: FakeShell
  time: Time
  store: KeyValueStore
  transport: DaemonDeps['transport']
}

/** A daemon that is signed in and not started, with the real engine on a fake window. */
export function composeDaemon({ shell, time, store, transport, ...page }: Surroundings) {
  const vault = createSecretsVault(shell.keychain, `${shell.process.userDataDirectory}/vault`)
  function provision(deviceToken: string, user = 1) {
    const ids = { userId: uuidOf(user), deviceId: uuidOf(9) }
    const credential = { version: 1, deviceToken, ...ids, apiBaseUrl: 'https://a.example', expiresAt: 1 }
    vault.put(DEVICE_CREDENTIAL_KEY, JSON.stringify(credential))
  }
  provision('first')

  const linkedIn = startFakeEngine(shell, time, {
    onReauth: reason => daemon.onCheckpoint(`reauth:${reason}`),
    onCheckpoint: url => daemon.onCheckpoint(`linkedin:${url}`),
    onPacingAnomaly: () => daemon.recordPacingAnomaly(),
    storage: { engine: { persistent: store } },
    recordChallenge: () => daemon.recordChallenge(),
    challengeBlocked: () => daemon.challengeBlocked(),
  })
  const daemon: Daemon = createDaemon({
    requestReprovision() {},
    repeatReprovisionRequest() {},
    openMainWindow() {},
    ...linkedIn,
    ...page,
    shell,
    time,
    vault,
    transport,
    storage: { durable: store },
    updates: createUpdater({ shell, time }),
    connectionsAttention: createDesktopAttentionStore(),
    devlog() {},
    openWindowAction() {},
    installUpdate() {},
  })
  return { ...linkedIn, daemon, provision }
}
