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
const coarse = coarseAtlas.then(indexGround)
let fine: GroundIndex | null = null
let hasRequestedFine = false

const queue = new Map<number, PaintRequest>()
/** Tiles that got the coarse shapes for now, so that the map shows at once. */
const provisional = new Map<number, PaintRequest>()
let isPainting = false

async function paintQueued() {
  if (isPainting) return
  isPainting = true
  for (const [id, request] of queue) {
    const { address, palette } = request
    const wantsFine = address.z >= FINE_FROM_Z
    queue.delete(id)
    if (wantsFine && !fine) provisional.set(id, request)
    try {
      const image = paintTile((wantsFine && fine) || (await coarse), address, palette)
      reply({ kind: 'tile', id, image }, [image])
    } catch (error) {
      reportError(error)
    }
    // Lets cancellations in: a fast zoom passes levels whose tiles are never seen.
    await new Promise(resolve => setTimeout(resolve))
  }
  isPainting = false
  if (provisional.size > 0 && !hasRequestedFine) refine().catch(reportError)
}

async function refine() {
  hasRequestedFine = true
  fine = indexGround(await loadAtlas(fineUrl))
  // A request that waits is newer, and may have another palette.
  for (const [id, request] of provisional) if (!queue.has(id)) queue.set(id, request)
  provisional.clear()
  await paintQueued()
}

addEventListener('message', ({ data }: MessageEvent<GroundRequest>) => {
  provisional.delete(data.id)
  if (data.kind === 'cancel') return void queue.delete(data.id)
  queue.set(data.id, data)
  void paintQueued()
})

coarseAtlas
  .then(atlas => reply({ kind: 'labels', labels: placeLabels(countriesOf(atlas), parseCities(citiesText)) }))
  .catch(reportError)
