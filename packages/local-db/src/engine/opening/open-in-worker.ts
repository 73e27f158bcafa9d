import { live } from '../live/live-extension.ts'
import { MirrorWorkerClient } from '../worker/mirror-worker-client.ts'
import { awaitAbortableOpen, openAborted } from './abortable-open.ts'
import { assertCompatibleEngineOwners, engineWorkerIdentity } from './engine-owners.ts'

/** Ordinary flushes run in the background; what a caller must not lose is waited for. */
export const ENGINE_RELAXED_DURABILITY = true

/** One window at a time, so that none looks at the owners while another brings one about. */
export function openInWorker(dbName: string, createWorker: () => Worker, signal?: AbortSignal) {
  return navigator.locks.request(`zenqo-engine-open:${dbName}`, { ...(signal && { signal }) }, async () => {
    assertCompatibleEngineOwners(dbName, await navigator.locks.query())
    if (signal?.aborted) throw openAborted()
    const worker = createWorker()
    const opening = MirrorWorkerClient.create(worker, {
      id: engineWorkerIdentity(dbName),
      dataDir: `idb://${dbName}`,
      extensions: { live },
      relaxedDurability: ENGINE_RELAXED_DURABILITY,
    })
    return awaitAbortableOpen(opening, signal, () => worker.terminate())
  })
}
