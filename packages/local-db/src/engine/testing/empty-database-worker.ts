import { loadNewDatabase } from '../storage/program.ts'
import type { WorkerPort } from '../worker/messages.ts'
import { openOwnerEngine } from '../worker/owner-engine.ts'
import { runEngineWorker } from '../worker/run-engine-worker.ts'

/** The application's worker, except that a new store has no tables. */
void runEngineWorker({ port: self as unknown as WorkerPort, init: openOwnerEngine(loadNewDatabase) })
