import { openInWorker } from './open-in-worker.ts'

type Opening = ReturnType<typeof openInWorker>

/** An engine that this window began to open before anybody asked for it. Nothing is read from it until then. */
interface PreopenedEngine {
  dbName: string
  opening: Opening
  controller: AbortController
}

let preopened: PreopenedEngine | null = null

/** Starting the engine takes longer than all else that a window does first, so it can go on meanwhile. */
export function preopenEngine(dbName: string, createWorker: () => Worker) {
  void closePreopenedEngine()
  const controller = new AbortController()
  // It loads its script while the store's owners are looked at, and touches nothing until it is told to.
  const worker = createWorker()
  preopened = { dbName, opening: openInWorker(dbName, () => worker, controller.signal), controller }
  // The error reaches the caller that takes the engine.
  preopened.opening.catch(() => worker.terminate())
}

/** Hands out the engine of that store, once. From then on `signal` aborts its opening. */
export function takePreopenedEngine(dbName: string, signal?: AbortSignal): Opening | null {
  if (preopened?.dbName !== dbName || signal?.aborted) {
    void closePreopenedEngine()
    return null
  }
  const { opening, controller } = preopened
  preopened = null
  const giveUp = () => controller.abort()
  signal?.addEventListener('abort', giveUp)
  return opening.finally(() => signal?.removeEventListener('abort', giveUp))
}

/** Closes an engine that nobody took: it would keep its store from being deleted. */
export async function closePreopenedEngine(): Promise<void> {
  if (!preopened) return
  const { opening, controller } = preopened
  preopened = null
  controller.abort()
  const engine = await opening.catch(() => null)
  await engine?.close()
}
