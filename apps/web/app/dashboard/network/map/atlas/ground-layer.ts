import type { Coords, DoneCallback, Map as LeafletMap, TileEvent } from 'leaflet'
import { BLEED_PX, GRID_PX, type TileAddress } from './grid.ts'
import { groundWorker } from './ground-worker.ts'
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
  readonly #worker = groundWorker()
  readonly labels = this.#worker.labels
  readonly #tiles = new Map<number, GroundTile>()
  /** Tiles that wait for a new palette, and all images that arrive meanwhile. */
  readonly #repaints = new Map<number, ImageBitmap | null>()
  #palette: Palette | null = null
  #onPaletteShown = () => {}

  constructor() {
    super({ className: 'zenqo-atlas-ground', keepBuffer: 1, updateInterval: 60 })
    this.on('tileunload', ({ tile }: TileEvent) => {
      const id = Number(tile.dataset['id'])
      this.#tiles.delete(id)
      this.#worker.closeTile(id)
      this.#repaints.get(id)?.close()
      if (this.#repaints.delete(id)) this.#showRepaints()
    })
  }

  /**
   * Tiles are painted over in place and all at once, so that the map is neither blank nor a patchwork in between. What
   * else depends on the palette changes in `onShown`.
   */
  setPalette(palette: Palette, onShown: () => void) {
    if (palette === this.#palette) return
    this.#palette = palette
    this.#onPaletteShown = onShown
    for (const [id, { address, done }] of this.#tiles) {
      this.#repaints.get(id)?.close()
      if (!done) this.#repaints.set(id, null)
      this.#worker.paint({ id, address, palette })
    }
    this.#showRepaints()
  }

  override onRemove(map: LeafletMap) {
    super.onRemove(map)
    this.#worker.freeMemory()
    return this
  }

  protected override createTile({ x, y, z }: Coords, done: DoneCallback) {
    const id = this.#worker.openTile(image => this.#receive(id, image))
    const [address, canvas] = [{ x, y, z }, document.createElement('canvas')]
    canvas.dataset['id'] = String(id)
    // Leaflet sets the width and height.
    canvas.style.minWidth = canvas.style.minHeight = `${GRID_PX + BLEED_PX}px`
    this.#tiles.set(id, { address, canvas, done })
    if (this.#palette) this.#worker.paint({ id, address, palette: this.#palette })
    return canvas
  }

  #receive(id: number, image: ImageBitmap) {
    if (this.#repaints.size === 0) return this.#show(id, image)
    this.#repaints.get(id)?.close()
    this.#repaints.set(id, image)
    this.#showRepaints()
  }

  #showRepaints() {
    if ([...this.#repaints.values()].includes(null)) return
    for (const [id, image] of this.#repaints) this.#show(id, image!)
    this.#repaints.clear()
    this.#onPaletteShown()
  }

  #show(id: number, image: ImageBitmap) {
    const tile = this.#tiles.get(id)
    if (!tile) return image.close()
    Object.assign(tile.canvas, { width: image.width, height: image.height })
    tile.canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(image)
    tile.done?.(undefined, tile.canvas)
    tile.done = null
  }
}
