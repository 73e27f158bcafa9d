import { dropHeadStart, giveHeadStart } from '@zenqo/local-db/engine/opening/head-start.ts'
import { mirrorWorkerFactory } from '@zenqo/local-db/engine/worker/mirror-worker-factory.ts'
import { hasOpenedBefore } from '@zenqo/local-db/window/stored/presence-marker.ts'
import { ADMISSION_KEY } from '../session/admission-key.ts'

/** Starts the engine of whoever was admitted last. It is a guess: the gate decides whether anybody gets to use it. */
export function startDatabaseEarly() {
  const name = lastDatabaseName()
  if (typeof name !== 'string' || !hasOpenedBefore(name)) return
  giveHeadStart(name, mirrorWorkerFactory)
  // Another window can sign out before this one has a gate. The engine would keep the store, or make it anew.
  window.addEventListener('storage', () => {
    if (lastDatabaseName() !== name) void dropHeadStart()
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
