import type { Coords, DoneCallback, Map as LeafletMap, TileEvent } from 'leaflet'
import { BLEED_PX, GRID_PX, type TileAddress } from './grid.ts'
import type { GroundReply, GroundRequest } from './ground/messages.ts'
import type { PlaceLabel } from './ground/place-labels.ts'
import type { Palette } from './palettes.ts'
import { SteadyGrid } from './steady-grid.ts'

interface GroundTile {
  address: TileAddress
  canvas: HTMLCanvasElement
  /** Null once the first image is there. */
  done: DoneCallback | null
}

/** Sea, land and borders. A worker indexes and paints them, so that no gesture waits for it. */
export class GroundLayer extends SteadyGrid {
  readonly labels: Promise<PlaceLabel[]>
  readonly #worker = new Worker(new URL('./ground/worker.ts', import.meta.url), { type: 'module' })
  readonly #tiles = new Map<number, GroundTile>()
  #nextId = 0
  #palette: Palette | null = null

  constructor() {
    super({ className: 'zenqo-atlas-ground', keepBuffer: 1, updateInterval: 60 })
    this.#worker.addEventListener('error', ({ message }) => console.error('The map could not be drawn.', message))
    this.labels = new Promise(resolve => {
      this.#worker.addEventListener('message', ({ data }: MessageEvent<GroundReply>) =>
        data.kind === 'labels' ? resolve(data.labels) : this.#show(data.id, data.image),
      )
    })
    this.on('tileunload', ({ tile }: TileEvent) => {
      const id = Number(tile.dataset['id'])
      this.#tiles.delete(id)
      this.#send({ kind: 'cancel', id })
    })
  }

  /** Tiles are painted over in place, so that the map doesn't go blank in between. */
  setPalette(palette: Palette) {
    if (palette === this.#palette) return
    this.#palette = palette
    for (const [id, { address }] of this.#tiles) this.#send({ kind: 'paint', id, address, palette })
  }

  override onRemove(map: LeafletMap) {
    super.onRemove(map)
    this.#worker.terminate()
    return this
  }

  protected override createTile({ x, y, z }: Coords, done: DoneCallback) {
    const [id, address, canvas] = [this.#nextId++, { x, y, z }, document.createElement('canvas')]
    canvas.dataset['id'] = String(id)
    // Leaflet sets the width and height.
    canvas.style.minWidth = canvas.style.minHeight = `${GRID_PX + BLEED_PX}px`
    this.#tiles.set(id, { address, canvas, done })
    if (this.#palette) this.#send({ kind: 'paint', id, address, palette: this.#palette })
    return canvas
  }

  #show(id: number, image: ImageBitmap) {
    const tile = this.#tiles.get(id)
    if (!tile) return image.close()
    Object.assign(tile.canvas, { width: image.width, height: image.height })
    tile.canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(image)
    tile.done?.(undefined, tile.canvas)
    tile.done = null
  }

  #send(request: GroundRequest) {
    this.#worker.postMessage(request, [])
  }
}
