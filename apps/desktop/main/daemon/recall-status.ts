import type { KeyValueStore } from '../shell/storage/key-value-store.ts'
import { EVER_CONNECTED_KEY } from './readiness/monitor.ts'
import { LAST_SYNC_KEY } from './resync/resync-run.ts'
import type { DaemonStatus } from './status.ts'

/** Shows what the last run of the application left. A store that cannot be read leaves nothing to show. */
export async function recallStatus(store: KeyValueStore, status: DaemonStatus): Promise<void> {
  try {
    const lastSyncAt = Number(await store.get(LAST_SYNC_KEY)) || null
    status.hydrate({ lastSyncAt, everConnected: (await store.get(EVER_CONNECTED_KEY)) === '1' })
  } catch {
    status.hydrate({})
  }
}
