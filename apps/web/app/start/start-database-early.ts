import { closePreopenedEngine, preopenEngine } from '@zenqo/local-db/engine/opening/preopen.ts'
import { mirrorWorkerFactory } from '@zenqo/local-db/engine/worker/mirror-worker-factory.ts'
import { hasOpenedBefore } from '@zenqo/local-db/window/stored/presence-marker.ts'
import { ADMISSION_KEY } from '../session/admission-key.ts'

/** The page waits no longer than this for a worker that is held up. */
const UNDER_WAY_WITHIN_MS = 300

/**
 * Starts the engine of the last admitted user. It is a guess: the gate decides whether anybody gets to use it.
 * Resolves once the worker goes on by itself. Until then it needs the page's thread, and waits whenever that is busy.
 */
export async function startDatabaseEarly(): Promise<void> {
  const name = lastDatabaseName()
  if (typeof name !== 'string' || !hasOpenedBefore(name)) return
  const worker = mirrorWorkerFactory()
  preopenEngine(name, () => worker)
  // Another window can sign out before this one has a gate. The engine would keep the store, or make it again.
  window.addEventListener('storage', () => {
    if (lastDatabaseName() !== name) void closePreopenedEngine()
  })
  await new Promise(resolve => {
    worker.addEventListener('message', resolve, { once: true })
    setTimeout(resolve, UNDER_WAY_WITHIN_MS)
  })
}

/** Read without the saved admission's schema, whose code takes too long to load. */
function lastDatabaseName(): unknown {
  try {
    return JSON.parse(localStorage.getItem(ADMISSION_KEY) ?? '').databaseName
  } catch {
    return null
  }
}
