import { giveHeadStart } from '@zenqo/local-db/engine/opening/head-start.ts'
import { mirrorWorkerFactory } from '@zenqo/local-db/engine/worker/mirror-worker-factory.ts'
import { hasOpenedBefore } from '@zenqo/local-db/window/stored/presence-marker.ts'
import { ADMISSION_KEY } from '../session/admission-key.ts'

/** Starts the engine of whoever was admitted last. It is a guess, and the gate decides whether anybody gets to use it. */
export function startDatabaseEarly() {
  const name = lastDatabaseName()
  if (typeof name === 'string' && hasOpenedBefore(name)) giveHeadStart(name, mirrorWorkerFactory)
}

/** Unchecked: what checks a saved admission takes too long to load. */
function lastDatabaseName(): unknown {
  try {
    return JSON.parse(localStorage.getItem(ADMISSION_KEY) ?? '').databaseName
  } catch {
    return null
  }
}
