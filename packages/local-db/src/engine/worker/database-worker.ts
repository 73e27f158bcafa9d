import { loadNewMirror } from '../storage/program.ts'
import type { WorkerPort } from './messages.ts'
import { openOwnerEngine } from './owner-engine.ts'
import { runEngineWorker } from './run-engine-worker.ts'

/** Every window starts this script in a worker of its own. */
void runEngineWorker({ port: self as unknown as WorkerPort, init: openOwnerEngine(loadNewMirror) })
