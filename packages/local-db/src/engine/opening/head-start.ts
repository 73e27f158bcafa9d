import { openInWorker } from './open-in-worker.ts'

type Opening = ReturnType<typeof openInWorker>

/** An engine that this window began to open before anybody asked for it. Nothing is read from it until then. */
interface HeadStart {
  dbName: string
  opening: Opening
  ending: AbortController
}

let headStart: HeadStart | null = null

/** Starting the engine takes longer than all else that a window does first, so it can go on meanwhile. */
export function giveHeadStart(dbName: string, createWorker: () => Worker) {
  void dropHeadStart()
  const ending = new AbortController()
  // It loads its script while the store's owners are looked at, and touches nothing until it is told to.
  const worker = createWorker()
  headStart = { dbName, opening: openInWorker(dbName, () => worker, ending.signal), ending }
  // Whoever takes it hears of a failure.
  headStart.opening.catch(() => worker.terminate())
}

/** Hands out the engine of that store, once. From then on `signal` gives its opening up. */
export function takeHeadStart(dbName: string, signal?: AbortSignal): Opening | null {
  if (headStart?.dbName !== dbName || signal?.aborted) {
    void dropHeadStart()
    return null
  }
  const { opening, ending } = headStart
  headStart = null
  const giveUp = () => ending.abort()
  signal?.addEventListener('abort', giveUp)
  return opening.finally(() => signal?.removeEventListener('abort', giveUp))
}

/** Closes an engine that nobody took: it would keep its store from being deleted. */
export async function dropHeadStart(): Promise<void> {
  if (!headStart) return
  const { opening, ending } = headStart
  headStart = null
  ending.abort()
  const engine = await opening.catch(() => null)
  await engine?.close()
}
