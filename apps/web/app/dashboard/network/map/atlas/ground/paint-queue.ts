import type { PaintRequest, TileRequest } from './messages.ts'

/** Paints the tiles that are asked for one after another. */
export function createPaintQueue(paint: (request: PaintRequest) => Promise<void>) {
  const queue = new Map<number, PaintRequest>()
  let isPainting = false

  async function paintAll() {
    if (isPainting) return
    isPainting = true
    for (const [id, request] of queue) {
      queue.delete(id)
      await paint(request).catch(reportError)
      // Lets cancellations in: a fast zoom passes levels whose tiles are never seen.
      await new Promise(resolve => setTimeout(resolve))
    }
    isPainting = false
  }

  return (request: TileRequest) => {
    queue.delete(request.id)
    if (request.kind === 'cancel') return
    queue.set(request.id, request)
    void paintAll()
  }
}
