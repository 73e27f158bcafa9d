import fineUrl from 'world-atlas/countries-10m.json?url'
import coarseUrl from 'world-atlas/countries-50m.json?url'
import citiesText from '../cities.tsv?raw'
import type { GroundReply, GroundRequest, PaintRequest } from './messages.ts'
import { paintTile } from './paint-tile.ts'
import { parseCities, placeLabels } from './place-labels.ts'
import { countriesOf, type GroundIndex, indexGround, type WorldAtlas } from './world-shapes.ts'

const FINE_FROM_Z = 5

const loadAtlas = async (url: string): Promise<WorldAtlas> => (await fetch(url)).json()
const reply = (message: GroundReply, transfer: Transferable[] = []) => postMessage(message, { transfer })

const coarseAtlas = loadAtlas(coarseUrl)
let coarse: Promise<GroundIndex> | undefined
let fine: Promise<GroundIndex> | undefined
const indexFor = (z: number) =>
  z < FINE_FROM_Z ? (coarse ??= coarseAtlas.then(indexGround)) : (fine ??= loadAtlas(fineUrl).then(indexGround))

const queue = new Map<number, PaintRequest>()
let isPainting = false

async function paintQueued() {
  isPainting = true
  for (const [id, { address, palette }] of queue) {
    queue.delete(id)
    try {
      const image = paintTile(await indexFor(address.z), address, palette)
      reply({ kind: 'tile', id, image }, [image])
    } catch (error) {
      reportError(error)
    }
    // Lets cancellations in: a fast zoom passes levels whose tiles are never seen.
    await new Promise(resolve => setTimeout(resolve))
  }
  isPainting = false
}

addEventListener('message', ({ data }: MessageEvent<GroundRequest>) => {
  if (data.kind === 'cancel') return void queue.delete(data.id)
  queue.set(data.id, data)
  if (!isPainting) void paintQueued()
})

coarseAtlas
  .then(atlas => reply({ kind: 'labels', labels: placeLabels(countriesOf(atlas), parseCities(citiesText)) }))
  .catch(reportError)
