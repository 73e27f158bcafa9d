import type { GroundReply, GroundRequest, PaintRequest } from './ground/messages.ts'
import type { PlaceLabel } from './ground/place-labels.ts'

type Receive = (image: ImageBitmap) => void

/** The worker that paints all maps. It outlasts them: indexing the world takes long, and the index little memory. */
interface GroundWorker {
  labels: Promise<PlaceLabel[]>
  /** Returns the id of a new tile. `receive` gets each image of it. */
  openTile(receive: Receive): number
  closeTile(id: number): void
  paint(request: Omit<PaintRequest, 'kind'>): void
  /** Frees the memory that only an open map is worth. */
  freeMemory(): void
}

let shared: GroundWorker | null = null
export const groundWorker = (): GroundWorker => (shared ??= startWorker())

function startWorker(): GroundWorker {
  const worker = new Worker(new URL('./ground/worker.ts', import.meta.url), { type: 'module' })
  const send = (request: GroundRequest) => worker.postMessage(request, [])
  const receivers = new Map<number, Receive>()
  let nextId = 0
  worker.addEventListener('error', ({ message }) => console.error('The map could not be drawn.', message))
  const labels = new Promise<PlaceLabel[]>(resolve => {
    worker.addEventListener('message', ({ data }: MessageEvent<GroundReply>) => {
      if (data.kind === 'labels') return resolve(data.labels)
      const receive = receivers.get(data.id)
      if (receive) receive(data.image)
      else data.image.close()
    })
  })
  return {
    labels,
    openTile(receive) {
      receivers.set(nextId, receive)
      return nextId++
    },
    closeTile(id) {
      receivers.delete(id)
      send({ kind: 'cancel', id })
    },
    paint: request => send({ kind: 'paint', ...request }),
    freeMemory: () => send({ kind: 'free-memory' }),
  }
}
