/*
 * Runs a database worker whose saves can be made to fail on demand. It opens and upgrades its
 * store as usual; the first message on the channel sets a flag that nothing resets, and from then
 * on each flush is rejected before it reaches the file storage.
 */
import { EmbeddedEngine } from '../embedded-engine.ts'
import { createFileStorage } from '../storage/files/file-storage.ts'
import { createPageStore } from '../storage/saved/page-store.ts'
import { loadNewDatabase, loadProgram } from '../storage/program.ts'
import { upgradeEngineStorage } from '../storage/saved/upgrade-engine-storage.ts'
import type { InitOptions, WorkerPort } from '../worker/messages.ts'
import { runEngineWorker } from '../worker/run-engine-worker.ts'

/** A database worker that can save nothing any more once someone says so on the channel "disk-full". */
async function init({ dataDir = '' }: InitOptions) {
  const storage = createFileStorage(
    createPageStore(await upgradeEngineStorage(dataDir.replace('idb://', ''))),
    loadNewDatabase,
  )
  let isFull = false
  new BroadcastChannel('disk-full').addEventListener('message', () => (isFull = true))
  return EmbeddedEngine.create({
    program: await loadProgram(),
    relaxedDurability: true,
    storage: {
      ...storage,
      // Stands after the spread so that it replaces the storage's own `flush`. The flag is read at
      // each call, so the switch works while the engine runs.
      flush: async () => (isFull ? Promise.reject(new Error('The disk is full')) : storage.flush()),
    },
  })
}

void runEngineWorker({ port: self as unknown as WorkerPort, init })
