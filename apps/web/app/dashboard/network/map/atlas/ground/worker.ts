/*
 * Paints ground tiles from the coarse shapes, and from z 5 on also passes each paint request to a
 * second worker that holds finer ones. Coarse images bridge the time until the first fine image
 * arrives; from then on those levels are left to the fine worker. The place labels come from the
 * same coarse atlas and are sent once, unasked.
 */
import coarseUrl from 'world-atlas/countries-50m.json?url'
import citiesText from '../cities.tsv?raw'
import type { GroundReply, GroundRequest, TileReply } from './messages.ts'
import { createPaintQueue } from './paint-queue.ts'
import { paintTile } from './paint-tile.ts'
import { parseCities, placeLabels } from './place-labels.ts'
import { countriesOf, indexGround, loadAtlas } from './world-shapes.ts'

const FINE_FROM_Z = 5

const reply = (message: GroundReply, transfer: Transferable[] = []) => postMessage(message, { transfer })

const atlas = loadAtlas(coarseUrl)
const index = atlas.then(indexGround)
const handleCoarse = createPaintQueue(async ({ id, address, palette }) => {
  const image = paintTile(await index, address, palette)
  reply({ kind: 'tile', id, image }, [image])
})

let fine: Worker | null = null
let isFineReady = false

function startFine(): Worker {
  const worker = new Worker(new URL('./fine-worker.ts', import.meta.url), { type: 'module' })
  worker.addEventListener('error', ({ message }) => console.error('The fine map could not be drawn.', message))
  worker.addEventListener('message', ({ data }: MessageEvent<TileReply>) => {
    isFineReady = true
    // A coarse tile that is still to come would cover this one.
    handleCoarse({ kind: 'cancel', id: data.id })
    // Transferred once more, so the pixels move on to the page without a copy.
    reply(data, [data.image])
  })
  return worker
}

/**
 * Drops the fine index with its worker, while the coarse one stays. Clearing the flag matters: the
 * next fine worker has to index again, and coarse tiles must fill in meanwhile.
 */
function endFine() {
  fine?.terminate()
  fine = null
  isFineReady = false
}

addEventListener('message', ({ data }: MessageEvent<GroundRequest>) => {
  if (data.kind === 'free-memory') return endFine()
  if (data.kind === 'cancel') {
    handleCoarse(data)
    // Above the threshold a tile may wait in both queues.
    fine?.postMessage(data)
    return
  }
  const wantsFine = data.address.z >= FINE_FROM_Z
  if (wantsFine) {
    fine ??= startFine()
    fine.postMessage(data)
  }
  // Until the fine shapes are there, the coarse ones show the map at once.
  if (!wantsFine || !isFineReady) handleCoarse(data)
})

atlas
  .then(shapes => reply({ kind: 'labels', labels: placeLabels(countriesOf(shapes), parseCities(citiesText)) }))
  .catch(reportError)
