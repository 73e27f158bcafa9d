import fineUrl from 'world-atlas/countries-10m.json?url'
import type { TileRequest } from './messages.ts'
import { createPaintQueue } from './paint-queue.ts'
import { paintTile } from './paint-tile.ts'
import { indexGround, loadAtlas } from './world-shapes.ts'

// The fine shapes take seconds to index, which has a worker of its own so that no other tile waits for it.

const index = loadAtlas(fineUrl).then(indexGround)

const handle = createPaintQueue(async ({ id, address, palette }) => {
  const image = paintTile(await index, address, palette)
  postMessage({ kind: 'tile', id, image }, { transfer: [image] })
})
addEventListener('message', ({ data }: MessageEvent<TileRequest>) => handle(data))
